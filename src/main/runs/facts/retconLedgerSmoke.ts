/*
 * Fills an empty series with facts and profiles, edits them, and checks that the values replaced
 * by a human end up in the archive and in the retcon ledger built over it. The order matters:
 * checkArchives writes the first records, fillLedger adds further kinds, and only then is the
 * whole ledger read once and handed to the checks of rows, filters and canon flags. Those checks
 * compare against that one reading and rely on exact counts, such as three archived occupations,
 * so one more edit in an early step can break a later check.
 */
import type { BibleSubjectKind } from '../../../shared/types/facts/bible';
import type { RetconLedger, RetconLedgerFilter } from '../../../shared/types/facts/superseded';
import { type FactInput, upsertFact } from '../../db/queries/facts/bibleFacts';
import * as supersededQueries from '../../db/queries/facts/supersededQueries';
import { upsertCharacterProfile } from '../../db/queries/records/characters/characterProfiles';
import { upsertLocationProfile } from '../../db/queries/records/locationProfiles';
import { getPropProfile, upsertPropProfile } from '../../db/queries/records/propProfiles';
import { storeSetupPayoff } from '../../db/queries/records/setupPayoffs';
import { archiveNonFactDrift, recordAuthoredOverrides, recordAuthoredWrite } from '../../services/facts/authoredWrites';
import { assembleBibleFacts } from '../../services/facts/bibleFacts';
import { assembleRetconLedger } from '../../services/facts/retconLedger';
import { type CitedText, storeText } from '../kit/citedText';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** Every value that an author replaced, in one list, each beside the one that stands now. */

const { assembleSupersededFor, countSupersededFor } = supersededQueries;

/**
 * The subjects share a prefix, which gives the search for 'ledger ho' in check 12d something to
 * leave out: of these names only 'Ledger Hollis' goes on with 'ho'.
 */
const IMPORTED = 'Ledger Hollis';
const PURE = 'Ledger Own';
const DOOR2 = 'Ledger ArrayOnly';
const PROP = 'Ledger Lantern';
const ROOMS = 'Ledger Rooms';
const PIPE = 'Ledger Pipe';
const CH_STATE = 'book1|ch3';
const PISTOL = 'a pistol on the mantel';
const OCCUPATION = 'consulting detective';
const FLAW = 'arrogance tempered by genius';
/**
 * The two phrases are spliced in from their constants, so the text holds word for word what the
 * citations ask for. A change to a constant carries through to both.
 */
const TEXT = `Jonas Hollis was a ${OCCUPATION} and had rooms above the chandler's shop.
People spoke of ${FLAW}, and of a pipe that never went out.
`;

type Values = Record<string, string | string[]>;

/**
 * The rest of how is spread last, so a confidence given there wins over 'high'. Mood, asserted
 * near the end of the run, is 'low' for that reason.
 */
const assertFact = (
  subjectKind: BibleSubjectKind,
  subjectRef: string,
  field: string,
  assertedValue: string,
  how: Pick<FactInput, 'origin' | 'evidence' | 'reasoning'> & { confidence?: FactInput['confidence'] },
) => upsertFact({ subjectKind, subjectRef, field, assertedValue, confidence: 'high', ...how });

/**
 * Takes both states from the caller and stores no profile. Where a check reads the current value,
 * as 9 and 9c do, the caller has to store the new state itself.
 */
const drift = (kind: BibleSubjectKind, name: string, before: object, after: object): number =>
  archiveNonFactDrift(kind, name, before, after, 'human');

/** What an editor's Save does to a character. */
function editCharacter(name: string, before: Values, after: Values): void {
  // The profile is overwritten first, so the earlier values have to come in through before; the
  // profile no longer holds them. The name stands on both sides and so counts as no change.
  upsertCharacterProfile({ name, ...after });
  recordAuthoredWrite('character', name, { name, ...before }, { name, ...after }, 'human');
}

/**
 * Leaves four records behind: the occupations 'consulting detective', 'barista' and 'bartender',
 * and the list ["x"]. The fatalFlaw goes through each edit unchanged, and check 6 relies on its
 * leaving no record.
 */
function editImported(text: CitedText): void {
  const flaw = { fatalFlaw: 'arrogance' };
  upsertCharacterProfile({ name: IMPORTED, occupation: OCCUPATION, ...flaw });
  // The two passages are of different sorts: the first is a citation, the second ends up as the
  // context row that check 4 counts apart from it.
  const evidence = [text.cite(OCCUPATION), text.behind(0, 80)];
  assertFact('character', IMPORTED, 'occupation', OCCUPATION, { origin: 'revealed', evidence });
  const cited = { origin: 'revealed', confidence: 'medium', evidence: [text.cite(FLAW)] } as const;
  assertFact('character', IMPORTED, 'fatalFlaw', flaw.fatalFlaw, cited);
  const jobs = [OCCUPATION, 'barista', 'bartender', 'beekeeper'];
  // The index counts within the slice, so it lags one behind in jobs and points at the value being
  // replaced. At place 0 the new occupation is 'barista' and jobs[0] is 'consulting detective'; at
  // place 2 'beekeeper' replaces 'bartender'.
  for (const [place, occupation] of jobs.slice(1).entries()) {
    editCharacter(IMPORTED, { occupation: jobs[place] as string, ...flaw }, { occupation, ...flaw });
  }
  // Stores the new list before its drift is recorded, because check 9 reads ["y"] back as the
  // value that stands now.
  upsertCharacterProfile({ name: IMPORTED, occupation: 'beekeeper', ...flaw, speechPatterns: ['y'] });
  drift('character', IMPORTED, { speechPatterns: ['x'] }, { speechPatterns: ['y'] });
}

/**
 * The records are read right after editImported and serve checks 1, 2, 4 and 6. What is archived
 * further down for other subjects is not in them.
 */
function checkArchives({ ok }: Recorder, text: CitedText): void {
  editImported(text);
  const { records } = assembleSupersededFor('character', IMPORTED);
  const jobs = records.filter((record) => record.field === 'occupation');
  // Sorted, because edits in quick succession can share a timestamp, and the order of the records
  // then does not tell which edit came first.
  const values = jobs.map((record) => record.supersededValue).sort();
  ok(
    '1. ★★ three edits of one field leave three archived values',
    values.join() === `barista,bartender,${OCCUPATION}`,
    values,
  );
  // This value came from the first edit and not from the text. Its origin must therefore be
  // 'authored', although the fact began as 'revealed'.
  const barista = jobs.find((record) => record.supersededValue === 'barista');
  ok(
    "2. ★ a value that was the author's own is archived when she replaces it",
    barista?.origin === 'authored',
    barista?.origin,
  );

  // One save changes two fields at once: coreMotivation has a fact behind it, speechPatterns has
  // none. Checks 3 and 3b ask that both be archived all the same.
  upsertCharacterProfile({ name: PURE, coreMotivation: 'v1', speechPatterns: ['a'] });
  assertFact('character', PURE, 'coreMotivation', 'v1', { origin: 'authored' });
  editCharacter(PURE, { coreMotivation: 'v1', speechPatterns: ['a'] }, { coreMotivation: 'v2', speechPatterns: ['b'] });
  const own = assembleSupersededFor('character', PURE).records.map(
    (record) => `${record.field}=${record.supersededValue}`,
  );
  ok('3. ★ work that is purely hers is archived', own.includes('coreMotivation=v1'), own);
  ok('3b. ★ and so is a list that never had a fact', own.includes('speechPatterns=["a"]'), own);

  // For the lodging and the pipe the profile is overwritten before the override is recorded, and
  // the override is handed the new value only. The earlier one still stands in the fact asserted
  // in between.
  upsertLocationProfile({ name: ROOMS, description: 'a lodging' });
  assertFact('location', ROOMS, 'description', 'a lodging', { origin: 'revealed', evidence: [text.cite(OCCUPATION)] });
  upsertLocationProfile({ name: ROOMS, description: 'a museum' });
  recordAuthoredOverrides('location', ROOMS, { description: 'a museum' }, 'human');
  upsertPropProfile({ name: PIPE, narrativeFunction: 'a habit' });
  assertFact('prop', PIPE, 'narrativeFunction', 'a habit', { origin: 'revealed', evidence: [text.cite(FLAW)] });
  upsertPropProfile({ name: PIPE, narrativeFunction: 'a tell' });
  recordAuthoredOverrides('prop', PIPE, { narrativeFunction: 'a tell' }, 'human');

  const imported = jobs.find((record) => record.supersededValue === OCCUPATION);
  const [citation] = imported?.evidence ?? [];
  const expected = text.cite(OCCUPATION);
  // Goes by the keys of the expected citation, so whatever else the stored one carries is not
  // compared. A missing citation gives undefined for each key and fails.
  const isVerbatim = Object.entries(expected).every(
    ([key, value]) => citation?.[key as keyof typeof expected] === value,
  );
  // Turned into text for the comparison: one citation and one context row give '1,1', while a
  // missing record gives ',' and fails without throwing.
  const carried = [imported?.evidence.length, imported?.context.length];
  ok(
    '4. ★★ the imported value carries its citation word for word, and its context row as one',
    String(carried) === '1,1' && isVerbatim && imported?.context[0]?.locator === 'context',
    { carried, citation },
  );
  const { facts } = assembleBibleFacts('character', IMPORTED);
  const live = facts.map((fact) => fact.assertedValue);
  // The two facts are occupation and fatalFlaw. Three edits have replaced the occupation in its
  // place without adding facts, and the list of speech patterns has no fact at all.
  ok('5. ★ no live fact holds an archived value', facts.length === 2 && !live.includes(OCCUPATION), live);

  upsertCharacterProfile({ name: DOOR2, speechPatterns: [] });
  // Going from an empty list to ['new'] loses nothing, so the count that comes back has to be 0.
  const fromNothing = drift('character', DOOR2, { keyFeatures: [] }, { keyFeatures: ['new'] });
  upsertPropProfile({ name: PROP, narrativeFunction: 'light' });
  assertFact('prop', PROP, 'narrativeFunction', 'light', { origin: 'authored' });
  const lantern = getPropProfile(PROP) ?? {};
  // The value does change here, and an authored fact stands behind it, just as in the edits that
  // are archived. The actor 'tool' is what makes the difference.
  recordAuthoredWrite('prop', PROP, lantern, { ...lantern, narrativeFunction: 'menace' }, 'tool');
  const byTool = countSupersededFor('prop', PROP);
  const isUntouched = !records.some((record) => record.field === 'fatalFlaw');
  ok(
    '6. ★ an unchanged field, an empty earlier value and a write by a tool archive nothing',
    isUntouched && fromNothing === 0 && byTool === 0,
    { isUntouched, fromNothing, byTool },
  );
}

/**
 * Adds what the checks of rows need besides plain text on a profile: a list, a chapter state and a
 * number. It has to run before the full ledger is read.
 */
function fillLedger(text: CitedText): void {
  upsertCharacterProfile({ name: DOOR2, speechPatterns: ['x'] });
  drift('character', DOOR2, { speechPatterns: ['x'] }, { speechPatterns: ['y'] });
  upsertCharacterProfile({ name: DOOR2, speechPatterns: ['y'] });
  const evidence = [text.cite(OCCUPATION)];
  // Only a fact is asserted for the chapter state, with no profile stored beside it. That is what
  // leaves its current value null in check 9b.
  assertFact('chapter_state', CH_STATE, 'summary', 'they meet', { origin: 'revealed', evidence });
  recordAuthoredOverrides('chapter_state', CH_STATE, { summary: 'they part' }, 'human');
  // Both stores use the same setup, and the second leaves the payoff at '3', which check 9c
  // expects as the current value. The store takes payoffEpisode as text, while the drift names
  // payoffChapter and passes the numbers 2 and 3, so the ledger has to turn the archived 2 into
  // '2'.
  const pistol = { setup: PISTOL, introduced: 'ch1', payoff: 'it is fired' };
  storeSetupPayoff({ ...pistol, payoffEpisode: '2' });
  storeSetupPayoff({ ...pistol, payoffEpisode: '3' });
  drift('setup_payoff', PISTOL, { setup: PISTOL, payoffChapter: 2 }, { setup: PISTOL, payoffChapter: 3 });
}

/**
 * The limit comes after the filter, so no caller can cap this by accident. With -1 the rows are
 * not cut, and the checks can hold rows.length against total.
 */
const everything = (filter: RetconLedgerFilter = {}): RetconLedger => assembleRetconLedger({ ...filter, limit: -1 });
const sum = (roster: Record<string, number>): number =>
  Object.values(roster).reduce((all, records) => all + records, 0);

function checkRows({ ok }: Recorder, { rows }: RetconLedger): void {
  const subjects = new Set(rows.map((row) => `${row.subjectKind}|${row.subjectRef}`));
  const kinds = new Set(rows.map((row) => row.subjectKind));
  const holdsAll = [`character|${IMPORTED}`, `character|${PURE}`, `chapter_state|${CH_STATE}`].every((id) =>
    subjects.has(id),
  );
  ok('7. ★ one list over every subject and kind', subjects.size >= 4 && kinds.size >= 2 && holdsAll, [...subjects]);

  const find = (ref: string, field: string) => rows.find((row) => row.subjectRef === ref && row.field === field);
  const jobs = rows.filter((row) => row.subjectRef === IMPORTED && row.field === 'occupation');
  // Each row is held against the value of today, not against the one that came next: the row for
  // 'consulting detective' shows 'beekeeper', although 'barista' was what replaced it.
  const standing = jobs.map((row) => row.currentValue);
  ok(
    '8. ★ each row shows the value that stands now',
    jobs.length > 0 && standing.every((value) => value === 'beekeeper'),
    standing,
  );
  const patterns = find(IMPORTED, 'speechPatterns');
  const lists = [patterns?.supersededValue, patterns?.currentValue];
  ok('9. ★ a list is told as its JSON text, before and now', lists.join() === '["x"],["y"]', lists);
  const payoff = find(PISTOL, 'payoffChapter');
  const chapters = [payoff?.supersededValue, payoff?.currentValue];
  ok('9c. ★★ a number is told as text', chapters.join() === '2,3', chapters);
  // An edit to 'they part' was recorded for this summary, yet the row must give null and not that
  // text.
  const state = find(CH_STATE, 'summary');
  ok(
    '9b. ★ a kind without a record to read has no current value',
    state?.currentValue === null && state.supersededValue === 'they meet',
    state,
  );

  // Two fresh readings must list the same ids in the same order as the one handed in.
  const again = [everything(), everything()].map((ledger) => ledger.rows.map((row) => row.recordId).join());
  const isStable = again.every((ids) => ids === rows.map((row) => row.recordId).join());
  // Time comes before id in each key, so sorting as text and reversing gives the newest first and,
  // within one time, the greater id first.
  const places = rows.map((row) => `${row.supersededAt}|${row.recordId}`);
  const isOrdered = places.join() === [...places].sort().reverse().join();
  // At least two rows have to share a time. Without such a tie the rule for equal times would go
  // untested, so its absence fails the check.
  const hasTie = new Set(rows.map((row) => row.supersededAt)).size < rows.length;
  ok('10. ★ newest first, and always in the same order', isStable && isOrdered && hasTie, {
    isStable,
    isOrdered,
    hasTie,
  });
}

function checkCanonFlags({ ok }: Recorder, { rows }: RetconLedger): void {
  const ofImported = rows.filter((row) => row.subjectRef === IMPORTED);
  // One value for each answer: the occupation was revealed by the text and gives true, 'barista'
  // was authored and gives false, and the list had no fact, so its origin is unknown and gives
  // null.
  const replaced = [OCCUPATION, 'barista', '["x"]'];
  const flags = replaced.map((value) => ofImported.find((row) => row.supersededValue === value)?.wasImportedCanon);
  ok(
    "13. ★ somebody else's canon is told from her own, and neither is claimed of a bare value",
    JSON.stringify(flags) === '[true,false,null]',
    flags,
  );
}

function checkFilters({ ok }: Recorder, full: RetconLedger): void {
  const capped = assembleRetconLedger({ limit: 3 });
  // A set, so that one row shown three times would not pass for three rows.
  const ids = new Set(capped.rows.map((row) => row.recordId));
  const isHonest = capped.displayed === 3 && capped.total === full.total && capped.total > capped.displayed;
  ok(
    '11. ★ a cap shows the newest rows and still tells the whole total',
    ids.size === 3 && capped.rows.length === 3 && isHonest && capped.rows[0]?.recordId === full.rows[0]?.recordId,
    { rows: capped.rows.length, displayed: capped.displayed, total: capped.total },
  );

  // Asks for at least one row, because every holds on an empty list and an empty result would pass
  // the tests beside it. It fits uncapped ledgers only, where total equals the number of rows.
  const narrowed = ({ rows, total }: RetconLedger): boolean =>
    total === rows.length && rows.length > 0 && total < full.total;
  const people = everything({ subjectKind: 'character' });
  // The count in the full roster must match what the pick returns. The single chapter_state record
  // is the summary edited in fillLedger.
  const isCounted = full.byKind.character === people.total && full.byKind.chapter_state === 1;
  const areAll = people.rows.every((row) => row.subjectKind === 'character');
  ok(
    '12. ★ a kind narrows the rows and the total',
    areAll && narrowed(people) && isCounted && people.filter.subjectKind === 'character',
    { total: people.total, byKind: full.byKind },
  );
  const one = everything({ subjectRef: IMPORTED });
  ok('12b. ★ so does a subject', narrowed(one) && one.rows.every((row) => row.subjectRef === IMPORTED), one.total);
  // All three rows come from the edits of one character; no other subject here has had its
  // occupation replaced.
  const field = everything({ field: 'occupation' }).rows;
  ok('12c. ★ and a field', field.length === 3 && field.every((row) => row.field === 'occupation'), field.length);
  // Both searches are fragments in the wrong case: 'ledger ho' has to find 'Ledger Hollis', and
  // 'OCCUPA' the field occupation.
  const searched = everything({ query: 'ledger ho' });
  const found = everything({ query: 'OCCUPA' }).rows;
  ok(
    '12d. ★ the search reads names and fields in either case',
    searched.rows.length > 0 &&
      searched.rows.every((row) => row.subjectRef === IMPORTED) &&
      found.length === 3 &&
      found.every((row) => row.field === 'occupation'),
    { byName: searched.rows.length, byField: found.length },
  );

  const things = everything({ subjectKind: 'prop' });
  // For each of the two ledgers, the number of kinds and the number of subjects on offer. The pair
  // must be the same with and without the pick.
  const sizes = [things, full].map((ledger) =>
    [ledger.byKind, ledger.bySubject].map((roster) => Object.keys(roster).length),
  );
  // Picking props must still offer the character IMPORTED, and the counts by kind must still add
  // up to the full total, while the total of the pick itself is smaller.
  const reaches =
    (things.bySubject[IMPORTED] ?? 0) > 0 && sum(things.byKind) === full.total && things.total < full.total;
  ok(
    '12e. ★★ a pick narrows the rows, never what the pickers offer',
    String(sizes[0]) === String(sizes[1]) && reaches,
    sizes,
  );
  // A search differs from a pick: it narrows the rosters too, here down to one subject and one
  // kind.
  const names = Object.keys(searched.bySubject);
  const isFollowed = names.join() === IMPORTED && Object.keys(searched.byKind).length === 1;
  ok('12f. ★ the pickers follow the search', isFollowed && (searched.bySubject[IMPORTED] ?? 0) > 0, searched.bySubject);
}

export const runRetconLedgerSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'RETCON_LEDGER', closing: CLOSINGS.ownLine }, (recorder) =>
    withEmptySeries(() => {
      const { ok } = recorder;
      const text = storeText('Ledger canon', TEXT, 'retcon-ledger-smoke-doc');
      checkArchives(recorder, text);
      fillLedger(text);
      // Taken once both writers are done. The three checks below only read, so it stays true for
      // all of them.
      const full = everything();
      checkRows(recorder, full);
      checkFilters(recorder, full);
      checkCanonFlags(recorder, full);

      const reasoning = 'Nobody in the chapter says more than a word.';
      // Together with the summary from fillLedger this makes two facts on the chapter state. There
      // is no record to compare them with, so both count as uncheckable and stale must be null,
      // not false.
      assertFact('chapter_state', CH_STATE, 'mood', 'tense', { origin: 'inferred', confidence: 'low', reasoning });
      const { facts, uncheckableCount } = assembleBibleFacts('chapter_state', CH_STATE);
      const stale = facts.map((fact) => fact.stale);
      ok(
        '14. ★ what has no record is never called fresh',
        uncheckableCount === 2 && stale.every((flag) => flag === null),
        stale,
      );

      // Reads the names the query module exports at run time, which is why it is imported whole.
      // The pattern matches anywhere in a name, so even an export called offsetOf would fail the
      // check through its 'set'.
      const operations = Object.keys(supersededQueries);
      const changing = operations.filter((name) => /update|delete|remove|clear|restore|purge|set/i.test(name));
      ok(
        '15. ★ the archive offers no way to change or lose a record',
        operations.length > 0 && changing.length === 0,
        changing,
      );
      return `RETCON_LEDGER_OK ${full.total}`;
    }),
  );
