/*
 * Seeds the series that the brief checks read: one manuscript, four books whose chapters are spans
 * of it, a cast with cited facts, and scenes and events. seedCorpus runs the steps and also makes
 * the second reading order. Facts and chapters meet only through character offsets: a fact belongs
 * to a chapter's cast because its passage falls inside that chapter's span, and both come from
 * spanOf. The fingerprint lets a caller show that assembling briefs left these rows alone.
 */
import type { FactOrigin } from '../../../../shared/types/facts/bible';
import { BRIEF_CAST_FULL_CAP, type BriefCastKind } from '../../../../shared/types/writing/brief';
import { getDatabase, getRawDatabase, schema } from '../../../db/database';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import {
  createArrangement,
  ensureDefaultArrangement,
  setArrangementOrder,
} from '../../../db/queries/sections/arrangements';
import { upsertSceneProfile } from '../../../db/queries/timeline/sceneProfiles';
import { setParticipants, upsertEvent } from '../../../db/queries/timeline/storyEvents';
import { storeManuscript } from '../../sections/manuscriptFixture';

const BOOK = 'bk-brief';
const MARKET0 = 'bk-market0';
export const NOARR = 'bk-noarr';
const BOUND = 'bk-bound';
const DOC = 'doc-brief';
export const BOOK_TITLE = 'The Test Adventures';
export const [T1, T2, T3] = ['THE BERYL CORONET', 'THE SPECKLED BAND', 'The One She Has Not Written'] as const;
const T4 = 'Already Started';
export const INTENT = 'Bring Holder and Stoner into the same room and let the coronet be recognised.';
/** Longer than a preview, and with a fence of its own. */
export const DRAFT = `She read the telegram:\n\`\`\`\n${'COME AT ONCE. '.repeat(300)}\n\`\`\``;
export const GUESS = 'a widower';

/**
 * The order of the keys is the order of the text. The front and back pieces are not the span of
 * any chapter, so a fact cited there lies outside them all.
 */
const PIECES = {
  front: 'Front matter that belongs to no chapter.\n\n',
  ch1: 'The banker brought the coronet to Tallow Street.\n\n',
  ch2: 'The lady from Wexby Gorst arrived before dawn.\n\n',
  ch3: 'A crowded platform at Paddington, and everyone in this story on it.\n\n',
  back: 'Back matter.\n',
};
type Piece = keyof typeof PIECES;
const CONTENT = Object.values(PIECES).join('');

/**
 * Finds a piece by its first occurrence, so no piece may also appear inside earlier text. The
 * front matter is 42 characters long and ch1 is 50, which puts ch1 at 42 to 92. The keys match the
 * chapter columns, so the result can be spread into a row.
 */
function spanOf(piece: Piece) {
  const charStart = CONTENT.indexOf(PIECES[piece]);
  return { documentId: DOC, charStart, charEnd: charStart + PIECES[piece].length };
}

/** Kind, name, how many passages cite it, and how many facts it has. */
export const CROWD: [BriefCastKind, string, number, number][] = [
  ['character', 'Crowd Anna', 40, 2],
  ['character', 'Crowd Bruno', 3, 4],
  ['character', 'Crowd Cato', 24, 3],
  ['character', 'Crowd Dai', 2, 5],
  ['character', 'Crowd Edda', 19, 2],
  ['character', 'Crowd Fen', 1, 6],
  ['character', 'Crowd Gita', 18, 2],
  ['character', 'Crowd Hal', 1, 3],
  ['character', 'Crowd Ivo', 13, 2],
  ['location', 'Crowd Jetty', 12, 2],
  ['location', 'Crowd Kiln', 2, 4],
  ['location', 'Crowd Lock', 11, 2],
  ['prop', 'Crowd Mask', 10, 2],
  ['prop', 'Crowd Nib', 1, 5],
  ['prop', 'Crowd Oar', 9, 2],
  ['prop', 'Crowd Pike', 8, 2],
];
const CROWD_NO_PROFILE = 'Crowd Hal';
/**
 * Presence decides and the name breaks ties: Anna (40) and Cato (24) lead, while Fen, with 6 facts
 * but 1 passage, falls near the end. The copy matters because sort works in place, and the order
 * of CROWD itself is checked against the brief.
 */
export const CROWD_FULL_EXPECTED = [...CROWD]
  .sort((one, other) => other[2] - one[2] || one[1].localeCompare(other[1]))
  .slice(0, BRIEF_CAST_FULL_CAP)
  .map(([, name]) => name)
  .sort();

const storeProfile = {
  character: (name: string) => upsertCharacterProfile({ name }),
  location: (name: string) => upsertLocationProfile({ name }),
  prop: (name: string) => upsertPropProfile({ name }),
};

/**
 * Stores one fact and as many passages as asked for; zero passages leaves a fact that no text
 * cites. By default a fact is revealed, in canon and cited once.
 */
function fact(
  [subjectKind, subjectRef]: [BriefCastKind, string],
  field: string,
  assertedValue: string,
  where: Piece,
  { origin = 'revealed' as FactOrigin, inCanon = true, passages = 1 } = {},
): void {
  // The kind is not part of the id, so a name may not be used for two kinds with the same field.
  const factId = `${subjectRef}/${field}`;
  const series = getDatabase();
  series
    .insert(schema.bibleFacts)
    .values({ id: factId, subjectKind, subjectRef, field, assertedValue, origin, inCanon })
    .run();
  // Starts one character into the piece and covers four, which keeps the passage within the span:
  // for ch1 that is 43 to 47. Repeated passages are identical but for their own row, since only
  // their number matters.
  const charStart = spanOf(where).charStart + 1;
  for (let made = 0; made < passages; made += 1) {
    const passage = { factId, documentId: DOC, charStart, charEnd: charStart + 4, quote: 'q' };
    series.insert(schema.bibleFactEvidence).values(passage).run();
  }
}

function seedBook(bookId: string, chapters: Omit<typeof schema.chapters.$inferInsert, 'bookId' | 'number'>[]): void {
  const series = getDatabase();
  series.insert(schema.books).values({ id: bookId, number: 1, title: BOOK_TITLE }).run();
  // Chapters are numbered from 1 in the order given, so the array is also the book's own spine
  // order.
  const numbered = chapters.map((chapter, at) => ({ ...chapter, bookId, number: at + 1 }));
  series.insert(schema.chapters).values(numbered).run();
}

function seedBooks(): void {
  storeManuscript('brief', CONTENT);
  // Chapters 1 and 2 have prose, the third has only a synopsis and the fourth only a typed draft,
  // so a brief for ch-3 has two written chapters before it and one after that must not count as
  // prior.
  seedBook(BOOK, [
    { id: 'ch-1', title: T1, ...spanOf('ch1') },
    { id: 'ch-2', title: T2, ...spanOf('ch2') },
    { id: 'ch-3', title: T3, synopsis: INTENT },
    { id: 'ch-4', title: T4, bodyText: DRAFT },
  ]);
  seedBook(MARKET0, [{ id: 'ch-market0', title: 'A blank page' }]);
  seedBook(NOARR, [
    { id: 'na-1', title: 'First', ...spanOf('ch1') },
    { id: 'na-2', title: 'Second', ...spanOf('ch2') },
    { id: 'na-3', title: 'Third' },
  ]);
  seedBook(BOUND, [
    { id: 'bd-1', title: 'The platform', ...spanOf('ch3') },
    { id: 'bd-2', title: 'The train' },
  ]);
  // The NOARR book is left out because the fallback checks need a book without an arrangement row.
  // Adding it here would hide the spine order they test.
  for (const book of [BOOK, MARKET0, BOUND]) ensureDefaultArrangement(book);
}

function seedCast(): void {
  // The Printer is cited in the back matter alone, so the record exists while no chapter's prose
  // holds it.
  const cited: [BriefCastKind, string, Piece][] = [
    ['character', 'Alexander Holder', 'ch1'],
    ['character', 'Mr. Holder', 'ch1'],
    ['location', 'Threadneedle Street', 'ch1'],
    ['prop', 'The Beryl Coronet', 'ch1'],
    ['character', 'Helen Stoner', 'ch2'],
    ['character', 'Dr. Grimesby Roylott', 'ch2'],
    ['location', 'Wexby Gorst', 'ch2'],
    ['character', 'The Printer', 'back'],
  ];
  for (const [kind, name, where] of cited) {
    storeProfile[kind](name);
    fact([kind, name], kind === 'character' ? 'build' : 'description', `as told of ${name}`, where);
  }
  // The loop stored this profile with a name only; this call fills it in. The guess is then
  // repeated as an inferred fact, so profile and fact agree on the value and only the fact tells
  // that it was not revealed.
  upsertCharacterProfile({ name: 'Alexander Holder', occupation: 'banker', currentStatus: GUESS });
  fact(['character', 'Alexander Holder'], 'currentStatus', GUESS, 'ch1', { origin: 'inferred' });
  // Helen Stoner also has a canonical fact cited in ch2, so she stays in that chapter's cast
  // whatever becomes of this one.
  fact(['character', 'Helen Stoner'], 'age', 'struck from the canon', 'ch2', { inCanon: false });

  for (const [kind, name, presence, facts] of CROWD) {
    if (name !== CROWD_NO_PROFILE) storeProfile[kind](name);
    for (let at = 0; at < facts; at += 1) {
      // All the passages go to the first fact and none to the others, so the presence column is
      // the exact number of citations however many facts there are. Spreading them would tie the
      // two measures together.
      fact([kind, name], `trait${at}`, `trait ${at} of ${name}`, 'ch3', { passages: at === 0 ? presence : 0 });
    }
  }
  // Fen gets extra profile fields on top of the most facts in the crowd, which makes it the
  // strongest case of a well-documented member with hardly any presence.
  upsertCharacterProfile({ name: 'Crowd Fen', role: 'minor', occupation: 'porter' });
  upsertLocationProfile({ name: 'Crowd Kiln', description: 'somewhere on the platform' });
}

const CORONET_SCENE = 'The coronet is examined';

function seedScenesAndEvents(): void {
  const scenes: [name: string, synopsis: string, chapterId: string][] = [
    [CORONET_SCENE, 'Holder brings the coronet and his fear.', 'ch-1'],
    ['An early caller', 'Helen Stoner arrives before dawn.', 'ch-2'],
    ['The meeting', 'Not written yet.', 'ch-3'],
  ];
  for (const [name, synopsis, chapterId] of scenes) {
    // The scenes hang on a chapter by id and have no text span, so one can be given to ch-3, which
    // has no prose.
    upsertSceneProfile({ name, synopsis }, { chapterId, documentId: null, charStart: null, charEnd: null });
  }
  const events = [
    { id: 'derived:ev-banker', title: 'The banker arrives', description: 'Holder brings the coronet.' },
    { id: 'derived:ev-lady', title: 'The lady arrives', occurredRef: 'An early caller' },
    { id: 'derived:ev-t1', title: 'They meet', occurredRef: 'The meeting' },
    { id: 'ev-orphan', title: 'Long ago', occurredRef: 'A scene that is gone' },
  ];
  for (const [seqIndex, event] of events.entries()) {
    // The event is spread last so that its own occurredRef wins. The banker's event names none and
    // stays in the coronet scene, the lady's moves to "An early caller", and the orphan points to
    // a scene that was not seeded.
    upsertEvent({ seqIndex, occurredKind: 'scene', occurredRef: CORONET_SCENE, ...event });
  }
  setParticipants('derived:ev-banker', [{ entityKind: 'character', entityRef: 'Alexander Holder' }]);
}

/** Four books over one manuscript. Answers the id of the first book's second reading order. */
export function seedCorpus(): string {
  seedBooks();
  seedCast();
  seedScenesAndEvents();
  // The new order is picked out as the one that is not working, which relies on the default made
  // in seedBooks being the working one. An empty id means none was found.
  const alt = createArrangement(BOOK, 'Reversed').find(({ isWorking }) => !isWorking)?.id ?? '';
  // Only the first two chapters trade places, so the chapter just before ch-3 becomes ch-1 instead
  // of ch-2, and with it the nearest cast changes from Stoner to Holder.
  setArrangementOrder(alt, ['ch-2', 'ch-1', 'ch-3', 'ch-4']);
  return alt;
}

/** An event of the author's in the first chapter. */
export function placeIn(id: string, seqIndex: number, title: string, uncertain: boolean): void {
  // The event is attached to the coronet scene, which belongs to ch-1. Its two participants have
  // no seeded profile or fact, so their names can reach a brief only through the event.
  upsertEvent({ id, seqIndex, title, uncertain, occurredKind: 'placement', occurredRef: CORONET_SCENE });
  setParticipants(id, [
    { entityKind: 'character', entityRef: 'Mary Ingles' },
    { entityKind: 'location', entityRef: 'The Stable Lane' },
  ]);
}

/**
 * Arrangements and their slots are included, so an order stored as a side effect of reading would
 * show. A table that a brief starts to read has to be added here, or changes to it go unnoticed.
 */
const CORPUS_TABLES = [
  ...['documents', 'books', 'chapters', 'arrangements', 'arrangement_slots', 'scene_profiles'],
  ...['character_profiles', 'location_profiles', 'prop_profiles', 'bible_facts', 'bible_fact_evidence'],
];

/** Everything that a brief reads, but for the events, to which the run adds. */
export const fingerprint = (): string =>
  JSON.stringify(CORPUS_TABLES.map((table) => getRawDatabase().prepare(`SELECT * FROM ${table}`).all()));
