/*
 * Fills an emptied series with 20,000 archived records, then checks the order, paging, totals,
 * citations and search rows that the archive queries give back. The fill returns a reference order
 * sorted in JavaScript, and the plan and page checks measure the SQL against it; the later checks
 * compare with direct counts and reads of the table. Every group works on the same database, so
 * their sequence matters: paging leaves one more record behind, and the search group adds and
 * deletes records and drops a trigger, which is why it runs last. Results go to the recorder,
 * while timings and plans are only printed.
 */
import type { SupersededFilter, SupersededPage } from '../../../shared/types/facts/superseded';
import { backfillSupersededSearchIndex, getRawDatabase, inTransaction } from '../../db/database';
import {
  archiveRecord,
  assembleSupersededFor,
  countSupersededFor,
  explainSupersededQuery,
  listSupersededSeries,
  type ReplacedValue,
} from '../../db/queries/facts/supersededQueries';
import { searchAll } from '../../db/queries/knowledge/search';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** The archive of replaced values when a long series has filled it: right, and served by its indexes. */

const N = 20000;
/**
 * The kinds rotate with i % 3 and the subjects with i % 40. As 3 and 40 share no factor, each
 * subject meets every kind, and one pairing of subject and kind returns every 120 records.
 */
const KINDS = ['character', 'location', 'prop'] as const;
const SUBJECT_COUNT = 40;
const FIELDS =
  'occupation description narrativeFunction fatalFlaw role age build moralCode psychology currentStatus tags summary'.split(
    ' ',
  );
const PHRASE_INDEXED = 'a brass astrolabe from Samarkand';
const PHRASE_NULL_REASONING = 'a moonlit hansom cab on Quarrington';
const PHRASE_DELETED = 'a cracked briarwood pipe stem';
const PHRASE_BACKFILLED = 'an unsigned telegram from Hollowby';

const subjectOf = (i: number): string => `Scale Subject ${String(i % SUBJECT_COUNT).padStart(2, '0')}`;
/**
 * The field moves on once per full round of the 40 subjects: records 0 to 39 get occupation, 40 to
 * 79 get description, and after 12 fields the cycle restarts at 480. A pair of subject and field
 * therefore recurs every 480 records.
 */
const fieldOf = (i: number): string => FIELDS[Math.floor(i / SUBJECT_COUNT) % FIELDS.length] as string;
const SUBJ0 = subjectOf(0);
const FIELD0 = fieldOf(0);

/**
 * Holds just the two columns that the order depends on: the stamp first, then the id as the
 * tiebreak.
 */
interface Place {
  id: string;
  superseded_at: string;
}

/** The order that the ledger promises, worked out without the database. */
const referenceOrder = (rows: Place[]): string[] =>
  rows
    .map((row) => `${row.superseded_at}|${row.id}`)
    .sort()
    .reverse()
    .map((place) => place.slice(place.indexOf('|') + 1));

/**
 * The condition is placed in the SQL as text, so variable parts belong in the ? placeholders that
 * the remaining arguments fill. There is no ORDER BY, so the row order means nothing until
 * referenceOrder has sorted the result.
 */
const placesWhere = (condition = 'TRUE', ...values: string[]): Place[] =>
  getRawDatabase()
    .prepare(`SELECT id, superseded_at FROM superseded_records WHERE ${condition}`)
    .all(...values) as Place[];

const archive = (value: Omit<ReplacedValue, 'supersededBy'>) => archiveRecord({ ...value, supersededBy: 'human' });
/**
 * pluck() makes get() return the first column itself instead of a row object, which is what lets
 * the result be used as a number.
 */
const countOf = (sql: string, ...values: string[]): number =>
  getRawDatabase()
    .prepare(sql)
    .pluck()
    .get(...values) as number;
const tableRows = (): number => countOf('SELECT count(*) FROM superseded_records');
const observe = (label: string, value: string): void => console.log(`  · ${label}: ${value}`);

/**
 * Returns the ids in the order the ledger should list them, worked out from the final stamps.
 */
function fill(): string[] {
  const started = performance.now();
  // One transaction surrounds the whole loop, because a commit for each of the 20,000 inserts
  // would dominate the running time.
  inTransaction(() => {
    for (let i = 0; i < N; i += 1) {
      // The moduli mix the shapes a record can take: every third has reasoning, every fifth has an
      // origin and is in canon, and every 700th carries two passages, one exact and one context.
      // Record 0 has all of these, record 1 none.
      archive({
        subjectKind: KINDS[i % KINDS.length] as ReplacedValue['subjectKind'],
        subjectRef: subjectOf(i),
        field: fieldOf(i),
        supersededValue: `value ${i}`,
        ...(i % 3 === 0 ? { reasoning: `reason ${i}` } : {}),
        ...(i % 5 === 0 ? { origin: 'revealed', inCanon: true } : {}),
        evidence:
          i % 700 === 0
            ? [
                { quote: `quote for ${i}`, charStart: 0, charEnd: 5, locator: 'exact' },
                { quote: '', charStart: 0, charEnd: 40, locator: 'context' },
              ]
            : [],
      });
    }
  });
  observe(`fixture: ${N} records archived`, `${Math.round(performance.now() - started)} ms`);
  // Restamps the rows so that 500 neighbouring rowids share one minute: rowid 499 gives 00:00,
  // rowid 500 gives 00:01. These large ties force the id to decide the order. The two-digit
  // padding makes text order equal time order, and % 60 keeps the minute valid.
  getRawDatabase().exec(
    `UPDATE superseded_records SET superseded_at = '2026-07-01 00:' || printf('%02d', (rowid / 500) % 60) || ':00'`,
  );
  // The rows have to be read after the restamping, or the reference order would rest on the stamps
  // that archiving gave them.
  const rows = placesWhere();
  const stamps = new Set(rows.map((row) => row.superseded_at)).size;
  observe('distinct superseded_at values', `${stamps} over ${rows.length} rows`);
  return referenceOrder(rows);
}

const idsOf = (page: SupersededPage): string[] => page.records.map((record) => record.id);
/**
 * Compares sequence as well as membership: the same ids in another order count as different.
 */
const same = (one: readonly string[], other: readonly string[]): boolean => one.join() === other.join();

/**
 * Judges the queries by the text of SQLite's plan instead of by timing, so the outcome does not
 * depend on the speed of the machine. The plan rows are joined into one string and searched for
 * index names and key words.
 */
function checkPlans({ ok }: Recorder, order: string[]): void {
  const page = explainSupersededQuery('page');
  const plan = page.join(' | ');
  observe('page-1 plan', plan);
  ok(
    "1. ★★ the ordered page is served by idx_superseded_records_at_id (the COMPOSITE, not 25-06's)",
    plan.includes('idx_superseded_records_at_id'),
    plan,
  );
  // SQLite reports a sort it must do itself as a temp B-tree, so the absence of those words shows
  // that the index already delivers the rows in the wanted order.
  ok(
    '2. ★★ …with NO temp B-tree — the id tiebreak is IN the index, so nothing is re-sorted in memory',
    !plan.toUpperCase().includes('TEMP B-TREE'),
    plan,
  );

  // order[49] is the fiftieth id, the last row of a 50-row page. Its stamp is looked up so that
  // the cursor marks a real place in the data.
  const [last] = placesWhere('id = ?', order[49] as string);
  const cursor = { supersededAt: last?.superseded_at as string, id: last?.id as string };
  const next = explainSupersededQuery('page', { cursor }).join(' | ');
  observe('cursor-page plan', next);
  ok(
    '3. ★★ the keyset cursor plans as SEARCH, never SCAN — the SQLite ROW-VALUE form, not the OR spelling',
    next.includes('SEARCH') && !next.includes('SCAN'),
    next,
  );

  const filtered = explainSupersededQuery('count', { field: FIELD0 }).join(' | ');
  observe('field-filter plan', filtered);
  ok(
    "4. ★ an exact FIELD filter is index-served (the ledger's field picker), not a table scan",
    filtered.includes('idx_superseded_records_field'),
    filtered,
  );
  // Asks the schema table itself which indexes exist, so a missing index is reported as such and
  // not just as a poor plan in the checks above.
  const indexes = getRawDatabase()
    .prepare(`SELECT name FROM sqlite_master WHERE type = 'index' AND tbl_name = 'superseded_records'`)
    .pluck()
    .all();
  const areThere = ['idx_superseded_records_at_id', 'idx_superseded_records_field'].every((name) =>
    indexes.includes(name),
  );
  ok(
    '5. ★ both new indexes exist after boot, created by the DDL rather than by the gate',
    areThere,
    `indexes=${indexes}`,
  );
}

/**
 * Compares pages with slices of the reference order. It needs the table just as the fill left it
 * until the extra record is archived further down.
 */
function checkPages({ ok }: Recorder, order: string[]): void {
  const first = listSupersededSeries({}, 50);
  const ids = idsOf(first);
  ok(
    '6. ★★ page 1 is byte-for-byte the first 50 of the in-run reference order, ids and all',
    first.records.length === 50 && same(ids, order.slice(0, 50)),
    `n=${ids.length} head=${ids[0]} expected=${order[0]}`,
  );
  // Passes the earlier filter on together with the cursor, since a cursor marks a place within one
  // filtered list.
  const after = (page: SupersededPage, filter: SupersededFilter = {}, limit = 50) =>
    listSupersededSeries({ ...filter, cursor: page.nextCursor }, limit);
  const both = [...ids, ...idsOf(after(first))];
  const unique = new Set(both).size;
  // The two conditions catch different errors: a set smaller than 100 reveals a repeated id, and
  // the comparison with the reference reveals a skipped or misplaced one.
  ok(
    '7. ★★ page1 ++ page2 === the first 100 of the reference order — no repeat across the boundary, no gap',
    unique === 100 && same(both, order.slice(0, 100)),
    `n=${both.length} unique=${unique}`,
  );

  // This pair occurs at i = 0, 480, … 19,680, which makes 42 records. Asking with limit 0 gets the
  // total alone; half is then 21, so the first page must hand over a cursor and the second must
  // end the list. Rounding up lets two pages suffice for an odd total too.
  const one = { subjectRef: SUBJ0, field: FIELD0 };
  const { total } = listSupersededSeries(one, 0);
  const half = Math.ceil(total / 2);
  const p1 = listSupersededSeries(one, half);
  const p2 = after(p1, one, half);
  const ending = (page: SupersededPage): string => `${page.records.length}/${page.nextCursor ? 'more' : 'end'}`;
  const isParted = p1.nextCursor !== null && p2.nextCursor === null && p1.records.length + p2.records.length === total;
  ok(
    '8. ★ nextCursor is non-null while records remain and NULL on the final page',
    total > 1 && isParted,
    `total=${total} p1=${ending(p1)} p2=${ending(p2)}`,
  );

  // The sequence is the test: fetch a page, archive a record, then continue from the old cursor.
  // Paging by offset would repeat the fiftieth row if the newcomer sorted ahead of it. The record
  // stays in the table, so later checks count the rows afresh and do not rely on N.
  const held = listSupersededSeries({}, 50);
  const between = { subjectKind: 'character', subjectRef: 'Scale Interloper', field: FIELD0 } as const;
  archive({ ...between, supersededValue: 'archived BETWEEN page 1 and page 2' });
  const second = idsOf(after(held));
  const overlap = second.filter((id) => idsOf(held).includes(id)).length;
  const isNext = second.length === 50 && same(second, order.slice(50, 100));
  ok(
    '9. ★★ STABILITY: a record archived BETWEEN the pages shifts nothing — page 2 still follows the cursor',
    isNext && overlap === 0,
    `head=${second[0]} expected=${order[50]} overlap=${overlap}`,
  );
}

/**
 * A limit of -1 asks for the whole match, in the way SQLite reads a negative LIMIT.
 */
const everything = (filter: SupersededFilter = {}): SupersededPage => listSupersededSeries(filter, -1);

function checkCounts({ ok }: Recorder): void {
  const page = listSupersededSeries({}, 50);
  const isHonest = page.records.length === 50 && page.total === tableRows() && page.total > 50;
  ok(
    '10. ★ `total` counts the FULL match, never the page — the cap is honest or it is a lie about coverage',
    isHonest,
    `page=${page.records.length} total=${page.total} table=${tableRows()}`,
  );

  const byRef = everything({ query: 'scale subject 07' });
  const upper = everything({ query: 'SCALE SUBJECT 07' }).total;
  const byField = everything({ query: 'NARRATIVEFUNC' });
  // every() is true for an empty list, so each search must also report a total above zero before
  // its rows can prove anything.
  const areFound =
    byRef.total > 0 &&
    byRef.records.every((record) => record.subjectRef === 'Scale Subject 07') &&
    byField.total > 0 &&
    byField.records.every((record) => record.field === 'narrativeFunction');
  ok(
    "11. ★★ `query` matches subjectRef OR field, case-insensitively — listFactsFiltered's rule, reused",
    areFound && upper === byRef.total,
    `bySubjectRef=${byRef.total} upper=${upper} byField=${byField.total}`,
  );

  const picked = listSupersededSeries({ subjectKind: 'character' }, 50);
  // Reduces each result to the number of names and the number of kinds, so the filtered and
  // unfiltered rosters compare as short strings. With the extra subject from the paging checks
  // both should read 41,3.
  const sizes = [picked, page].map(({ bySubject, byKind }) =>
    [bySubject, byKind].map((roster) => Object.keys(roster).length),
  );
  const [subjects = 0, kinds = 0] = sizes[0] ?? [];
  const isWhole = String(sizes[0]) === String(sizes[1]) && kinds === 3 && subjects >= 40;
  ok(
    '12. ★★ the rosters are scoped to `query` ALONE: choosing a kind shrinks neither bySubject nor byKind',
    isWhole,
    `names=${subjects}/${sizes[1]?.[0]} kinds=${kinds}`,
  );
  // The kind roster ignores the chosen kind, so its sum is the whole table. Here that is 20,001,
  // against 6,668 records for character alone.
  const sum = Object.values(picked.byKind).reduce((all, records) => all + records, 0);
  ok(
    "13. ★ …so sum(byKind) > total when a kind is chosen — 25-06's by-design corollary, still true in SQL",
    sum > picked.total && sum === tableRows(),
    `sum=${sum} total=${picked.total} table=${tableRows()}`,
  );
}

function checkEvidence({ ok }: Recorder): void {
  const { records } = everything();
  // Collects positions in the full list, not ids, because the position decides which chunk of 500
  // a record falls into.
  const cited = records.flatMap((record, place) => (record.evidence.length + record.context.length > 0 ? [place] : []));
  const last = cited.at(-1) ?? 0;
  observe(
    'cited records / evidence rows',
    `${cited.length} records, ${countOf('SELECT count(*) FROM superseded_record_evidence')} evidence rows`,
  );
  observe('cited span in page order', `positions ${cited[0]}…${last} (chunk size 500)`);
  // Evidence was given at i = 0, 700, … 19,600, which is 29 records, the same as 20,000 / 700
  // rounded up.
  const expected = Math.ceil(N / 700);
  const areOwn = cited.every((place) => {
    const { id, evidence, context } = records[place] as (typeof records)[number];
    // Pairing the owner's id with the locator exposes two errors at once: a passage attached to
    // another record, and an exact passage filed under context or the reverse.
    const passages = [...evidence, ...context].map((passage) => `${passage.recordId}:${passage.locator}`);
    return same(passages, [`${id}:exact`, `${id}:context`]);
  });
  ok(
    '14. ★★ every cited row carries its OWN citations, split intact, on both sides of the 500-id chunk boundary',
    cited.length === expected && last > 500 && areOwn,
    `cited=${cited.length} expected=${expected} lastPos=${last}`,
  );

  // nextCursor must be null here although records remain, since a page without rows has no last
  // row to continue from.
  const counted = listSupersededSeries({}, 0);
  const rosters = [counted.byKind, counted.bySubject, counted.byField].map((roster) => Object.keys(roster).length);
  const isBare = counted.records.length === 0 && String(rosters) === '0,0,0' && counted.nextCursor === null;
  ok(
    '15. ★★ limit 0 ⇒ NO rows, the TRUE total, and all three rosters EMPTY (the contract, not an accident)',
    isBare && counted.total === tableRows(),
    `rows=${counted.records.length} total=${counted.total} table=${tableRows()} rosters=${rosters.join('/')}`,
  );
}

/**
 * Subject 00 as a character occurs at every 120th record, 167 in all. That exceeds the 60 stamps
 * the fill can produce, so ties are certain and the id tiebreak is put to use.
 */
function checkSubject({ ok }: Recorder): void {
  const ids = assembleSupersededFor('character', SUBJ0).records.map((record) => record.id);
  const rows = placesWhere(`subject_kind = 'character' AND subject_ref = ?`, SUBJ0);
  const isSame = same(ids, referenceOrder(rows));
  const hasTies = new Set(rows.map((row) => row.superseded_at)).size < rows.length;
  ok(
    "16. ★★ assembleSupersededFor's SQL order is identical to the in-memory sort it replaces, over a same-second tie set",
    isSame && hasTies,
    `n=${ids.length} identical=${isSame} tiesPresent=${hasTies}`,
  );
  const counted = countSupersededFor('character', SUBJ0);
  ok(
    '17. ★ countSupersededFor is a COUNT(*) and returns the same number it used to fetch rows to discover',
    counted === rows.length && counted > 0,
    `count=${counted} expected=${rows.length}`,
  );
}

/**
 * Matches on the record's own id as well as the type, because another entry could contain the same
 * word.
 */
const hitOf = (word: string, id: string) =>
  searchAll(word).find((hit) => hit.entityType === 'superseded' && hit.entityKey === id);
/**
 * Counts in the index table directly: hitOf stops at the first match and so could not reveal a
 * duplicate row.
 */
const searchRowsOf = (id: string): number =>
  countOf(`SELECT count(*) FROM search_index WHERE entity_type = 'superseded' AND entity_key = ?`, id);

/**
 * Each phrase has a word of its own to search for. The steps depend on one another: the astrolabe
 * record from the first check is counted again at the end, and the trigger is dropped after the
 * checks that need it.
 */
function checkSearch({ ok }: Recorder): void {
  const thing = { subjectKind: 'prop', field: 'description' } as const;
  const astrolabe = archive({
    ...thing,
    subjectRef: 'Scale Astrolabe',
    supersededValue: PHRASE_INDEXED,
    reasoning: 'replaced during the Samarkand revision',
  });
  const hit = hitOf('astrolabe', astrolabe.id);
  const rows = searchRowsOf(astrolabe.id);
  const told = hit ? `${hit.entityType}/${hit.title}` : 'none';
  ok(
    "18. ★★ archiving indexes EXACTLY ONE search row, and the phrase is findable as entityType 'superseded'",
    rows === 1 && hit?.title === 'Scale Astrolabe · description',
    `rows=${rows} hit=${told} totalHits=${searchAll('astrolabe').length}`,
  );

  // Leaves reasoning out on purpose. In SQL, joining text to NULL with || yields NULL, which would
  // lose the replaced value from the search body as well.
  const cabbie = archive({
    subjectKind: 'character',
    subjectRef: 'Scale Cabbie',
    field: 'currentStatus',
    supersededValue: PHRASE_NULL_REASONING,
  });
  const isFound = hitOf('hansom', cabbie.id) !== undefined;
  const reasoning = JSON.stringify(cabbie.reasoning);
  ok(
    '19. ★★ a record with reasoning NULL and no provenance is STILL findable (coalesceBody, not a bare ||)',
    cabbie.reasoning === null && isFound,
    `reasoning=${reasoning} hit=${isFound ? 'yes' : 'NO'}`,
  );

  const briarwood = archive({
    ...thing,
    subjectRef: 'Scale Briarwood',
    supersededValue: PHRASE_DELETED,
    reasoning: 'pruned by the retention sweep this trigger is waiting for',
  });
  const finds = (word: string, id: string): boolean => hitOf(word, id) !== undefined;
  // Without this earlier look, a record that had never been indexed would pass as one whose search
  // row was removed.
  const before = finds('briarwood', briarwood.id);
  // Deletes by plain SQL, so nothing but the database itself can take the search row away.
  getRawDatabase().prepare('DELETE FROM superseded_records WHERE id = ?').run(briarwood.id);
  const after = finds('briarwood', briarwood.id);
  ok(
    '20. ★ deleting a record removes its search row — the _ad trigger, shipped before anything can fire it',
    before && !after,
    `before=${before} after=${after}`,
  );

  // With the insert trigger gone, the next record reaches the table but not the index, which gives
  // the backfill something to do.
  getRawDatabase().exec('DROP TRIGGER superseded_records_ai');
  const telegram = archive({
    subjectKind: 'location',
    subjectRef: 'Scale Hollowby',
    field: 'description',
    supersededValue: PHRASE_BACKFILLED,
  });
  // This is true when the search already finds the telegram, so the check wants it false before
  // the backfill and found true after it.
  const missed = finds('Hollowby', telegram.id);
  backfillSupersededSearchIndex(getRawDatabase());
  const found = finds('Hollowby', telegram.id);
  const others = searchRowsOf(astrolabe.id);
  ok(
    '21. ★★ the boot backfill indexes a row written while the trigger was absent, and does not duplicate the rest',
    !missed && found && others === 1,
    `before=${missed} after=${found} noDuplicate=${others}`,
  );
}

export const runLedgerScaleSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'LEDGER_SCALE', closing: CLOSINGS.ownLine }, (recorder) =>
    withEmptySeries(() => {
      const order = fill();
      checkPlans(recorder, order);
      checkPages(recorder, order);
      checkCounts(recorder);
      checkEvidence(recorder);
      checkSubject(recorder);
      checkSearch(recorder);
      // On a table that starts empty the number is 20,004: the fill, the record archived between
      // pages, and the three search records that remain.
      return `LEDGER_SCALE_OK ${tableRows()}`;
    }),
  );
