/*
 * Checks how scene profiles become events on the story timeline, and what a repeated derivation
 * keeps, rewrites or prunes. Two chapters of scenes are planted in one empty series, and each
 * check goes on from the state the last one left. The later checks follow the roles of the
 * quarrel's cast through a presence read and the author's own marks, re-deriving between steps to
 * tell what is stored with the scene from what is only on the event. The first mismatch ends the
 * run.
 */
import { joinPresences } from '../../../shared/map/movement/presenceLadder';
import { SCENE_PROFILE_EVENT_PREFIX } from '../../../shared/types/timeline/timeline';
import type { AssembledTimeline } from '../../../shared/types/timeline/timelineModel';
import { getRawDatabase } from '../../db/database';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { listLegacyCharacters } from '../../db/queries/records/characters/legacyCharacters';
import { upsertLocationProfile } from '../../db/queries/records/locationProfiles';
import {
  AUTHOR_PRESENCE_KEY,
  deleteSceneProfile,
  getScenePresenceRow,
  listSceneProfilesWithPlacement,
  setScenePresence,
  upsertSceneProfile,
} from '../../db/queries/timeline/sceneProfiles';
import { getEvent, listEvents, setRevealChapter, upsertEvent } from '../../db/queries/timeline/storyEvents';
import { deriveTimeline } from '../../services/timeline/deriveTimeline';
import { listNamedOnly, markNamedOnly, markPresent } from '../../services/timeline/eventAuthoring';
import { assembleTimeline } from '../../services/timeline/timelineGraph';
import { refusalOf } from '../kit/failures';
import { untilFirstFailure } from '../kit/firstFailure';
import { plantTwoChapters } from './spineFixtures';
import { timelineCheck } from './timelineCheck';

const NAME = 'SCENE_SPINE_SMOKE';
const expect = untilFirstFailure(NAME);

/**
 * The slug is the scene's name in lower case with hyphens: "The Quarrel" is expected at the prefix
 * followed by "the-quarrel".
 */
const idOf = (slug: string): string => SCENE_PROFILE_EVENT_PREFIX + slug;
const [QUARREL, LETTER, AUTHORED] = [idOf('the-quarrel'), idOf('the-registered-letter'), 'manual:keep-me'];
/**
 * No location profile is planted for this, so it counts as an unmatched setting and as a dangling
 * participant.
 */
const INN = 'a dusty roadside inn';
/**
 * Alice gets a character profile and Ghost does not, which makes Ghost the dangling character in
 * the audit.
 */
const THE_QUARREL = {
  name: 'The Quarrel',
  synopsis: 'Alice accuses the stranger.',
  setting: 'The Library',
  participants: ['Alice', 'Ghost'],
};

/**
 * All scenes share one document, so their order rests on the chapter and then on charStart.
 */
const place = (scene: Parameters<typeof upsertSceneProfile>[0], chapterId: string | null, charStart: number): void =>
  upsertSceneProfile(scene, { chapterId, documentId: 'doc-1', charStart, charEnd: charStart + 10 });

/** Answers the id of the first chapter. */
function plantScenes(): string {
  const { bookId, first, second } = plantTwoChapters();
  for (const name of ['Alice', 'Bob']) upsertCharacterProfile({ name });
  upsertLocationProfile({ name: 'The Library' });
  // Stored before the quarrel but placed after it, at 900 against 100 in the same chapter, so the
  // order of insertion cannot pass for the order of the story.
  place(
    { name: 'The Arrival', synopsis: 'They reach the inn at dusk.', setting: INN, participants: ['Bob'] },
    first,
    900,
  );
  place(THE_QUARREL, first, 100);
  place({ name: 'The Departure', synopsis: 'They leave before dawn.' }, second, 50);
  place({ name: 'The Unplaced Scene', synopsis: 'An interlude with no home.' }, null, 10);
  upsertEvent({ id: AUTHORED, seqIndex: 9999, title: 'Hand-authored' });
  // Makes sure that no screenplay character exists, so the cast found later comes from the scene
  // profiles.
  expect('the characters of a screenplay', listLegacyCharacters(bookId), []);
  return first;
}

/** The parts of a record that an assertion is about. */
function expectParts<Whole extends object>(what: string, found: Whole | null, wanted: Partial<Whole>): void {
  // The wanted parts are laid over the found record, so fields that are not named match
  // themselves. A missing record spreads to nothing, and the wanted parts then fail against null.
  expect(what, found, { ...found, ...wanted });
}

const namesOf = (some: readonly { entityRef: string }[]): string[] => some.map(({ entityRef }) => entityRef).sort();
const eventIds = (): string[] => listEvents().map(({ id }) => id);
/**
 * Answers undefined when the event does not exist, which no expected list equals.
 */
const castOf = (eventId: string) =>
  getEvent(eventId)
    ?.participants.map(({ entityKind, entityRef, role }) => `${entityKind} ${entityRef} ${role}`)
    .sort();

/**
 * The list is the whole cast, so an extra participant fails it as surely as a wrong role.
 */
const expectRoles = (when: string, alice: string, ghost: string): void =>
  expect(`the roles ${when}`, castOf(QUARREL), [
    `character Alice ${alice}`,
    `character Ghost ${ghost}`,
    'location The Library present',
  ]);

function checkFirstDerivation(): void {
  const first = deriveTimeline();
  const { events, tracks, audit } = assembleTimeline();
  const ids = [QUARREL, ...['the-arrival', 'the-departure', 'the-unplaced-scene'].map(idOf), AUTHORED];
  // The 5 stamped are Alice, Ghost and The Library in the quarrel, and Bob and the inn in the
  // arrival. The other two scenes have neither cast nor setting.
  expectParts('the first summary', first, {
    sceneProfiles: 4,
    scenes: 0,
    participantsStamped: 5,
    settingsMatched: 1,
    settingsUnmatched: 1,
    eventsUpserted: 4,
    eventsPruned: 0,
  });
  // The first chapter comes first, by position in the text, then the second, then the scene
  // without a chapter, and last the hand-authored event with its own place 9999.
  expect('the order of the story', eventIds(), ids);
  expect(
    'the places in it',
    events.map(({ seqIndex }) => seqIndex),
    [10, 20, 30, 40, 9999],
  );
  expectParts('the texts', getEvent(QUARREL), { title: THE_QUARREL.name, description: THE_QUARREL.synopsis });
  expectRoles('at first', 'present', 'present');
  // The inn comes last because the default sort puts capital letters before small ones.
  expect('the tracks', namesOf(tracks), ['Alice', 'Bob', 'Ghost', 'The Library', INN]);
  expect('whom the bible lacks', namesOf(audit.danglingParticipants), ['Ghost', INN]);
  // The derivation runs before the ids are read, as array elements are evaluated in order. An
  // equal summary and equal ids show that repeating it changes neither.
  expect('a second derivation', [deriveTimeline(), eventIds()], [first, ids]);
}

function checkWhatSurvives(): void {
  setRevealChapter(QUARREL, 7);
  // The title gives the derivation something to write.
  getRawDatabase()
    .prepare(
      `UPDATE story_events SET time_anchor = '1872-10-02', anchor_kind = 'absolute_date', anchor_set_by = 'author',
         duration = '80 days', uncertain = 1, title = 'Retitled' WHERE id = ?`,
    )
    .run(QUARREL);
  deriveTimeline();
  // The title is set back to the scene's, while the reveal chapter, the anchor, the duration and
  // the uncertainty belong to the event and survive.
  expectParts('what a derivation keeps', getEvent(QUARREL), {
    title: THE_QUARREL.name,
    revealChapter: 7,
    timeAnchor: '1872-10-02',
    anchorKind: 'absolute_date',
    anchorSetBy: 'author',
    duration: '80 days',
    uncertain: true,
  });

  // The inn was the setting of this scene alone, so settingsUnmatched falls to 0 along with the
  // prune. The hand-authored event stays, although it never had a profile.
  deleteSceneProfile('The Arrival');
  expectParts('the summary without a scene', deriveTimeline(), {
    sceneProfiles: 3,
    eventsPruned: 1,
    settingsUnmatched: 0,
  });
  expect('the events that are left', eventIds(), [
    QUARREL,
    idOf('the-departure'),
    idOf('the-unplaced-scene'),
    AUTHORED,
  ]);
}

function checkCollision(chapterId: string): void {
  // The names differ only in the case of one letter, so both lead to the id LETTER. The scene
  // placed later, at 300, keeps it and the one at 200 is reported as displaced.
  const [displaced, kept] = ['The Registered Letter', 'The registered letter'];
  place({ name: displaced, synopsis: 'The postman arrives.', participants: ['Alice'] }, chapterId, 200);
  place({ name: kept, synopsis: 'The postman arrives.', participants: ['Alice', 'Bob'] }, chapterId, 300);
  const summary = deriveTimeline();
  const derived = listEvents().filter(({ id }) => id !== AUTHORED);
  expectParts('the summary of a collision', summary, {
    sceneProfiles: 5,
    eventsUpserted: 4,
    eventsCollided: 1,
    collisions: [{ id: LETTER, kept, displaced }],
    collisionsOmitted: 0,
  });
  // The summary has to count what is really stored: three participants of the quarrel and two of
  // the kept letter make 5. Counting the displaced scene's Alice as well would give 6.
  expectParts('the counts against the rows', summary, {
    eventsUpserted: derived.length,
    participantsStamped: derived.flatMap(({ participants }) => participants).length,
  });
  expect('the cast of the later scene', castOf(LETTER), ['character Alice present', 'character Bob present']);
}

function checkPresenceRead(chapterId: string): void {
  // Nobody is not in the scene's cast. The name is kept with the reading but puts no participant
  // on the event.
  setScenePresence(THE_QUARREL.name, ['Ghost', 'Nobody'], 'key-1', 'stub');
  deriveTimeline();
  expectRoles('after a read', 'present', 'mentioned');
  // Storing the scene again must not wipe the reading that was kept for it.
  place(THE_QUARREL, chapterId, 100);
  deriveTimeline();
  expectRoles('after the scene was stored again', 'present', 'mentioned');
  // Changes the event's row directly, behind the scene's back. The next derivation puts Alice back
  // to present, so a role that is to last has to be stored with the scene.
  getRawDatabase()
    .prepare("UPDATE event_participants SET role = 'mentioned' WHERE event_id = ? AND entity_ref = 'Alice'")
    .run(QUARREL);
  expectRoles('written past the scene', 'mentioned', 'mentioned');
  deriveTimeline();
  expectRoles('as the scene has them', 'present', 'mentioned');
}

function checkAuthorsMarks(): void {
  // A function, so that the row is read anew at each comparison. The names are sorted because
  // their stored order is not at issue.
  const ruling = () => [
    getScenePresenceRow(THE_QUARREL.name)?.mentioned.sort(),
    getScenePresenceRow(THE_QUARREL.name)?.presenceReadKey,
  ];
  // Ghost and Nobody are left from the read in the previous check. The mark adds Alice and
  // replaces the key of that read with the author's.
  const authors = [['Alice', 'Ghost', 'Nobody'], AUTHOR_PRESENCE_KEY];
  const ofQuarrel = ({ eventId }: { eventId: string | null }) => eventId === QUARREL;
  // A mark on a scene's event is expected to last, which the roles after the next derivation
  // confirm.
  expect('a mark is volatile', markNamedOnly(QUARREL, 'Alice').volatile, false);
  expectRoles('right after a mark', 'mentioned', 'mentioned');
  expect("the scene is the author's", ruling(), authors);
  expect('who gets no stop on the map', namesOf(joinPresences(listEvents(), [], []).namedOnly.filter(ofQuarrel)), [
    'Alice',
    'Ghost',
  ]);
  expect('the marks of the scene', namesOf(listNamedOnly().filter(ofQuarrel)), ['Alice', 'Ghost']);
  deriveTimeline();
  expectRoles('after a mark and a derivation', 'mentioned', 'mentioned');
  // An empty string stands for no refusal. The ruling is compared as well, since a refused read
  // must leave both the names and the key as they were.
  const isRefused = refusalOf(() => setScenePresence(THE_QUARREL.name, [], 'key-2', 'stub')) !== '';
  expect("a read of the author's scene is refused", [isRefused, ruling()], [true, authors]);
  markPresent(QUARREL, 'Alice');
  expectRoles('right after a mark is taken back', 'present', 'mentioned');
  deriveTimeline();
  expectRoles('after that and a derivation', 'present', 'mentioned');
}

function checkRefusedMarks(): void {
  upsertEvent({ id: 'derived:scene:thin-1', seqIndex: 5, title: 'A thin scene' });
  const everything = () => [listSceneProfilesWithPlacement(), listEvents()];
  const before = everything();
  // Each pair fails to name a participant: Alice is neither on the hand-authored event nor on the
  // thin one, Bob is not in the quarrel, and the last id has no event at all.
  const marks = { [AUTHORED]: 'Alice', 'derived:scene:thin-1': 'Alice', [QUARREL]: 'Bob', [idOf('gone')]: 'Alice' };
  for (const [eventId, name] of Object.entries(marks)) {
    expect(
      `marking ${name} at ${eventId} is refused`,
      refusalOf(() => markNamedOnly(eventId, name)).startsWith('Cannot '),
      true,
    );
  }
  expect('what the refusals left', everything(), before);
}

function checkSpine(): AssembledTimeline {
  const chapterId = plantScenes();
  checkFirstDerivation();
  checkWhatSurvives();
  // The timeline is taken here because the later checks add and change events. It holds four
  // events and one dangling participant, Ghost, and these are the counts that get logged.
  const afterPruning = assembleTimeline();
  checkCollision(chapterId);
  checkPresenceRead(chapterId);
  checkAuthorsMarks();
  checkRefusedMarks();
  return afterPruning;
}

export const runSceneSpineSmoke = (): Promise<0 | 1> => timelineCheck(NAME, 'SceneSpineSmoke', checkSpine);
