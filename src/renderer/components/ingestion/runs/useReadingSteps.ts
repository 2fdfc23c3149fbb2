import { useState } from 'react';
import type { SourceAnswers, SourceHints } from '../../../../shared/ingestion/sourceAnswers';
import type { PreparedImport } from '../../../../shared/types/facts/authorship';
import type { StoredText } from '../../../../shared/types/ingestion/readHistory';
import { useAction } from '../../../hooks/useAction';
import type { Banner } from '../useBanner';

/** A text that is about to be read, and how. */
interface Reading {
  /** Empty for a stored text. */
  filePath: string;
  storedText?: StoredText;
  by: 'provider' | 'ownAi';
  isReExtraction?: boolean;
}

/** The dialog that is open on the way to a reading. */
type ReadingStep =
  | { at: 'storedTexts'; texts: StoredText[] }
  | { at: 'authorship'; reading: Reading; scan: PreparedImport['scan'] }
  | { at: 'source'; reading: Reading; hints: SourceHints }
  | { at: Reading['by']; reading: Reading; source: SourceAnswers };

export type ReadingSteps = ReturnType<typeof useReadingSteps>;

/** Every way to a reading asks whose text it is, and then shows either the price or the packets. */
export function useReadingSteps(banner: Banner) {
  const [step, setStep] = useState<ReadingStep | null>(null);
  // One at a time: a second press would open a second file dialog.
  const { run: take } = useAction(async (verb: string, job: () => Promise<void>) => {
    await job().catch((problem) => banner.sayFailure(verb, problem));
    // It leads to a dialog or to a line of the banner, and nothing is done before the last of them.
    return false;
  });

  async function askSource(reading: Reading, isAuthor?: boolean): Promise<void> {
    const { storedText, filePath } = reading;
    const isOriginalAuthor = isAuthor ?? (await taleweft.authorship.get().catch(() => null))?.isOriginalAuthor ?? true;
    const writer = await taleweft.authorship
      .whoFor(storedText ? { documentId: storedText.documentId } : { filePath })
      .catch(() => ({ prior: null, scannedName: null }));
    setStep({ at: 'source', reading, hints: { isOriginalAuthor, ...writer } });
  }

  const doIngest = (by: Reading['by']) =>
    take('Ingest', async () => {
      const prepared = await taleweft.authorship.prepareImport();
      if (!prepared) return banner.say('Ingest cancelled.');
      const { filePath, scan, state } = prepared;
      if (state.declared) await askSource({ filePath, by }, state.isOriginalAuthor);
      else setStep({ at: 'authorship', reading: { filePath, by }, scan });
    });

  const doReExtract = () =>
    take('Re-extract', async () => {
      const filePath = await taleweft.ingestion.pickSource();
      if (filePath) await askSource({ filePath, by: 'provider', isReExtraction: true });
      else banner.say('Re-extract cancelled — nothing was read and nothing was charged.');
    });

  const offerStoredTexts = () =>
    take('Listing the stored texts', async () =>
      setStep({ at: 'storedTexts', texts: await taleweft.ingestion.storedTexts() }),
    );

  return { step, setStep, askSource, doIngest, doReExtract, offerStoredTexts };
}
