/*
 * Joins the key section to the reading section: each key action in the first raises a count for
 * its provider, and the second receives the counts.
 */
import { useState } from 'react';
import type { AiProvider } from '../../../shared/ai/constants';
import { KeysSection } from './keys/KeysSection';
import { ReadingSection } from './reading/ReadingSection';

/** The keys, and the choice that follows from them. */
export function AiSections() {
  // A provider without an entry counts as 0, so its first action gives 1 and the next 2.
  const [keyEpochs, setKeyEpochs] = useState<Partial<Record<AiProvider, number>>>({});
  return (
    <>
      <KeysSection
        onKeyAction={(provider) => setKeyEpochs((all) => ({ ...all, [provider]: (all[provider] ?? 0) + 1 }))}
      />
      <ReadingSection keyEpochs={keyEpochs} />
    </>
  );
}
