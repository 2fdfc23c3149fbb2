/*
 * Checks facts that rest on context alone, in three groups that each get a database of their own.
 * The first puts a file back into an older shape and reopens it several times, to see that the
 * upgrades add the column and keep the rows. The second tries which marks the table accepts. The
 * third asks for the offer to take such facts out of canon, accepts it, undoes it and asks again.
 * The helpers work on whichever database is open, so they must run inside a group's callback or
 * between opening and closing the file.
 */
import { join } from 'node:path';
import { restsOnNoCitation } from '../../../shared/facts/evidence';
import { BIBLE_SUBJECT_KINDS, EVIDENCE_LOCATORS, UNWRITTEN_SOURCES } from '../../../shared/types/facts/bible';
import { closeDatabase, getRawDatabase, initDatabase } from '../../db/database';
import { setFactsCanonicalByIds } from '../../db/queries/facts/bibleFacts';
import { offerMigrationCanonPull } from '../../services/facts/bibleFacts';
import { CLOSINGS } from '../kit/closings';
import { CANON_COLUMNS, evidenceTableSql, factsTableSql, withoutForeignKeys } from '../kit/olderBibleTables';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries, withTemporaryFolder } from '../kit/series';
import { countOf } from '../kit/verdicts';

/** Facts that no passage states: how older series learn to mark them, and what is offered to leave canon. */

/** Everything is current but for the column that marks them. */
const BEHIND_SHAPE = factsTableSql(BIBLE_SUBJECT_KINDS, CANON_COLUMNS) + evidenceTableSql(EVIDENCE_LOCATORS);

/**
 * unwrittenSource has three cases: left out, the insert does not name the column; null writes
 * NULL; a string writes that mark. The first is needed for the older table, which has no such
 * column.
 */
interface Fact {
  id: string;
  kind?: string;
  ref: string;
  field: string;
  value?: string;
  origin?: string;
  unwrittenSource?: string | null;
}

function insertFact({
  id,
  kind = 'character',
  ref,
  field,
  value = 'x',
  origin = 'inferred',
  unwrittenSource,
}: Fact): void {
  // An inferred fact is given its reasoning, a revealed one an empty text.
  const reasoning = origin === 'inferred' ? 'The whole chapter turns on it.' : '';
  // Serves twice: as the extra column name and, when it is not empty, as the sign to add an eighth
  // placeholder. Columns, placeholders and values must grow together, or the statement fails.
  const marked = unwrittenSource === undefined ? '' : ', unwritten_source';
  getRawDatabase()
    .prepare(
      `INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin, reasoning${marked})
       VALUES (?, ?, ?, ?, ?, ?, ?${marked && ', ?'})`,
    )
    .run(id, kind, ref, field, value, origin, reasoning, ...(unwrittenSource === undefined ? [] : [unwrittenSource]));
}

/**
 * The document and the span are the same for every row, since only the locator and the quote
 * matter to these checks.
 */
function insertEvidence(id: string, factId: string, locator: string, quote: string): void {
  getRawDatabase()
    .prepare(
      `INSERT INTO bible_fact_evidence (id, fact_id, document_id, quote, char_start, char_end, locator)
       VALUES (?, ?, 'doc-1', ?, 0, 10, ?)`,
    )
    .run(id, factId, quote, locator);
}

/**
 * One string for both tables, so that a single comparison notices a loss in either.
 */
const counts = (): string => `${countOf('bible_facts')} facts, ${countOf('bible_fact_evidence')} evidence rows`;

/**
 * Takes the current tables away, builds the older shape and fills it with 3 facts and 5 evidence
 * rows, the numbers that check 1c spells out. No fact may name unwrittenSource here.
 */
function regressAndFill(): void {
  withoutForeignKeys(`DROP TABLE bible_fact_evidence; DROP TABLE bible_facts; ${BEHIND_SHAPE}`);
  const ref = 'Gaspar Varlo';
  insertFact({ id: 'f-cited', ref, field: 'occupation', value: 'smuggler', origin: 'revealed' });
  insertFact({ id: 'f-ctx', ref, field: 'mood', value: 'uneasy' });
  insertFact({ id: 'f-both', ref, field: 'genre', value: 'sea story' });
  insertEvidence('e1', 'f-cited', 'exact', 'he smuggled');
  insertEvidence('e2', 'f-cited', 'chunk', 'by night');
  insertEvidence('e3', 'f-ctx', 'context', '');
  insertEvidence('e4', 'f-both', 'exact', 'the sea');
  insertEvidence('e5', 'f-both', 'context', '');
}

/** Puts a table in place that has the column, but allows two kinds only: the next start-up has to rebuild it. */
function narrowKinds(): void {
  // The same list stands on both sides of the copy, so values are matched by name and not by the
  // position of the columns.
  const columns =
    'id, subject_kind, subject_ref, field, asserted_value, origin, confidence, reasoning, ratified, in_canon, ' +
    'canon_set_at, canon_set_by, unwritten_source, created_at, updated_at';
  // CREATE TABLE AS copies the rows without their constraints, which is enough for a halfway
  // store. The drop runs without foreign keys, so the evidence rows outlive their parents for a
  // moment; 1e later counts all 5. Every fact in the file is of kind character, so the narrower
  // table accepts them.
  withoutForeignKeys(`
    CREATE TABLE kept AS SELECT * FROM bible_facts;
    DROP TABLE bible_facts;
    ${factsTableSql(['character', 'location'], [...CANON_COLUMNS, 'unwritten_source TEXT'])}
    INSERT INTO bible_facts (${columns}) SELECT ${columns} FROM kept;
    DROP TABLE kept;`);
}

const columnNames = (): unknown[] =>
  getRawDatabase().prepare(`SELECT name FROM pragma_table_info('bible_facts')`).pluck().all();
/**
 * Answers null for a fact without a mark but undefined for an unknown id, a difference that check
 * 3c relies on.
 */
const sourceOf = (id: string): unknown =>
  getRawDatabase().prepare('SELECT unwritten_source FROM bible_facts WHERE id = ?').pluck().get(id);

/** Each opening of the file stands for one start of the application. */
function checkUpgrade({ ok }: Recorder, dbPath: string): void {
  // The upgrades are part of initDatabase, so the file has to be closed and opened again for them
  // to run.
  const startAgain = (): void => {
    closeDatabase();
    initDatabase(dbPath);
  };
  // Creates the file in its current shape first; regressAndFill then takes part of it back.
  initDatabase(dbPath);
  regressAndFill();
  const before = counts();
  ok(
    '1a. the fixture is an older series',
    !columnNames().includes('unwritten_source'),
    'the fixture is already of the current shape',
  );
  // Reads the stored definition, because the allowed kinds stand only in the text of the CHECK.
  const definition = getRawDatabase()
    .prepare(`SELECT sql FROM sqlite_master WHERE name = 'bible_facts'`)
    .pluck()
    .get() as string;
  const absent = BIBLE_SUBJECT_KINDS.filter((kind) => !definition.includes(`'${kind}'`));
  ok('1a2. its kinds are current, so nothing else asks for a rebuild', absent.length === 0, absent);

  startAgain();
  ok('1b. the next start gives it the column', columnNames().includes('unwritten_source'));
  // The count is also held against fixed numbers. Comparing before and after alone would pass for
  // an empty fixture, with 0 on both sides.
  ok(
    `1c. no row was lost: ${before} → ${counts()}`,
    before === '3 facts, 5 evidence rows' && counts() === before,
    'a cascade fired, or a row was dropped',
  );

  // Marks one row before the table is rebuilt, so the next check sees whether the value survives
  // and not just the column.
  getRawDatabase().exec(`UPDATE bible_facts SET unwritten_source = 'corpus_link' WHERE id = 'f-ctx'`);
  narrowKinds();
  startAgain();
  const rebuilt = sourceOf('f-ctx');
  ok(
    '1d. a rebuild of the table carries the column over',
    rebuilt === 'corpus_link',
    `corpus_link expected, found ${rebuilt}`,
  );
  ok('1e. and every evidence row', countOf('bible_fact_evidence') === 5);
  // By now the table has both the column and all kinds, so this start has nothing left to rebuild.
  startAgain();
  ok('1f. another start changes nothing', counts() === before && sourceOf('f-ctx') === 'corpus_link');
  // The file lies in a temporary folder, so the connection is closed before the group ends.
  closeDatabase();
}

function checkVocabulary({ ok }: Recorder): void {
  ok('2a. a fact with context alone rests on no citation', restsOnNoCitation({ evidence: [], context: [{}] }));
  ok('2b. one with a citation beside it does not', !restsOnNoCitation({ evidence: [{}], context: [{}] }));
  ok('2c. one with nothing at all is another case', !restsOnNoCitation({ evidence: [], context: [] }));

  // Turns a refusal by the database into false. Any error counts as one, so each call needs an id
  // that is not yet in use.
  const insert = (id: string, unwrittenSource: string | null): boolean => {
    try {
      // The source is a string or null here, never undefined, so the column is named in each of
      // these inserts.
      insertFact({ id, ref: id, field: 'occupation', unwrittenSource });
      return true;
    } catch {
      return false;
    }
  };
  const accepted = UNWRITTEN_SOURCES.map((source, place) => insert(`ok-${place}`, source));
  ok(`3a. every declared source is accepted: ${UNWRITTEN_SOURCES.join(', ')}`, accepted.every(Boolean));
  ok('3b. an undeclared one is refused', !insert('bad', 'famous_landmark'));
  // The second half reads the row back, so that a value put in place of NULL would be noticed.
  const isNull = insert('null-row', null) && sourceOf('null-row') === null;
  ok('3c. no source at all is accepted', isNull, 'every ordinary fact has none, so the column must allow NULL');
}

/**
 * Five facts, of which only o-cited has a citation. Alice therefore keeps a fact when the rest are
 * pulled, while Carol has just the one that is offered. One fact belongs to a scene and one has an
 * empty value.
 */
function seedOffer(): void {
  const facts: (Fact & { quote?: string })[] = [
    { id: 'o-char', ref: 'Alice', field: 'occupation', value: 'thief' },
    { id: 'o-cited', ref: 'Alice', field: 'pov', value: 'first', quote: 'she said' },
    { id: 'o-scene', kind: 'scene', ref: 'S1', field: 'mood', value: 'tense' },
    { id: 'o-blank', ref: 'Bob', field: 'secrets', value: '' },
    { id: 'o-carol', ref: 'Carol', field: 'occupation', value: 'spy' },
  ];
  // The quote is split off because insertFact has no use for it. Without one, the evidence becomes
  // a context row with an empty quote.
  for (const { quote = '', ...fact } of facts) {
    insertFact(fact);
    insertEvidence(`e-${fact.id}`, fact.id, quote ? 'exact' : 'context', quote);
  }
}

/**
 * SQLite has no booleans, so in_canon and ratified come back as the numbers 0 and 1.
 */
interface Standing {
  id: string;
  in_canon: number;
  canon_set_at: string | null;
  canon_set_by: string | null;
  ratified: number;
}
/**
 * Sorted by id, so that two readings can be compared as JSON text.
 */
const standings = (): Standing[] =>
  getRawDatabase()
    .prepare('SELECT id, in_canon, canon_set_at, canon_set_by, ratified FROM bible_facts ORDER BY id')
    .all() as Standing[];
const standingOf = (id: string): Standing | undefined => standings().find((fact) => fact.id === id);

function checkOffer({ ok }: Recorder): void {
  seedOffer();
  // Taken before the offer is asked for; 4b compares it with a reading made afterwards.
  const before = JSON.stringify(standings());
  const offer = offerMigrationCanonPull();
  ok(
    '4a. the offer spares the fact that has a citation',
    offer.count === 4 && !offer.ids.includes('o-cited'),
    `${offer.count} of 4: ${offer.ids}`,
  );
  ok('4b. asking for it writes nothing', JSON.stringify(standings()) === before, 'the offer itself moved a standing');
  const { briefVisibleCount, subjectsEmptied } = offer;
  // Of the four offered facts, o-char and o-carol are neither about a scene nor empty, which fits
  // the 2. The 1 fits Carol, whose only fact is offered.
  ok(
    '4g. it tells what a chapter brief would lose',
    briefVisibleCount === 2 && subjectsEmptied === 1,
    `briefVisibleCount=${briefVisibleCount} (2) subjectsEmptied=${subjectsEmptied} (1)`,
  );

  // `changed` holds the ids that really moved, and the undo further down needs just these.
  const { changed } = setFactsCanonicalByIds(offer.ids, false, 'human');
  const alice = standingOf('o-char');
  // Both stamps are wanted: who made the change, and a time for it.
  const isStamped = alice?.canon_set_by === 'human' && alice.canon_set_at !== null;
  ok(
    '4c. taken up, it moves the canon flag alone, and says who did and when',
    changed.length === offer.count && alice?.in_canon === 0 && isStamped && alice.ratified === 0,
    { changed: changed.length, alice },
  );
  // The four facts are out of canon already, so the same call reports no id as changed.
  ok(
    '4d. taken up twice, it moves nothing more',
    setFactsCanonicalByIds(offer.ids, false, 'human').changed.length === 0,
  );
  // Uses the ids reported as changed and not the offer, so it reverses only what the first call
  // did.
  const undone = setFactsCanonicalByIds(changed, true, 'human').changed.length;
  ok('4e. an undo puts back all that it moved', undone === changed.length && standingOf('o-carol')?.in_canon === 1);
  const second = offerMigrationCanonPull();
  // The four facts are in canon again and still rest on context, yet the offer is empty and counts
  // all four as excluded. The undo was made in the name of a human, and that decision stands.
  ok(
    '4f. what she put back is never offered again',
    second.count === 0 && second.guardExcluded === 4,
    `count=${second.count} (0) guardExcluded=${second.guardExcluded} (4)`,
  );
}

const RUN: SelfCheckOptions = {
  name: 'UNWRITTEN',
  banner: 'UNWRITTEN smoke — the unwritten fact (57-01)',
  closing: CLOSINGS.ownLine,
};

/**
 * The upgrade group gets a bare folder because it opens and closes its file itself; the other two
 * start from an empty series each, so no facts pass from one to the next.
 */
export const runUnwrittenSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, async (recorder) => {
    await withTemporaryFolder((folder) => checkUpgrade(recorder, join(folder, 'behind-shape.db')));
    await withEmptySeries(() => checkVocabulary(recorder));
    await withEmptySeries(() => checkOffer(recorder));
    return 'UNWRITTEN_SMOKE_OK';
  });
