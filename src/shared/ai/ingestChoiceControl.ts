import type { IngestProviderSettings } from '../types/ai/ai';
import type { AiProvider } from './constants';

export type IngestChoiceControl = { kind: 'none' | 'dropdown' } | { kind: 'settled' | 'confirm'; provider: AiProvider };

/**
 * What the author is offered for the question which AI reads her notes. A confirmation is always of the one provider
 * that can run: `selected` may be no more than the default.
 */
export function ingestChoiceControl({
  usable,
  selected,
  chosen,
  overridden,
}: Pick<IngestProviderSettings, 'usable' | 'selected' | 'chosen' | 'overridden'>): IngestChoiceControl {
  const [provider] = usable;
  if (!provider) return { kind: 'none' };
  if (usable.length > 1) return { kind: 'dropdown' };
  return { kind: chosen && !overridden && selected === provider ? 'settled' : 'confirm', provider };
}
