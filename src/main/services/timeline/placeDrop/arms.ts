/*
 * Works out what dropping a mover on a place may mean, and words each choice for the author.
 * `armsFor` is the way in: the reason why the mover could not be drawn decides which choices there
 * are, and the small builders fill in their texts. Nothing is written here; the database is only
 * asked how many scenes use a wording and whether it is linked already. The ids are what a commit
 * is matched against later.
 */
import { norm } from '../../../../shared/map/movement/presenceLadder';
import type { PlaceDropArm, PlaceDropInput } from '../../../../shared/types/map/placeDrop';
import { type EventParticipant, isAuthoredEvent } from '../../../../shared/types/timeline/timeline';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { findLinkedPlace } from '../../map/places/locationLinks';

/**
 * Counts events and not mentions: one that lists the same setting twice counts once. Both sides go
 * through `norm`, so the wording need not be identical.
 */
function scenesUsingRef(words: string): number {
  const isSetting = ({ entityKind, entityRef }: EventParticipant) =>
    entityKind === 'location' && norm(entityRef) === norm(words);
  return listEvents().filter(({ participants }) => participants.some(isSetting)).length;
}

function linkArm(mover: string, place: string, words: string): PlaceDropArm {
  const scenes = scenesUsingRef(words);
  // The plural starts at two: three scenes give "All 3 scenes that use", while one or none gives
  // the singular.
  const scenesInWords = scenes > 1 ? `All ${scenes} scenes that use` : 'The scene that uses';
  return {
    id: 'link-ref',
    label: `Teach it that these words mean ${place}`,
    consequence: `Records that “${words}” names ${place}. ${scenesInWords} those words can then be drawn there. It survives rebuilding the timeline from your manuscript, and ${mover} will leave this list.`,
    durable: true,
  };
}

/**
 * With no words, the clause that quotes them drops out of the sentence, since an empty text is
 * inserted in its place.
 */
const createArm = (mover: string, place: string, words: string): PlaceDropArm => ({
  id: 'create-scene',
  label: `Create a scene — ${mover} at ${place}`,
  consequence: `Opens the event editor with ${mover} in ${place}, at this same point in the story. Nothing is saved until you save it there, and it stays provisional until you confirm it. It is yours: rebuilding the timeline from your manuscript will not remove it. ⚠️ It does NOT change the scene that stranded ${mover}${words && `, which still says “${words}”`} — that scene stays on this list.`,
  afterSave: `Saved ${mover} in ${place}, provisional until you confirm it. The scene that stranded ${mover} is unchanged and stays on the Movers list.`,
  durable: true,
});

/**
 * The flag and the sentence come from the same value, so the warning can't contradict what
 * `durable` says.
 */
function addArm(place: string, durable: boolean): PlaceDropArm {
  const howLong = durable
    ? 'That scene is yours, so the change stays.'
    : '⚠️ That scene came from your manuscript: this change is real now and will be gone the next time the timeline is rebuilt from the text.';
  return {
    id: 'add-to-source',
    label: `Add ${place} to the scene that is already there`,
    consequence: `Puts ${place} into the existing scene rather than adding a new one. ${howLong}`,
    durable,
  };
}

/** What a drop on this place may mean, each with a sentence on what it does and whether that lasts. */
export function armsFor(
  { eventId, entityRef: mover, settingRef, reason }: PlaceDropInput,
  place: string,
): PlaceDropArm[] {
  // The setting matters only where it names no known place. For other reasons, and for a blank
  // setting, the empty text switches off both the lookup and the linking choice.
  const words = reason === 'no-place-row' ? settingRef.trim() : '';
  const linkedTo = words === '' ? undefined : findLinkedPlace(words);
  // Words that are connected already leave just the new scene to choose, with a sentence on how to
  // free or place the other location.
  if (linkedTo !== undefined) {
    // A second connection would make the two places one.
    const arm = createArm(mover, place, words);
    const wayOut = `Those words are connected to ${linkedTo}, which has no position yet: put it on the globe, or unlink them on the Scenes tab.`;
    return [{ ...arm, consequence: `${arm.consequence} ${wayOut}` }];
  }
  // Unlinked words give link-ref and then create-scene; a scene without a location gives
  // create-scene and then add-to-source. Any other reason gives create-scene alone.
  return [
    ...(words === '' ? [] : [linkArm(mover, place, words)]),
    createArm(mover, place, words),
    ...(reason === 'no-location' ? [addArm(place, isAuthoredEvent(eventId))] : []),
  ];
}
