/*
 * Runs numbered checks on the two queues over hand-made data, so expected counts are written as
 * exact figures. One recorder and one raw database run through the checks, which is why their
 * order matters: facts are seeded first, the fact checks put back their own rulings, the profile
 * tables are emptied, and the subject checks then seed those tables afresh. Reads are compared
 * with rulings made through the bulk setters, and rows are fetched again after a write instead of
 * trusting the objects in hand. The outcome is a promise of 0 or 1.
 */
import type { BibleFact } from '../../../shared/types/facts/facts';
import { getRawDatabase } from '../../db/database';
import {
  countFacts,
  type FactInput,
  getFact,
  ratifyFactsByIds,
  setFactsCanonicalByIds,
  upsertFact,
} from '../../db/queries/facts/bibleFacts';
import { assembleSubjectQueue, setSubjectsCanonicalByIds } from '../../db/queries/facts/subjectQueue';
import { subjectCanonKinds } from '../../db/subjectCanon';
import { assembleRatificationQueue, listMatchedFactIds } from '../../services/facts/bibleFacts';
import { CLOSINGS, type Closing } from '../kit/closings';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';

/** The two queues in which an author blesses what a reading brought in: facts, and the records they are about. */

const DETECTIVE = 'Ambrose Brannock';
const COMPANION = 'Tobias Wren';
const STREET = 'Quill Lane';
/**
 * seedFacts inserts no profile under this name, which is what makes the fact about it an orphan
 * for check 8b.
 */
const REMOVED = 'Lucan Sable (removed)';
const SURNAME = 'Brannock';
/**
 * Holds the same bar that divides kind from name in a composite id, and also the detective's full
 * name. Check 16 needs both: an id cut at the wrong bar would miss this row or reach another.
 */
const WITH_BAR = `${SURNAME} | the arrival of ${DETECTIVE}`;

/**
 * seedSubjects adds one probe per canon kind and four named records, so 11 means seven kinds. A
 * further kind raises this and NON_CANON by one, along with the 11 written in the label of check
 * 13.
 */
const TOTAL = 11;
/**
 * The seven probes, Castle and the name with the bar are inserted with in_canon 0.
 */
const NON_CANON = 9;
const CANON = 2;

/**
 * Sorts copies, so neither argument is reordered. Duplicates count: ['a', 'a'] does not equal
 * ['a'], which lets the checks notice an id reported twice.
 */
const sameSet = (one: readonly unknown[], other: readonly unknown[]): boolean =>
  JSON.stringify([...one].sort()) === JSON.stringify([...other].sort());

/**
 * Values are bound by name, but the table and column names go into the SQL text as they are,
 * because identifiers cannot be bound. Pass names fixed in code.
 */
const insertRecord = (table: string, columns: Record<string, string | number>): void => {
  const names = Object.keys(columns);
  getRawDatabase()
    .prepare(`INSERT INTO ${table} (${names.join(', ')}) VALUES (${names.map((name) => `@${name}`).join(', ')})`)
    .run(columns);
};

/**
 * Builds one citation whose span is given by hand. The end is the start plus the quote's length:
 * the 27 characters of f1's quote run from 10 to 37.
 */
const cited = (quote: string, charStart: number, charEnd: number) => ({
  evidence: [{ documentId: 'a-document-nobody-stored', quote, charStart, charEnd }],
});

/**
 * Stores eleven facts: f1 to f5, five references and one orphan. The counts in checks 2 to 8b and
 * the 11 in check 17 rest on this mix, so a fact added here changes them. The references are not
 * returned, as no check needs their ids.
 */
function seedFacts() {
  const fact = (
    subjectKind: FactInput['subjectKind'],
    subjectRef: string,
    field: string,
    assertedValue: string,
    how: Pick<FactInput, 'origin' | 'confidence' | 'reasoning' | 'evidence'>,
  ): BibleFact => upsertFact({ subjectKind, subjectRef, field, assertedValue, ...how });
  const revealed = { origin: 'revealed', confidence: 'high' } as const;
  // Spread before any override, so f4 keeps the origin and confidence but replaces the reasoning.
  const seeded = { origin: 'inferred', confidence: 'low', reasoning: 'seed' } as const;
  const facts = {
    f1: fact('character', DETECTIVE, 'occupation', 'consulting detective', {
      ...revealed,
      ...cited("I'm a consulting detective.", 10, 37),
    }),
    f2: fact('character', DETECTIVE, 'fatalFlaw', 'dismisses sentiment', {
      origin: 'inferred',
      confidence: 'medium',
      reasoning: 'He waves his companion off whenever feelings come up.',
    }),
    f3: fact('character', COMPANION, 'occupation', 'army doctor', {
      ...revealed,
      ...cited('I am an army doctor.', 50, 70),
    }),
    f4: fact('location', STREET, 'atmosphere', 'foggy and gaslit', {
      ...seeded,
      reasoning: 'Assembled from repeated descriptions of the London evening.',
    }),
    f5: fact('character', DETECTIVE, 'age', '33', { origin: 'authored', confidence: 'high' }),
  };
  // Five are enough for the cap of 2 in check 8 to cut something off. No record is inserted for
  // them here, yet check 2 counts them among its 9.
  for (const i of [0, 1, 2, 3, 4]) fact('reference', `ref-${i}`, 'content', `note ${i}`, seeded);
  // The facts about these three need their records present; without them they would join the
  // orphan, and check 8b expects exactly one fact set aside.
  insertRecord('character_profiles', { name: DETECTIVE, in_canon: 1 });
  insertRecord('character_profiles', { name: COMPANION, in_canon: 1 });
  insertRecord('location_profiles', { name: STREET, in_canon: 1 });
  return { ...facts, orphan: fact('character', REMOVED, 'occupation', 'professor', seeded) };
}

type Facts = ReturnType<typeof seedFacts>;

/**
 * Reads the row afresh, since the seeded object still shows the state before any ruling. The cast
 * hides a null result, so pass a fact that is still stored.
 */
const now = (fact: BibleFact): BibleFact => getFact(fact.id) as BibleFact;

/**
 * Checks 1 to 6 ratify and change canon standing, then reverse it, because checkFactFilters counts
 * on f1 to f4 being unratified again. Returns how many facts the first bulk call changed, for the
 * closing summary.
 */
function checkFactRulings({ ok }: Recorder, { f1, f2, f3, f4, f5 }: Facts): number {
  const before = [countFacts(), now(f5).ratified];
  assembleRatificationQueue({});
  const after = [countFacts(), now(f5).ratified];
  ok(
    '1. PURE READ: assembling the queue mutates nothing (fact count + ratified flag unchanged)',
    String(before) === String(after),
    `facts ${before[0]}→${after[0]}`,
  );

  const queue = assembleRatificationQueue({});
  const { totalMatching, byOrigin, unratifiedCount, nonCanonicalCount } = queue;
  const matchedIds = listMatchedFactIds({});
  // The 9 are f1 to f4 and the five references. f5 is left out by the default filter and the
  // orphan is set aside, which accounts for all 11.
  const isExact = totalMatching === 9 && matchedIds.length === 9 && unratifiedCount === 9 && nonCanonicalCount === 0;
  // Revealed are f1 and f3; inferred are f2, f4 and the five references.
  const origins = byOrigin.revealed === 2 && byOrigin.inferred === 7 && byOrigin.authored === 0;
  const kinds = queue.rows.map((row) => row.subjectKind);
  const spans = (['character', 'location', 'reference'] as const).every((kind) => kinds.includes(kind));
  ok(
    '2. DEFAULT filter: 9 unratified across ≥2 kinds; the authored/age fact EXCLUDED; counts hand-exact',
    isExact && origins && spans && !matchedIds.includes(f5.id),
    `total=${totalMatching} rev=${byOrigin.revealed} inf=${byOrigin.inferred} auth=${byOrigin.authored} nonCanon=${nonCanonicalCount}`,
  );

  const pair = [f1.id, f2.id];
  const ratified = ratifyFactsByIds(pair, true, 'human').changed;
  const shorter = assembleRatificationQueue({});
  // Repeats the call on facts already ratified. An empty result shows that changed lists the ids
  // that really moved, not the ids asked for.
  const again = ratifyFactsByIds(pair, true, 'human').changed;
  ok(
    '3. BULK RATIFY: changed === the 2 chosen; default queue drops to 7; a SECOND call changes nothing',
    sameSet(ratified, pair) &&
      shorter.totalMatching === 7 &&
      !listMatchedFactIds({}).includes(f1.id) &&
      again.length === 0,
    `changed=${ratified.length} total=${shorter.totalMatching} second=${again.length}`,
  );

  const undone = ratifyFactsByIds(pair, false, 'human').changed;
  const back = now(f1);
  // Leaves out the ratified flag, which is meant to move, and keeps what a ruling must not touch.
  // The comparison is with f1 as it was returned at seeding, before the first ruling.
  const claimOf = ({ origin, confidence, assertedValue, evidence }: BibleFact): string =>
    JSON.stringify([origin, confidence, assertedValue, evidence.length, evidence[0]?.quote]);
  ok(
    '4. UNDO: the 2 return to provisional; F1 origin/confidence/value/evidence byte-identical to before',
    sameSet(undone, pair) && !back.ratified && claimOf(back) === claimOf(f1),
    `ratified=${back.ratified} origin=${back.origin} ev=${back.evidence.length}`,
  );

  const outOfCanon = setFactsCanonicalByIds([f3.id], false, 'human').changed;
  // Read between the two writes. This copy shows that the canon ruling left ratified alone, and
  // the later one that ratifying left canon alone; a single read at the end could not tell them
  // apart.
  const proposal = now(f3);
  ratifyFactsByIds([f3.id], true, 'human');
  const vouched = now(f3);
  const isStamped = proposal.canonSetBy === 'human' && Boolean(proposal.canonSetAt);
  ok(
    '5. AXES INDEPENDENT: canon flips in_canon+who/when leaving ratified alone; ratify leaves in_canon alone',
    sameSet(outOfCanon, [f3.id]) &&
      !proposal.inCanon &&
      isStamped &&
      !proposal.ratified &&
      vouched.ratified &&
      !vouched.inCanon,
    `nonCanon.ratified=${proposal.ratified} ratified.inCanon=${vouched.inCanon}`,
  );
  // Both axes go back, or revealed would count 1 instead of 2 in check 7.
  ratifyFactsByIds([f3.id], false, 'human');
  setFactsCanonicalByIds([f3.id], true, 'human');

  const known = ratifyFactsByIds(['does-not-exist', f4.id], true, 'human').changed;
  ok(
    '6. UNKNOWN id: ratifyFactsByIds(["nope", F4]) → changed === [F4], no throw, F4 now ratified',
    sameSet(known, [f4.id]) && now(f4).ratified,
    `changed=${JSON.stringify(known)}`,
  );
  // f4 is the one location fact, so leaving it ratified would bring the location count in check 7
  // down to 0.
  ratifyFactsByIds([f4.id], false, 'human');
  return ratified.length;
}

/**
 * Needs the facts as checkFactRulings leaves them. It ends by removing the profiles, so no later
 * step may rely on those from seedFacts.
 */
function checkFactFilters({ ok }: Recorder, { orphan }: Facts): void {
  const street = 'Quill';
  const places = assembleRatificationQueue({ subjectKind: 'location' });
  const revealed = assembleRatificationQueue({ origin: 'revealed' }).totalMatching;
  const onStreet = assembleRatificationQueue({ query: street }).totalMatching;
  // Three facts have the field occupation, but the orphan's is set aside, which leaves f1 and f3.
  const occupations = assembleRatificationQueue({ query: 'occupation' }).totalMatching;
  ok(
    `7. NARROWING: location=1 (F4) · revealed=2 (F1,F3) · query "${street}"=1 (F4) · query "occupation"=2 (F1,F3)`,
    places.totalMatching === 1 &&
      places.rows[0]?.subjectKind === 'location' &&
      revealed === 2 &&
      onStreet === 1 &&
      occupations === 2,
    `loc=${places.totalMatching} rev=${revealed} ${street.toLowerCase()}=${onStreet} occ=${occupations}`,
  );

  const capped = assembleRatificationQueue({ subjectKind: 'reference' }, { displayCap: 2 });
  const { totalMatching, rows, displayCap } = capped;
  // Uses the filter the queue handed back, so the ids answer the same question as the capped rows.
  const matchedIds = listMatchedFactIds(capped.filter);
  ok(
    '8. CAP: 5 reference facts match; matchedIds is the WHOLE 5 while rows is truncated to the cap of 2',
    totalMatching === 5 && matchedIds.length === 5 && rows.length === 2 && displayCap === 2,
    `total=${totalMatching} ids=${matchedIds.length} rows=${rows.length}`,
  );

  // Even with the ratified state opened to all, the orphan must stay out of both the ids and the
  // rows.
  const all = assembleRatificationQueue({ ratifiedState: 'all' });
  const isListed = listMatchedFactIds(all.filter).includes(orphan.id) || all.rows.some((row) => row.id === orphan.id);
  const isCounted = all.setAside.total === 1 && all.setAside.byKind.character === 1;
  ok(
    '8b. 94-05 SET ASIDE: a fact whose record is gone is kept, never listed, out of "select all", counted by kind',
    getFact(orphan.id) !== null && !isListed && isCounted,
    all.setAside,
  );
  // Check 9a expects no subject rows, and seedSubjects inserts the detective and the street again.
  // These are the two tables seedFacts filled directly.
  getRawDatabase().exec('DELETE FROM character_profiles; DELETE FROM location_profiles');
}

/**
 * One string for the canon standing of all subject tables, with entries such as
 * character_profiles|Castle|0. Ordering by name keeps two snapshots comparable.
 */
const canonSnapshot = (): string =>
  subjectCanonKinds()
    .flatMap(({ table }) =>
      getRawDatabase()
        .prepare(`SELECT '${table}|' || name || '|' || in_canon FROM ${table} ORDER BY name`)
        .pluck()
        .all(),
    )
    .join();

function seedSubjects(): void {
  for (const { kind, table } of subjectCanonKinds()) insertRecord(table, { name: `probe-${kind}`, in_canon: 0 });
  insertRecord('character_profiles', { name: DETECTIVE, occupation: 'consulting detective', in_canon: 1 });
  insertRecord('character_profiles', { name: 'Castle', in_canon: 0 });
  insertRecord('character_profiles', { name: WITH_BAR, role: 'protagonist', in_canon: 0 });
  insertRecord('location_profiles', { name: STREET, description: 'foggy and gaslit', in_canon: 1 });
}

/**
 * The first count must come before seedSubjects. The reads after it make no rulings, so one full
 * listing can serve checks 10, 11 and 14.
 */
function checkSubjectQueue({ ok }: Recorder): void {
  const none = assembleSubjectQueue({}).totalMatching;
  ok(
    '9a. BASELINE: no subject rows exist before seeding — every count below is an absolute, not a delta',
    none === 0,
    `found ${none}`,
  );
  seedSubjects();

  const before = canonSnapshot();
  assembleSubjectQueue({});
  assembleSubjectQueue({ canonState: 'proposal' });
  ok(
    '9b. PURE READ: assembling the subject queue mutates no row and no canon standing',
    canonSnapshot() === before,
    'canon snapshot changed across a read',
  );

  const all = assembleSubjectQueue({});
  const named = subjectCanonKinds().map(({ kind }) => kind);
  const probes = all.rows.filter((row) => row.name.startsWith('probe-')).map((row) => row.kind);
  // Comparing as sets fails on a kind that is missing, added or repeated. The probes show that a
  // row really came back from each table, which the roster alone would not.
  ok(
    `10. COVERAGE: the read visits all ${named.length} tables the db layer names, and the payload's kind roster matches it BOTH ways`,
    sameSet(all.kinds, named) && sameSet(probes, named) && all.totalMatching === TOTAL,
    `kinds=${JSON.stringify(all.kinds)} probesSeen=${JSON.stringify(probes)} total=${all.totalMatching}`,
  );

  const proposal = assembleSubjectQueue({ canonState: 'proposal' });
  const canon = assembleSubjectQueue({ canonState: 'canon' });
  // A test with every also passes on an empty list; the exact counts of 9 and 2 beside it rule
  // that out.
  const isParted = proposal.rows.every((row) => !row.inCanon) && canon.rows.every((row) => row.inCanon);
  const counts = [proposal.totalMatching, canon.totalMatching, all.totalMatching, all.nonCanonicalCount];
  ok(
    `11. CANON FILTER: proposal=${NON_CANON} · canon=${CANON} · all=${TOTAL}, and every proposal row reports inCanon=false`,
    isParted && String(counts) === String([NON_CANON, CANON, TOTAL, NON_CANON]),
    `proposal=${counts[0]} canon=${counts[1]} all=${counts[2]} nonCanonCount=${counts[3]}`,
  );

  // Four characters: the probe of that kind, the detective, Castle and the name with the bar.
  const people = assembleSubjectQueue({ kind: 'character' });
  const family = assembleSubjectQueue({ query: SURNAME });
  const probed = assembleSubjectQueue({ query: 'probe-' }).totalMatching;
  const areFamily = sameSet(
    family.rows.map((row) => row.name),
    [DETECTIVE, WITH_BAR],
  );
  ok(
    `12. NARROWING: kind character=4 · query "${SURNAME}"=2 · query "probe-"=${named.length}`,
    people.totalMatching === 4 &&
      people.rows.every((row) => row.kind === 'character') &&
      areFamily &&
      probed === named.length,
    `char=${people.totalMatching} ${SURNAME.toLowerCase()}=${family.totalMatching} probe=${probed}`,
  );

  const { totalMatching, matchedIds, rows, displayCap } = assembleSubjectQueue({}, { displayCap: 3 });
  ok(
    '13. CAP: matchedIds is the WHOLE 11 while rows is truncated to the cap of 3 — "Select all N" stays honest',
    totalMatching === TOTAL && matchedIds.length === TOTAL && rows.length === 3 && displayCap === 3,
    `total=${totalMatching} ids=${matchedIds.length} rows=${rows.length}`,
  );

  // A name that is not found gives [null,null,null], which equals neither expected string, so a
  // missing row fails the check. The detective's 3 facts are f1, f2 and f5, so the authored one is
  // counted as well.
  const contentOf = (name: string): string => {
    const row = all.rows.find((subject) => subject.name === name);
    return JSON.stringify([row?.filledFieldCount, row?.preview, row?.factCount]);
  };
  ok(
    `14. CONTENT HONESTY: \`Castle\` reports 0 fields / 0 facts and an empty preview; \`${DETECTIVE}\` reports 1 field, its occupation, and 3 facts`,
    contentOf('Castle') === '[0,"",0]' && contentOf(DETECTIVE) === '[1,"Occupation: consulting detective",3]',
    `castle=${contentOf('Castle')} ${SURNAME.toLowerCase()}=${contentOf(DETECTIVE)}`,
  );
}

/**
 * Works on the rows from seedSubjects, through ids made of kind, bar and name. The detective must
 * stay unruled until check 16 is over.
 */
function checkSubjectRulings({ ok }: Recorder, facts: BibleFact[]): void {
  const castle = 'character|Castle';
  const first = setSubjectsCanonicalByIds([castle], true, 'human').changed;
  const second = setSubjectsCanonicalByIds([castle], true, 'human').changed;
  // Castle was blessed by the first call, so taking it out again is a real change, while the two
  // ids that match nothing are passed over in the same batch.
  const third = setSubjectsCanonicalByIds(['character|Nobody', 'not-a-composite-id', castle], false, 'human').changed;
  // The row is out of canon again yet carries who and when, so the stamp records a ruling in
  // either direction.
  const ruled = assembleSubjectQueue({ query: 'Castle' }).rows[0];
  const isStamped = ruled?.canonSetBy === 'human' && Boolean(ruled.canonSetAt) && !ruled.inCanon;
  ok(
    '15. BULK CANON: changed === [Castle]; a SECOND identical call changes nothing; an unknown id and a malformed id are SKIPPED, never thrown',
    sameSet(first, [castle]) && second.length === 0 && sameSet(third, [castle]) && isStamped,
    `b1=${JSON.stringify(first)} b2=${second.length} b3=${JSON.stringify(third)} setBy=${ruled?.canonSetBy}`,
  );

  const id = `character|${WITH_BAR}`;
  const { changed } = setSubjectsCanonicalByIds([id], true, 'human');
  const people = assembleSubjectQueue({ kind: 'character' }).rows;
  const moved = people.find((row) => row.id === id);
  // The detective was in canon from the start, so inCanon alone would prove little. A canonSetBy
  // that is still null shows that no ruling reached this row.
  const neighbour = people.find((row) => row.name === DETECTIVE);
  ok(
    `16. SEPARATOR: a subject named "${WITH_BAR}" blesses through its composite id — that exact row moved, and its neighbour did NOT`,
    sameSet(changed, [id]) &&
      moved?.inCanon === true &&
      moved.name === WITH_BAR &&
      neighbour?.inCanon === true &&
      neighbour.canonSetBy === null,
    `changed=${JSON.stringify(changed)} sep=${moved?.inCanon} neighbourSetBy=${neighbour?.canonSetBy}`,
  );

  // Fetches the facts again by id at each call, so the second snapshot shows the stored state
  // after the subject writes.
  const factSnapshot = (): string =>
    facts
      .map(now)
      .map((fact) => [fact.id, fact.inCanon, fact.ratified, fact.assertedValue, fact.canonSetBy].join('|'))
      .join();
  const before = factSnapshot();
  // Both subjects have facts, f1, f2 and f5 for the detective and f4 for the street, so a ruling
  // that spilled over would show in the snapshot.
  setSubjectsCanonicalByIds([`character|${DETECTIVE}`], false, 'human');
  setSubjectsCanonicalByIds([`location|${STREET}`], false, 'human');
  ok(
    '17. LAYERS INDEPENDENT: blessing/un-blessing SUBJECT rows leaves every bible_facts row byte-identical (in_canon, ratified, value, canon_set_by)',
    factSnapshot() === before && countFacts() === 11,
    `facts changed across a subject write; count=${countFacts()}`,
  );
}

const closing: Partial<Closing> = {
  ...CLOSINGS.ownLine,
  passed: ({ name, summary, count }) => `${name} ${summary} — all ${count} assertions PASS`,
  failed: ({ name, failed, count, labels }) => `${name} FAILED (${failed} of ${count}): ${labels.join(' | ')}`,
};

const RUN: SelfCheckOptions = {
  name: 'RATIFY_QUEUE',
  banner: 'RATIFY_QUEUE smoke — bulk ratification + bulk canon (20-10)',
  closing,
};

/**
 * The counts are absolute, so the checks run inside an empty series, in this order.
 */
export const runRatificationQueueSmoke = (): Promise<0 | 1> =>
  selfCheck(RUN, (recorder) =>
    withEmptySeries(() => {
      const facts = seedFacts();
      const ratified = checkFactRulings(recorder, facts);
      checkFactFilters(recorder, facts);
      checkSubjectQueue(recorder);
      // The orphan is dropped here, so check 17 compares f1 to f5 field by field and covers the
      // rest through the total count.
      const { orphan, ...seeded } = facts;
      checkSubjectRulings(recorder, Object.values(seeded));
      // Taken after the last check, so it reflects the records as the subject checks left them.
      const left = assembleRatificationQueue({}).totalMatching;
      return `${left} ${ratified}`;
    }),
  );
