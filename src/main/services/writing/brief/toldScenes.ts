import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import { withoutTypography } from '../../../../shared/facts/quotes/quoteFolding';
import type { BriefScene } from '../../../../shared/types/writing/brief';
import { getSectionTexts } from '../../../db/queries/sections/sections';
import { familiesIn, outlineOf } from '../../../db/queries/sections/spine';
import {
  type ChapterSpan,
  chapterSpans,
  identityDecisions,
  listSceneQuotations,
  listSceneSummaries,
  type SceneQuotation,
} from '../../../db/queries/writing/briefSources';
import { withoutRefused } from '../../facts/refusedValues';
import { type ChangedNames, underNames } from '../../ingestion/chapters/changedNames';
import { countShared, sentencesOf } from '../../ingestion/chapters/sharedSentences';
import { renamedWords } from './names';
import { decisiveFor, isIn, isKnownAsRead, readAt, readSurroundings, type Scene, tellingIn } from './sceneQuotations';

/**
 * Which scenes a chapter tells now. A scene hangs on the chapter as which it was read, while its words may stand in another
 * version by now, or at the end of one, and may have been rewritten there.
 */

export interface ToldScene extends BriefScene {
  /** The chapter tells it otherwise than the record of the scene. */
  isRetold: boolean;
  /** Where it was read, if that is no part of the chapter's own text. */
  addedFrom: Pick<Scene, 'documentId' | 'charStart' | 'charEnd'> | null;
}

interface FoundScene {
  scene: Scene;
  /** Where it begins in the chapter, if that still says what happens. */
  at: number | undefined;
  toldScene: ToldScene;
}

/**
 * As the chapter tells them. What was rewritten or cut stays behind the scene that came before it; of a text from which no
 * scene is left, behind the text before it. What the chapter began with stays in front.
 */
function inOrder(scenes: readonly FoundScene[], chapterId: string): ToldScene[] {
  const front = -1;
  let place = front;
  const placed = [...groupBy(scenes, ({ scene }) => scene.chapterId)].flatMap(([textId, ofText]) => {
    place = ofText.find(({ at }) => at !== undefined)?.at ?? (textId === chapterId ? front : place);
    return ofText.map(({ at, toldScene }) => {
      place = at ?? place;
      return { place, toldScene };
    });
  });
  return placed.sort((one, other) => one.place - other.place).map(({ toldScene }) => toldScene);
}

/**
 * Tells where a chapter has a quotation of the scene; below 0 for one that it doesn't have. Whoever was renamed in the bible
 * may have the new name there as well.
 */
function placeFinder(chapter: ChapterSpan, body: string, renamed: ChangedNames) {
  const words = withoutTypography(body);
  const placeOf = (quote: string): number => words.indexOf(withoutTypography(quote));
  return (scene: Scene): ((quotation: SceneQuotation) => number) =>
    isKnownAsRead(scene, chapter)
      ? (said) => (isIn(said, chapter) ? said.charStart - (chapter.charStart ?? 0) : -1)
      : ({ quote }) => {
          const at = placeOf(quote);
          return at < 0 ? placeOf(underNames(renamed, quote)) : at;
        };
}

type Surroundings = (scene: Scene) => readonly ReadonlySet<string>[];

/** Tells of a scene whose words a chapter doesn't have whether these were rewritten there. */
function rewritingFinder(chapter: ChapterSpan, body: string, surroundingsOf: Surroundings) {
  let sentences: ReadonlySet<string> | undefined;
  return (scene: Scene): boolean => {
    // Only what the author has edited can hold the text of another version.
    if (chapter.isAsRead) return false;
    const ownSentences = sentences ?? sentencesOf(body);
    sentences = ownSentences;
    // A draft that repeats the chapter and goes on has its sentences too, but not on both sides of a new scene.
    const sides = surroundingsOf(scene);
    return sides.length > 0 && sides.every((side) => countShared(ownSentences, side) > 0);
  };
}

function* findScenes(
  chapter: ChapterSpan,
  scenes: readonly Scene[],
  body: string,
  surroundingsOf: Surroundings,
  renamed: ChangedNames,
): Steps<FoundScene[]> {
  const placesOf = placeFinder(chapter, body, renamed);
  const isRewritten = rewritingFinder(chapter, body, surroundingsOf);
  const placedScenes: FoundScene[] = [];
  for (const scene of scenes) {
    yield;
    const { name, quotations, documentId, charStart, charEnd } = scene;
    const placeOf = placesOf(scene);
    const at = decisiveFor(chapter, scene)
      .map(placeOf)
      .find((place) => place >= 0);
    const isOwn = scene.chapterId === chapter.id;
    if (at === undefined && !isOwn && !isRewritten(scene)) continue;
    const toldScene = {
      name,
      ...tellingIn(scene, (said) => placeOf(said) >= 0),
      isChanged: at === undefined && quotations.length > 0,
      addedFrom: isOwn || quotations.some((said) => isIn(said, chapter)) ? null : { documentId, charStart, charEnd },
    };
    placedScenes.push({ scene, at, toldScene });
  }
  return placedScenes;
}

/** Each scene of these chapters and of their other versions, and those whose chapter was deleted. */
function* readScenes(relatives: ReturnType<typeof outlineOf>): Steps<Scene[]> {
  const summaries = listSceneSummaries(relatives.map(({ id }) => id));
  yield;
  const quotationsOf = groupBy(listSceneQuotations(summaries.map(({ name }) => name)), ({ scene }) => scene);
  yield;
  // What was added to a chapter was made after it, and stands behind its own.
  const madeAt = new Map(relatives.map(({ id, row }) => [id, row]));
  const rankOf = ({ chapterId }: Scene) => madeAt.get(chapterId ?? '') ?? Number.MAX_SAFE_INTEGER;
  return summaries
    .map((scene) => ({ ...scene, quotations: quotationsOf.get(scene.name) ?? [] }))
    .sort((one, other) => rankOf(one) - rankOf(other) || readAt(one) - readAt(other));
}

/** By the ids of the chapters, which are of one book. */
export function* scenesToldIn(chapterIds: readonly string[], bookId: string): Steps<Map<string, ToldScene[]>> {
  const outline = outlineOf(bookId);
  const { rootOf } = familiesIn(outline);
  const roots = new Set(chapterIds.map(rootOf));
  const scenes = yield* readScenes(outline.filter(({ id }) => roots.has(rootOf(id))));
  const chapters = chapterSpans(chapterIds).map((chapter) => {
    function mayTell(scene: Scene): boolean {
      const root = rootOf(scene.chapterId ?? '');
      if (roots.has(root)) return root === rootOf(chapter.id);
      // Its own chapter was deleted. What was added from that to another one has made it the author's text.
      return !chapter.isAsRead || isKnownAsRead(scene, chapter);
    }
    return { chapter, scenes: scenes.filter(mayTell) };
  });
  const unsure = chapters.filter(({ chapter, scenes }) => scenes.some((scene) => !isKnownAsRead(scene, chapter)));
  const bodies = new Map(getSectionTexts(unsure.map(({ chapter }) => chapter.id)).map(({ id, body }) => [id, body]));

  const surroundings = new Map<Scene, ReturnType<Surroundings>>();
  function surroundingsOf(scene: Scene): ReturnType<Surroundings> {
    const sides = surroundings.get(scene) ?? readSurroundings(scene);
    surroundings.set(scene, sides);
    return sides;
  }
  const renamed = renamedWords(identityDecisions());
  const scenesByChapter = new Map<string, ToldScene[]>();
  for (const { chapter, scenes } of chapters) {
    yield;
    const placedScenes = yield* findScenes(chapter, scenes, bodies.get(chapter.id) ?? '', surroundingsOf, renamed);
    scenesByChapter.set(chapter.id, withoutRefused('scene', inOrder(placedScenes, chapter.id)));
  }
  return scenesByChapter;
}
