import { sliceByCodepoint } from '../../../../shared/common/codePoints';
import { indexFor } from '../../../../shared/facts/quotes/documentIndex';
import { expandToReadingWindow } from '../../../../shared/facts/quotes/readingWindow';
import { titleWithDraft } from '../../../../shared/ingestion/draftWords';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import { nameHitsIn } from '../../../../shared/map/places/nameHits';
import type { SceneContext, ScenePassage } from '../../../../shared/types/map/places';
import type { PlacedSceneProfile } from '../../../../shared/types/records/scene';
import { getDocument } from '../../../db/queries/facts/documents';
import { listSceneSettings } from '../../../db/queries/map/placeSettings';
import { getPlacedSceneProfile } from '../../../db/queries/timeline/sceneProfiles';
import { getEvent } from '../../../db/queries/timeline/storyEvents';

/** The book's own words for what the map shows. Why there are none is an answer, never a failure. */

const unresolved = (
  unresolvedReason: string,
  sceneName: string | null = null,
  documentTitle: string | null = null,
) => ({
  source: { sceneName, documentTitle, resolved: false, unresolvedReason },
  span: null,
});

function locate({ name, documentId, charStart: start, charEnd: end }: PlacedSceneProfile) {
  if (!documentId || start === null || end === null) {
    return unresolved(
      'This scene was not recorded with a place in the source text, so there is nothing to show.',
      name,
    );
  }
  const document = getDocument(documentId);
  if (!document) return unresolved('The source document this scene came from is no longer in the series.', name);
  const text = indexFor(documentId, document.content).content;
  if (start < 0 || end > text.length || start >= end) {
    const reason = 'The source text has changed since this scene was read, so the recorded span no longer fits it.';
    return unresolved(reason, name, titleWithDraft(document));
  }
  const source = { sceneName: name, documentTitle: titleWithDraft(document), resolved: true, unresolvedReason: '' };
  return { source, span: { documentId, text, start, end } };
}

/** The first scene that is set with these words. */
export function resolveSceneContext(ref: string): SceneContext {
  const words = norm(ref);
  const scenes = words === '' ? [] : listSceneSettings().filter(({ setting }) => norm(setting) === words);
  const scene = scenes[0] && getPlacedSceneProfile(scenes[0].name);
  const { source, span } = scene
    ? locate(scene)
    : unresolved(words === '' ? 'No sentence to look up.' : 'No scene in this series is set with those words.');
  const passage = span ? sliceByCodepoint(span.text, span.start, span.end) : '';
  return { ref, ...source, passage, sceneCount: scenes.length };
}

function locateEvent(eventId: string) {
  const event = getEvent(eventId);
  if (!event) return unresolved('This scene is no longer on the Timeline.');
  if (!event.occurredRef) return unresolved('This event is not in a scene of the book, so there is no text to show.');
  const scene = getPlacedSceneProfile(event.occurredRef);
  if (!scene) return unresolved('This event is not in a scene read from the book, so there is no text to show.');
  return locate(scene);
}

/** An event's scene with some text around it, and where in the scene the mover is named. */
export function resolveScenePassage(eventId: string, entityRef: string): ScenePassage {
  const { source, span } = locateEvent(eventId);
  if (!span) return { eventId, ...source, contextText: '', spanStartInContext: 0, spanEndInContext: 0, nameHits: [] };
  const { documentId, text, start, end } = span;
  const { contextStart, contextEnd } = expandToReadingWindow(documentId, text.text, start, end);
  const scene = sliceByCodepoint(text, start, end);
  const lead = sliceByCodepoint(text, contextStart, start).length;
  return {
    eventId,
    ...source,
    contextText: sliceByCodepoint(text, contextStart, contextEnd),
    spanStartInContext: lead,
    spanEndInContext: lead + scene.length,
    nameHits: nameHitsIn(scene, entityRef).map((hit) => ({ start: lead + hit.start, end: lead + hit.end })),
  };
}
