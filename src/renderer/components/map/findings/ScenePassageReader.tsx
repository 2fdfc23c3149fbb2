/*
 * Requests one scene for one mover and shows it in its surrounding text. A failure, a wait and a
 * scene that could not be resolved each end in a note, so the spans and name hits are read only
 * from a resolved passage.
 */
import { counted } from '../../../../shared/common/counted';
import { useRequest } from '../../../hooks/useRequest';
import { bringIntoView } from '../../shared/layout/bringIntoView';
import { PassageInContext } from '../../shared/prose/PassageInContext';
import { Note } from '../../shared/status/Note';

const HEIGHT_REM = 20;

/**
 * Zero hits is worded as an open question, because the mover may be there under another name.
 */
const namingWords = (hits: number, mover: string): string =>
  hits === 0
    ? `The scene never names ${mover} as written; they may appear under another name.`
    : `Bold: the ${counted(hits, 'place')} the scene names ${mover}. Read whether ${mover} is there, or only talked about.`;

/** A scene as the book has it, with the mover's name in bold. */
export function ScenePassageReader({
  eventId,
  scene,
  moverRef,
}: {
  eventId: string;
  /**
   * Used only in the heading, where null shows as "scene ?".
   */
  scene: number | null;
  moverRef: string;
}) {
  // The list names both inputs of the request, so another scene or another mover counts as a new
  // request.
  const { data: passage, failure } = useRequest(
    () => taleweft.map.scenePassage(eventId, moverRef),
    [eventId, moverRef],
  );
  if (failure) return <Note tone="warning">{failure}</Note>;
  // Comes after the failure test, or a failed request without data would seem to be loading for
  // ever.
  if (!passage) return <Note>Reading the scene…</Note>;
  if (!passage.resolved) return <Note>{passage.unresolvedReason}</Note>;
  // The ref sits on this div and not on the notes above, so it is called when the passage itself
  // is mounted.
  return (
    <div ref={bringIntoView}>
      <PassageInContext
        heading={`What ${passage.documentTitle || 'the book'} says in scene ${scene ?? '?'} · ${passage.sceneName}`}
        contextText={passage.contextText}
        spanStart={passage.spanStartInContext}
        spanEnd={passage.spanEndInContext}
        strong={passage.nameHits}
        maxHeightRem={HEIGHT_REM}
        legend={`Highlighted: this scene. Dimmed text either side is there so you can read around it. ${namingWords(passage.nameHits.length, moverRef)}`}
      />
    </div>
  );
}
