import {
  type ChapterSpan,
  getPassageOf,
  type listSceneSummaries,
  type SceneQuotation,
} from '../../../db/queries/writing/briefSources';
import { sentencesOf } from '../../ingestion/chapters/sharedSentences';

/** What the words that are quoted for a scene tell of it: which chapter has it, where, and how. */

export type Scene = ReturnType<typeof listSceneSummaries>[number] & { quotations: readonly SceneQuotation[] };

export const isIn = ({ documentId, charStart }: SceneQuotation, chapter: ChapterSpan): boolean =>
  documentId === chapter.documentId && charStart >= (chapter.charStart ?? 0) && charStart < (chapter.charEnd ?? 0);

/** What stands as it was read is known by its quotations, and the text need not be looked through. */
export const isKnownAsRead = ({ quotations }: Scene, chapter: ChapterSpan): boolean =>
  chapter.isAsRead && quotations.some((said) => isIn(said, chapter));

const saysWhatHappens = ({ field }: SceneQuotation): boolean => field === 'synopsis';

/** Those by which a chapter is known to tell the scene. "At night" stands everywhere. */
export function decisiveFor(chapter: ChapterSpan, { quotations }: Scene): readonly SceneQuotation[] {
  const ownQuotations = quotations.filter((said) => isIn(said, chapter));
  // Of a scene that the next chapter goes on with, this one may never have said more.
  const isToldByLess = !(ownQuotations.length > 0 ? ownQuotations : quotations).some(saysWhatHappens);
  return isToldByLess ? quotations : quotations.filter(saysWhatHappens);
}

function firstIn({ documentId, quotations }: Scene): SceneQuotation | undefined {
  const ofText = quotations.filter((said) => said.documentId === documentId);
  return ofText.find(saysWhatHappens) ?? ofText[0];
}

/** Where the scene begins in the text from which it was read. */
export const readAt = (scene: Scene): number => firstIn(scene)?.charStart ?? scene.charStart ?? 0;

/** In characters. It takes a few sentences to know a place again. */
const AROUND = 300;

/** The sentences before and behind the scene's own words, where there are any. */
export function readSurroundings(scene: Scene): ReadonlySet<string>[] {
  const first = firstIn(scene);
  if (!first) return [];
  const [head = '', ...tail] = getPassageOf(first).split(first.quote);
  return [head.slice(-AROUND), tail.join().slice(0, AROUND)].map(sentencesOf).filter(({ size }) => size > 0);
}

/**
 * What a text says of the scene that has some of its quotations. Two drafts may tell one scene in two ways: its record shows
 * the first, and the book may have the other.
 */
export function tellingIn(
  { synopsis, setting, timeOfDay, quotations }: Scene,
  has: (quotation: SceneQuotation) => boolean,
) {
  const ofRecord = quotations.filter((said) => saysWhatHappens(said) && said.value === synopsis);
  // What the author has typed is quoted from nowhere.
  const isOfRecord = ofRecord.length === 0 || ofRecord.some(has);
  const retelling = isOfRecord ? undefined : quotations.find((said) => saysWhatHappens(said) && has(said));
  if (!retelling) return { synopsis, setting, timeOfDay, isRetold: false };
  const toldOf = (field: string) => quotations.find((said) => said.field === field && has(said))?.value ?? '';
  return { synopsis: retelling.value, setting: toldOf('setting'), timeOfDay: toldOf('timeOfDay'), isRetold: true };
}
