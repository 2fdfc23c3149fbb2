import type { Steps } from '../../../../shared/common/steps';
import { skeletonText } from '../../../../shared/facts/quotes/wordSkeleton';
import type { FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { getDocument } from '../../../db/queries/facts/documents';
import { type ChangedNames, underNames } from '../chapters/changedNames';

/** Which texts hold a quotation, whatever each of them calls somebody. `names` lead to those of the oldest draft. */
export function openEarlierTexts(names: ChangedNames) {
  const texts = new Map<string | null, string>();
  const answers = new Map<string, boolean>();
  // A model may quote a book that has ё without it.
  const wordsOf = (text = ''): string => skeletonText(underNames(names, text)).replaceAll('ё', 'е');

  return {
    /** To be done before anything is looked for in these. A book takes a tenth of a second. */
    *read(documentIds: readonly (string | null)[]): Steps<void> {
      for (const id of documentIds) {
        if (texts.has(id)) continue;
        const lines: string[] = [];
        for (const line of getDocument(id ?? '')?.content.split('\n') ?? []) {
          lines.push(wordsOf(line).trim());
          yield;
        }
        texts.set(id, ` ${lines.filter(Boolean).join(' ')} `);
      }
    },
    hold(documentId: string | null, { quote }: FieldProvenanceEntry): boolean {
      if (!quote) return false;
      const question = `${documentId} ${quote}`;
      const isHeld = answers.get(question) ?? texts.get(documentId)?.includes(wordsOf(quote)) ?? false;
      answers.set(question, isHeld);
      return isHeld;
    },
    /** Equal for quotations that prove the same field with the same words. */
    proofOf: ({ field, quote }: FieldProvenanceEntry): string => `${field}${wordsOf(quote)}`,
  };
}
export type EarlierTexts = ReturnType<typeof openEarlierTexts>;
