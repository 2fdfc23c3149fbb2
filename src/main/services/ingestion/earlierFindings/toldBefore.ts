import type { Steps } from '../../../../shared/common/steps';
import { asList, asText } from '../../../../shared/common/unknownValues';
import type { CataloguedKind } from '../../../../shared/facts/bibleFields';
import { namingWords } from '../../../../shared/identity/namingWords';
import { MERGE_SUBJECT_KINDS } from '../../../../shared/types/identity/identity';
import type { StoredChunk } from '../../../../shared/types/ingestion/chunk';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { compareNames, underNames } from '../chapters/changedNames';
import { namesIn } from '../findings/recordFields';
import { currentName, hasRecord } from '../names/currentNames';
import { readBanked } from '../reading/readingPlan';

/** Without articles and forms of address: a model may leave them out the next time. */
const keyOf = (name: string): string => namingWords(name).join(' ');

/** Whom or what a finding names: its subject by all its names, or both ends of a tie. */
const allNamesIn = (item: ExtractedItem): string[] =>
  [...namesIn(item), item.payload.fullName, ...asList(item.payload.aliases)].map(asText).filter(Boolean);

/** Whom or what the bible has, from her notes or another chapter: a model seldom repeats it. */
const isInBible = ({ candidateType, title }: ExtractedItem): boolean =>
  hasRecord([...MERGE_SUBJECT_KINDS, candidateType as CataloguedKind], currentName(MERGE_SUBJECT_KINDS, title));

/**
 * Tells whether these passages of earlier drafts, or the bible, have told of somebody or something, be it only at the end of a tie, or under
 * the name that it has in this one: a model may go on using the old name, as the bible does.
 */
export function* loadToldBefore(
  chunks: Iterable<StoredChunk>,
  documentId: string,
): Steps<(item: ExtractedItem) => boolean> {
  const keysBefore = new Set<string>();
  for (const chunk of chunks) {
    const names = yield* compareNames(chunk.documentId, documentId);
    for (const name of (readBanked(chunk)?.items ?? []).flatMap(allNamesIn))
      for (const spelling of [name, underNames(names, name)]) keysBefore.add(keyOf(spelling));
    yield;
  }
  return (item) => keysBefore.has(keyOf(item.title)) || isInBible(item);
}
