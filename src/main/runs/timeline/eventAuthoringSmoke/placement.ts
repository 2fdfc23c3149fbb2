/*
 * Checks what placing an authored event does to the rest of the program: the movement map, the
 * chapter it belongs to, search, the writing brief and undo. One event, placed in a scene by
 * checkScene, is carried through the undo checks until the last of them deletes it. The map checks
 * before and after use their own ranges of positions, so their stops do not mix with that event's.
 */
import { eventDifferences } from '../../../../shared/timeline/eventDifferences';
import type {
  AuthoredEventInput,
  EventEditReceipt,
  EventPatch,
} from '../../../../shared/types/timeline/eventAuthoring';
import { PLACEMENT_OCCURRED_KIND } from '../../../../shared/types/timeline/timeline';
import { DEFAULT_BRIEF_OPTIONS } from '../../../../shared/types/writing/brief';
import { searchAll } from '../../../db/queries/knowledge/search';
import { upsertSceneProfile } from '../../../db/queries/timeline/sceneProfiles';
import { findSceneEvent, getEvent, listEvents, listEventsWithChapter } from '../../../db/queries/timeline/storyEvents';
import { assembleMovement } from '../../../services/map/movement/movementGraph';
import { deriveTimeline } from '../../../services/timeline/deriveTimeline';
import {
  createAuthoredEvent,
  deleteEventAndLinks,
  undoEventEdit,
  updateEvent,
} from '../../../services/timeline/eventAuthoring';
import { assembleBriefFor } from '../../../services/writing/brief';
import type { Expectations } from '../../kit/expectations';
import { at, plantPlace, plantScene, who } from '../../map/movementFixtures';
import { read } from './fixture';

const SCENE = 'The courtroom';
/**
 * The derived id ends in a slug of the scene's name, so it has to change together with the name
 * above.
 */
const SCENE_EVENT = 'derived:sceneprofile:the-courtroom';
const WAITING = 'Alice waits at London';

const aliceAt = (place: string) => [who('Alice'), at(place, 'present')];
const sendAlice = (place: string, event: AuthoredEventInput): string =>
  createAuthoredEvent({ ...event, participants: aliceAt(place) }).id;

/**
 * Both bounds are inclusive, so equal bounds select every stop of Alice's at that one position.
 */
const stopsBetween = (from: number, to: number) =>
  assembleMovement()
    .movements.filter(({ entityRef }) => entityRef === 'Alice')
    .flatMap(({ waypoints }) => waypoints.filter(({ seqIndex }) => seqIndex >= from && seqIndex <= to));
/**
 * Flattens each stop to one string, such as 'derived:departure→London 51,0', so that order, place
 * and coordinates are compared together.
 */
const routeBetween = (from: number, to: number): string[] =>
  stopsBetween(from, to).map(({ eventId, placeId, lat, lon }) => `${eventId}→${placeId} ${lat},${lon}`);

/**
 * An event that is listed without a chapter gives null, whereas one that is not listed at all
 * gives undefined.
 */
const chapterOf = (eventId: string) => listEventsWithChapter().find(({ id }) => id === eventId)?.chapterId;
const searchDoor = () => searchAll('courtroom').find(({ entityType }) => entityType === 'scene_profile')?.openTargets;

/** None of the three places is in the bible. */
function checkAside({ equal }: Expectations): void {
  plantPlace('London', [51, 0], 'region');
  plantPlace('North Atlantic', [45, -40], 'region');
  plantPlace('New York', [40, -74], 'region');
  plantScene(1000, aliceAt('London'), { id: 'derived:departure' });
  plantScene(1010, aliceAt('New York'), { id: 'derived:arrival' });
  // Position 1005 falls between departure and arrival, so the aside must become a stop of its own
  // between the two.
  const aside = sendAlice('North Atlantic', { title: 'Mid-ocean, Alice writes a letter', seqIndex: 1005 });
  equal('10 an aside at a place that only the map has splits the path', routeBetween(1000, 1010), [
    'derived:departure→London 51,0',
    `${aside}→North Atlantic 45,-40`,
    'derived:arrival→New York 40,-74',
  ]);
}

function checkBrief({ ok }: Expectations, eventId: string, chapterId: string): void {
  // Changes the stored event before assembling the brief, so calls to it are not independent of
  // each other.
  function briefWhen(uncertain: boolean) {
    updateEvent(eventId, { uncertain });
    const { text, collected } = assembleBriefFor(chapterId, null, { ...DEFAULT_BRIEF_OPTIONS });
    const withheld = collected.find(({ kind }) => kind === 'event')?.withheld.some(({ ref }) => ref === eventId);
    return { line: text.split('\n').find((line) => line.includes(WAITING)) ?? '', withheld };
  }
  // The order matters beyond this check: the provisional call runs last and leaves the event
  // uncertain, which both the map check 11e and the confirm in checkUndo rely on.
  const [confirmed, provisional] = [briefWhen(false), briefWhen(true)];
  // The title itself contains 'at London', so it is cut out first; what remains must still name
  // the place, which shows that the brief states it from the event's participants.
  const isCarried =
    confirmed.line.includes("[the author's]") && confirmed.line.replace(WAITING, '').includes('at London');
  const isWithheld = provisional.line === '' && provisional.withheld === true;
  ok('11d the brief withholds it until it is confirmed', isWithheld && isCarried, { provisional, confirmed });
}

/** Answers the id of the event that it placed. */
function checkScene(expectations: Expectations, chapterId: string): string {
  const { equal, refuses } = expectations;
  // The scene gets a synopsis and a setting but no cast, which is why search first offers it as
  // unchoreographed; placing Alice's event in it changes that to choreography.
  upsertSceneProfile(
    { name: SCENE, synopsis: 'The jury returns.', setting: 'the court' },
    { chapterId, documentId: null, charStart: null, charEnd: null },
  );
  deriveTimeline();
  equal('11 the scene is on the timeline', findSceneEvent(SCENE)?.id, SCENE_EVENT);
  equal('11- with nobody in it, search finds it unchoreographed', searchDoor(), ['unchoreographed']);
  const count = listEvents().length;
  const nowhere = { title: 'Nowhere', seqIndex: 1, scene: 'A scene nobody wrote' };
  refuses(
    '11a a scene that the timeline lacks is refused',
    () => createAuthoredEvent(nowhere),
    'not a scene on the timeline',
  );
  equal('11a2 …and nothing is written', listEvents().length, count);

  const { seqIndex } = read(SCENE_EVENT);
  const id = sendAlice('London', { title: WAITING, seqIndex, uncertain: true, scene: SCENE });
  equal(
    '11b an event is placed in the scene',
    [read(id).occurredKind, read(id).occurredRef],
    [PLACEMENT_OCCURRED_KIND, SCENE],
  );
  equal('11b2 search finds its choreography', searchDoor(), ['choreography']);
  equal("11c it belongs to the scene's chapter", chapterOf(id), chapterId);
  checkBrief(expectations, id, chapterId);
  // The scene's own position is the whole range, and the id then picks out the placed event among
  // any stops that share it.
  const stop = stopsBetween(seqIndex, seqIndex).find(({ eventId }) => eventId === id);
  equal('11e the map draws it as uncertain', [stop?.placeId, stop?.uncertain], ['London', true]);
  deriveTimeline();
  equal('11f a derivation leaves it there', [read(id).occurredRef, chapterOf(id)], [SCENE, chapterId]);
  refuses(
    '11g a derived event cannot be moved into a scene',
    () => updateEvent(SCENE_EVENT, { scene: SCENE }),
    'cannot be moved',
  );
  return id;
}

function checkUndo({ equal, refuses }: Expectations, eventId: string, chapterId: string): void {
  // Builds the receipt from what is stored before and after the update, since an undo compares the
  // event with these two states.
  function edit(patch: EventPatch): EventEditReceipt {
    const before = read(eventId);
    updateEvent(eventId, patch);
    return { verb: 'edit', eventId, before, after: read(eventId) };
  }
  const confirm = edit({ uncertain: false });
  equal('11h a confirm changes one field', eventDifferences(confirm.before, confirm.after), ['uncertain']);
  undoEventEdit(confirm);
  equal('11i its undo restores the event', eventDifferences(confirm.before, read(eventId)), []);

  // The second edit's receipt is dropped on purpose. The stored title no longer matches the
  // 'after' of the first, so undoing the first would overwrite newer work.
  const firstDraft = edit({ title: 'Alice waits, first draft' });
  edit({ title: 'Alice waits, second draft' });
  refuses(
    '11j an undo over a newer change is refused',
    () => undoEventEdit(firstDraft),
    'changed since that edit (title)',
  );
  equal('11j2 …and the newer title stays', read(eventId).title, 'Alice waits, second draft');

  // Null takes the event out of its scene. Its chapter came only through that scene, so it goes
  // too, and undoing the move brings it back.
  const move = edit({ scene: null });
  equal('11k out of its scene it has no chapter', [move.after?.occurredKind, chapterOf(eventId)], ['manual', null]);
  undoEventEdit(move);
  equal('11l the undo puts it back', chapterOf(eventId), chapterId);

  const before = read(eventId);
  // The delete happens while this argument is being built, after 'before' was read, so the event
  // is already gone when undoEventEdit starts. The removed links travel in the receipt.
  undoEventEdit({
    verb: 'delete',
    eventId,
    before,
    after: null,
    linksRemoved: deleteEventAndLinks(eventId).linksRemoved,
  });
  equal('11m the undo of a delete brings back the same event', eventDifferences(before, getEvent(eventId)), []);
  // A create receipt has no earlier state, so undoing it means deleting. This ends the life of the
  // placed event.
  undoEventEdit({ verb: 'create', eventId, before: null, after: read(eventId) });
  equal('11n the undo of a create deletes', getEvent(eventId), null);
}

/**
 * Three stops share position 2000. The authored one is written before the manuscript's, so sorting
 * by time of writing alone would give the wrong route: derived comes first, then the author's in
 * the order they were made.
 */
function checkOrderAtOnePosition({ equal }: Expectations): void {
  const yours = sendAlice('New York', { title: 'Alice slips away to New York', seqIndex: 2000 });
  plantScene(2000, aliceAt('London'), { id: 'derived:tie' });
  const route = ['derived:tie→London 51,0', `${yours}→New York 40,-74`];
  equal("12 the manuscript's stop comes first, though written later", routeBetween(2000, 2000), route);
  const later = sendAlice('North Atlantic', { title: 'Alice, a second thought, mid-ocean', seqIndex: 2000 });
  equal("12b the author's newest comes last", routeBetween(2000, 2000), [...route, `${later}→North Atlantic 45,-40`]);
}

export function checkPlacement(expectations: Expectations, chapterId: string): void {
  checkAside(expectations);
  // The inner call runs first: checkScene places the event, and its id is what checkUndo works on.
  checkUndo(expectations, checkScene(expectations, chapterId), chapterId);
  checkOrderAtOnePosition(expectations);
}
