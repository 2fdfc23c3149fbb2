import type { Steps } from '../../../../shared/common/steps';
import { namingWords } from '../../../../shared/identity/namingWords';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { compareNames, underNames } from '../chapters/changedNames';
import { readBanked } from '../reading/readingPlan';

/** Without articles and forms of address: a model may leave them out the next time. */
const keyOf = (type: string, title: string): string => `${type} ${namingWords(title).join(' ')}`;

/**
 * Tells whether these passages of earlier drafts have told of somebody or something, be it under the name that it has in this one: a model may
 * go on using the old name, as the bible does.
 */
export function* loadToldBefore(
  chunks: Iterable<StoredChunk>,
  documentId: string,
): Steps<(item: ExtractedItem) => boolean> {
  const keysBefore = new Set<string>();
  for (const chunk of chunks) {
    const names = yield* compareNames(chunk.documentId, documentId);
    for (const { candidateType, title } of readBanked(chunk)?.items ?? [])
      for (const name of [title, underNames(names, title)]) keysBefore.add(keyOf(candidateType, name));
    yield;
  }
  return ({ candidateType, title }) => keysBefore.has(keyOf(candidateType, title));
}
