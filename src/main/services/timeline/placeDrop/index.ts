/*
 * Answers what a drop on a place would do, and carries it out. The preview only reads: it settles
 * on one place, checks mover and place, and lists the records to be made and the choices. The
 * commit gets the chosen place and choice and repeats these checks against the present state,
 * since either may have changed after the preview. It then links the words or extends the existing
 * scene, all inside one noted write.
 */
import type {
  PlaceDropCommit,
  PlaceDropInput,
  PlaceDropOutcome,
  PlaceDropPreview,
} from '../../../../shared/types/map/placeDrop';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { getEvent } from '../../../db/queries/timeline/storyEvents';
import type { GraphClient } from '../../graph/GraphClient';
import { createdWrite } from '../../history/notedWrites';
import { findPlaceName, linkLocationRef } from '../../map/places/locationLinks';
import { updateEvent } from '../eventAuthoring';
import { knownEntityNames } from '../timelineGraph';
import { armsFor } from './arms';
import { mintOneRows, mintsFor } from './mints';

export { mintMissingCharacters } from './mints';

/** A mover that the globe can't draw is dragged onto a dot: the preview says what that may mean, the commit does it. */

const candidatesOf = ({ placeCandidates }: PlaceDropInput): string[] =>
  placeCandidates.map((name) => name.trim()).filter((name) => name !== '');

/**
 * Only props are turned away for being unknown. A character the bible lacks passes, because a
 * blank record can be made for it.
 */
function refusalFor({ entityKind, entityRef }: PlaceDropInput): string | null {
  if (entityKind !== 'item' || knownEntityNames().item.has(entityRef)) return null;
  return `“${entityRef}” is a prop, and the bible has no prop by that name. Add it to the bible first, then place it — dropping it here would invent it.`;
}

const refusePlace = (place: string): string | null =>
  findPlaceName(place) === undefined ? `No place named “${place}” in this series.` : null;

export function previewPlaceDrop(input: PlaceDropInput): PlaceDropPreview {
  const placeCandidates = candidatesOf(input);
  // The answer with nothing to offer; each early return changes just the field that explains why.
  const nothing = { placeCandidates, ambiguous: false, mints: [], arms: [], proposedTitle: '', refusal: null };
  const [place] = placeCandidates;
  if (place === undefined) return { ...nothing, refusal: 'That dot does not name a place on this map.' };
  // With several places under one dot no choices are worked out yet. The candidates go back, and
  // the commit later names one of them.
  if (placeCandidates.length > 1) return { ...nothing, ambiguous: true };
  const refusal = refusalFor(input) ?? refusePlace(place);
  if (refusal) return { ...nothing, refusal };
  return {
    ...nothing,
    mints: mintsFor(place, input.entityKind, input.entityRef),
    arms: armsFor(input, place),
    proposedTitle: `${input.entityRef} at ${place}`,
  };
}

/**
 * A refusal is an answer with `ok` false and not an exception, and it claims no event and no new
 * records.
 */
const refused = (reason: string): PlaceDropOutcome => ({
  ok: false,
  minted: [],
  eventId: null,
  durable: false,
  outcome: '',
  reason,
});

/**
 * Touches no event itself, which is why the answer has no event id: the connection works through
 * the words, for every scene that uses them.
 */
function linkWords(words: string, place: string): PlaceDropOutcome {
  const link = linkLocationRef(words, place);
  if (!link.ok) return refused(link.reason);
  const outcome = `“${words}” now means ${place}. Every scene using those words can be drawn there, so they will leave this list.`;
  return { ok: true, minted: [], eventId: null, durable: true, outcome };
}

function addToSourceRows(graph: GraphClient, drop: PlaceDropInput, event: StoryEvent, place: string): PlaceDropOutcome {
  // Worked out before anything is made. Afterwards the names would be known, and the list for the
  // answer would be empty.
  const minted = mintsFor(place, drop.entityKind, drop.entityRef);
  for (const mint of minted) mintOneRows(graph, mint);
  // The list is passed whole, with the place added at the end and without a role.
  const { volatile } = updateEvent(event.id, {
    participants: [...event.participants, { entityKind: 'location', entityRef: place, role: null }],
  });
  // Conditions that don't hold leave false or nothing in the list, which is filtered out before
  // the sentences are joined.
  const sentences = [
    `${place} is now part of that scene, so ${drop.entityRef} can be drawn there.`,
    volatile &&
      '⚠️ That scene came from your manuscript: this will be gone the next time the timeline is rebuilt from the text.',
    minted.length > 0 && `Added ${minted.map(({ name }) => `“${name}”`).join(' and ')} to your bible.`,
  ];
  return { ok: true, minted, eventId: event.id, durable: !volatile, outcome: sentences.filter(Boolean).join(' ') };
}

function commitPlaceDropRows(graph: GraphClient, drop: PlaceDropCommit): PlaceDropOutcome {
  const place = drop.placeName.trim();
  if (place === '') return refused('No place was chosen.');
  // The place must be one that the dot stands for; both sides are trimmed and then compared
  // exactly.
  if (!candidatesOf(drop).includes(place)) return refused(`“${place}” is not one of the places that dot stands for.`);
  const refusal = refusePlace(place) ?? refusalFor(drop);
  if (refusal) return refused(refusal);
  const event = getEvent(drop.eventId);
  if (!event) return refused('That scene is no longer there. Reload the map and try again.');
  // The choices are worked out afresh. If the words were linked to a place after the preview,
  // link-ref is no longer among them and is refused here.
  if (!armsFor(drop, place).some(({ id }) => id === drop.arm))
    return refused('That is not something this drop can do.');
  // This choice is on offer and so passes the check above, but its saving belongs to the event
  // editor.
  if (drop.arm === 'create-scene') {
    return refused('A new scene is made in the event editor, not here: choose “Create a scene” to open it.');
  }
  return drop.arm === 'link-ref'
    ? linkWords(drop.settingRef.trim(), place)
    : addToSourceRows(graph, drop, event, place);
}

/** One act: when the event refuses the place, the records made for it are taken back. */
export const commitPlaceDrop = (graph: GraphClient, drop: PlaceDropCommit): Promise<PlaceDropOutcome> =>
  createdWrite(['character', 'location'], 'map', () => commitPlaceDropRows(graph, drop));
