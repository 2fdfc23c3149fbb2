/*
 * Takes the merge queue through a whole life on one seeded series: plan, queue, verdicts, undo.
 * The plan and the queue are examined first, while the seed is untouched; then a merge, a
 * containment and a rejection are applied, and their run ids are handed on to be rolled back. The
 * single undo comes last, because it needs the records which that rollback restored. Each step
 * reads the state left by the one before, so the calls can't be reordered or run alone.
 */
import { refusalReason } from '../../../shared/identity/mergeRefusals';
import { queueKey } from '../../../shared/identity/nameGroups';
import type { IdentityClass, IdentityDecisionRow } from '../../../shared/types/identity/identity';
import { listLedgerEntries } from '../../db/queries/identity/ledger';
import { getWholeFact } from '../../db/queries/identity/namedFacts';
import { countRowsOf, hasRow, listTexts, updateRows } from '../../db/queries/identity/tableRows';
import { applyDecision } from '../../services/identity/identityDecision';
import { listIdentityDecisions, rollbackMerges } from '../../services/identity/identityMerge';
import { planMerges } from '../../services/identity/identityPlan';
import { assembleIdentityQueue } from '../../services/identity/identityQueue';
import { refusalOf } from '../kit/failures';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withEmptySeries } from '../kit/series';
import { addFacts, addLedgerRow, addRows, profileCount } from './seriesRows';

const [TILDA, BRIDE, WIFE] = ['Tilda Rowse', 'Tilda Rowse (bride)', 'Tilda Rowse (Mrs. Tennick)'];
const [JOHN, NARRATOR, FATHER] = ['John Calloway', 'John Calloway (narrator/client)', "John Calloway's Father"];
const [STREET, HOUSE, ROOM] = ['Lomax Street', '118D Lomax Street', 'Lomax Street Sitting Room'];
const LAMBERTS = ['Lambert Keeble', 'lambert keeble', 'Lambert Keeble (lawyer)'];
/**
 * One evidence row for each of the six seeded facts. Merging and undoing may move these rows but
 * must not lose one, so the total is compared again after both.
 */
const CITATIONS = 6;

/**
 * The facts are inserted first and then two rows are altered, because the updates need f6 and e6
 * to exist. The counts that later checks expect are taken from this data, so a new fact or
 * citation here changes them.
 */
function seed(): void {
  addRows('character_profiles', 'name occupation role', [
    [TILDA, 'heiress', ''],
    [BRIDE, 'heiress', 'bride'],
    [WIFE, '', 'wife'],
    [JOHN, 'client', ''],
    [NARRATOR, '', 'client'],
    [FATHER, '', ''],
    ...LAMBERTS.map((name, at) => [name, at === 0 ? 'lawyer' : '', '']),
  ]);
  // The first three places are alike and form the bridged group of check 2b. The fourth resembles
  // none of them and is there to be missing from the queue.
  const places = [STREET, HOUSE, ROOM, 'Wexby Gorst'].map((name) => [name, 'A place in the story.']);
  addRows('location_profiles', 'name description', places);
  addFacts([
    ['f1', 'character', TILDA, 'occupation', 'heiress', 'e1'],
    ['f2', 'character', BRIDE, 'occupation', 'heiress', 'e2'],
    ['f3', 'character', WIFE, 'occupation', 'heiress', 'e3'],
    ['f4', 'character', WIFE, 'role', 'wife', 'e4'],
    ['f5', 'character', JOHN, 'occupation', 'client', 'e5'],
    ['f6', 'character', TILDA, 'psychology', 'headstrong', 'e6'],
  ]);
  updateRows('bible_facts', { id: 'f6' }, { origin: 'inferred', reasoning: 'She leaves her own wedding.' });
  // With no quote and the locator "context", e6 becomes background instead of a citation. That is
  // why the queue shows one citation and one context for the first name, though it has two
  // evidence rows.
  updateRows('bible_fact_evidence', { id: 'e6' }, { quote: '', locator: 'context' });
  // This edge exists before any verdict, so the containment check can tell an edge that was
  // already there from a new one, and the undo can show that it leaves the old one alone.
  addRows('location_containments', 'child_ref parent_ref', [[ROOM, HOUSE]]);
}

const merge = (identityClass: IdentityClass, canonicalRef: string, ...losingRefs: string[]) =>
  applyDecision({ verdict: 'merge', subjectKind: 'character', identityClass, canonicalRef, losingRefs });

/**
 * The queue is assembled anew at each call, so the answer reflects the decisions made so far.
 * Undefined means that the name is in no pending group.
 */
const queuedMember = (name: string) =>
  assembleIdentityQueue()
    .pending.flatMap(({ members }) => members)
    .find((member) => member.name === name);

const countNamed = (start: RegExp) => listTexts('character_profiles', 'name').filter((name) => start.test(name)).length;
const isInside = (child_ref: string, parent_ref: string) => hasRow('location_containments', { child_ref, parent_ref });
/**
 * The fact about an edge is looked up by child and parent joined with a bar, in that order.
 */
const newEdgeFact = () => getWholeFact('containment', `${HOUSE}|${STREET}`, 'status');

function checkPlan({ ok }: Recorder): number {
  const { refused } = planMerges('queue-smoke');
  const classes = refused.map(({ refusalClass }) => refusalClass);
  // The length is tested too, since every is true for an empty list and a plan without refusals
  // would otherwise pass.
  ok('1. every refusal has a class', classes.length > 0 && classes.every(Boolean), `refused=${refused.length}`);
  ok(
    '1b. and the sentence of that class',
    refused.every(
      ({ reason, refusalClass, identityClass }) => reason === refusalReason(refusalClass, { identityClass }),
    ),
    classes.join(),
  );
  ok(
    '1c. names that share a group of another class are not ambiguous',
    classes.includes('class-not-auto') && !classes.includes('ambiguous'),
    [...new Set(classes)].join(),
  );
  return refused.length;
}

function checkQueue({ ok }: Recorder): number {
  const { pending } = assembleIdentityQueue();
  ok(
    '2. the queue offers groups of two or more',
    pending.length > 0 && pending.every(({ members }) => members.length >= 2),
    `pending=${pending.length}`,
  );
  // The group is found by the key of its kind and full member list, so the check fails if one of
  // the three streets is missing from the group.
  const streets = pending.find(({ key }) => key === queueKey('location', [STREET, HOUSE, ROOM]));
  ok('2b. a bridged group is offered, and flagged', streets?.bridged === true, `found=${Boolean(streets)}`);
  const tilda = queuedMember(TILDA);
  // Two facts name this subject in the seed: f1, its occupation, and f6, its psychology.
  ok('2c. a member comes with its facts', tilda?.facts === 2);
  ok('2d. a name that is like no other is not offered', !queuedMember('Wexby Gorst'));
  ok('2e. context is not counted as a citation', tilda?.citations === 1, `queue=${tilda?.citations} byQuery=1`);
  ok('2f. but by itself', tilda?.context === 1, `context=${tilda?.context}`);
  return pending.length;
}

/**
 * Returns the run id of the first merge only. The second merge is never rolled back, and the later
 * single undo starts from a series in which the narrator is already part of John Calloway.
 */
function checkMerges({ ok }: Recorder): string {
  const name = 'Tilda Tennick';
  // The surviving name is new, so all three names lose and one of the records has to be renamed to
  // carry it.
  const { runId, renamedFrom, graphRebuildRequired } = merge('parenthetical-suffix', name, TILDA, BRIDE, WIFE);
  const factsOf = (field: string) => countRowsOf('bible_facts', { subject_ref: name, field });
  ok('3. three names merge into one that none of them had', profileCount(name) === 1 && !countNamed(/^Tilda Rowse/));
  ok('3b. the one with most facts is renamed first', renamedFrom === TILDA, `renamedFrom=${renamedFrom}`);
  ok('3c. three facts of one field become one', factsOf('occupation') === 1);
  // The occupation facts f1, f2 and f3 become one, which holds e1, e2 and e3. The total stays at
  // six, so the citations were moved and neither dropped nor copied.
  ok(
    '3d. which has the citations of all three',
    countRowsOf('bible_fact_evidence') === CITATIONS &&
      getWholeFact('character', name, 'occupation')?.evidence.length === 3,
  );
  ok('3e. a field that only one had comes along', factsOf('role') === 1);
  ok("3f. the ledger says that it was a person's decision", hasRow('identity_merges', { decided_by: 'human' }));
  ok('3g. and a merge', hasRow('identity_merges', { verdict: 'merge' }));
  ok('3h. the graph has to be rebuilt', graphRebuildRequired);
  merge('near-name', JOHN, NARRATOR);
  // The father's name resembles the other two, but it was not passed to merge and must keep its
  // record: counts of 1, 0 and 1.
  ok('4. only the chosen member is merged', [JOHN, NARRATOR, FATHER].map(profileCount).join() === '1,0,1');
  return runId;
}

function checkContainment({ ok }: Recorder): string {
  const before = countRowsOf('location_containments');
  // The first pair is new and the second is in the seed. The edges must therefore grow by one and
  // containmentsWritten be 1, while the ledger gets two rows, one for each pair that was decided.
  const pairs = [
    { child: HOUSE, parent: STREET },
    { child: ROOM, parent: HOUSE },
  ];
  const { runId, containmentsWritten } = applyDecision({ verdict: 'contain', pairs });
  const [after, fact] = [countRowsOf('location_containments'), newEdgeFact()];
  ok('5. an edge that is there is not made twice', after === before + 1, `before=${before} after=${after}`);
  ok('5b. nor counted', containmentsWritten === 1, `got ${containmentsWritten}`);
  ok('5c. the new edge has an authored fact', fact?.row.origin === 'authored', `origin=${fact?.row.origin}`);
  ok('5d. which is ratified', fact?.row.ratified === 1);
  ok('5e. and claims no reasoning and no evidence', fact?.row.reasoning === '' && fact.evidence.length === 0);
  ok('5f. each pair has its ledger row', countRowsOf('identity_merges', { verdict: 'contain' }) === 2);
  // The call is wrapped in a function so that refusalOf can run it and catch what it throws.
  const inItself = () => applyDecision({ verdict: 'contain', pairs: [{ child: STREET, parent: STREET }] });
  ok("5g. a place can't contain itself", refusalOf(inItself) !== '');
  return runId;
}

function checkRejection({ ok }: Recorder): string {
  // The size of the queue has to be read before the verdict, as the check compares it with the
  // size afterwards.
  const before = assembleIdentityQueue().pending.length;
  const { runId } = applyDecision({
    verdict: 'reject',
    subjectKind: 'character',
    identityClass: 'case-variant',
    members: LAMBERTS,
    note: 'three different men',
  });
  const { pending, decided } = assembleIdentityQueue();
  ok(
    '6. a rejected group is not asked about again',
    pending.length < before && !queuedMember('Lambert Keeble'),
    `${before} → ${pending.length}`,
  );
  // The pattern ignores case because one of the three names is written in small letters.
  ok('6b. its records stay', countNamed(/^lambert/i) === 3);
  ok('6c. and it counts as decided', decided > 0, `decided=${decided}`);
  return runId;
}

/**
 * Rolls back the three runs one at a time and checks after each that its own effect is gone. The
 * containment check also makes sure that the seeded edge, which the same verdict named, survives.
 */
function checkUndo({ ok }: Recorder, runs: Record<'merge' | 'contain' | 'reject', string>): void {
  rollbackMerges(runs.contain);
  ok('7. the undo of a containment takes the new edge away', !isInside(HOUSE, STREET));
  ok('7b. leaves the one that was there', isInside(ROOM, HOUSE));
  ok('7c. and takes the fact along', !newEdgeFact());
  rollbackMerges(runs.reject);
  ok('7d. the undo of a rejection asks again', queuedMember('Lambert Keeble') !== undefined);
  rollbackMerges(runs.merge);
  ok('7e. the undo of a merge brings all three records back', countNamed(/^Tilda Rowse/) === 3);
  const citations = countRowsOf('bible_fact_evidence');
  // The containment fact had no evidence, so the rollback of all three runs has to end at the
  // seeded six again.
  ok('7f. with every citation', citations === CITATIONS, `${citations} vs ${CITATIONS}`);
}

/**
 * Merges the same names once more, this time into one that already exists, so only two names lose.
 * It relies on checkUndo having brought all three records back.
 */
function checkSingleUndo({ ok }: Recorder): void {
  const outcome = merge('parenthetical-suffix', TILDA, BRIDE, WIFE);
  // A function and not a value, because the ledger is read twice: two rows after the merge and one
  // after the undo of a single name.
  const recorded = () => listLedgerEntries(outcome.runId).length;
  ok(
    '8. each losing name has its ledger row',
    recorded() === 2,
    `recorded=${recorded()} outcome=${JSON.stringify(outcome).slice(0, 400)}`,
  );
  const listed = listIdentityDecisions().find(({ losingRef }) => losingRef === BRIDE);
  ok('8b. and is listed as free to be undone', listed?.decidedBy === 'human' && listed.undoBlocked === null);
  // The second argument limits the rollback to one losing name; without it the whole run is
  // undone, as in checkUndo.
  rollbackMerges(outcome.runId, BRIDE);
  ok('8c. one of them is undone alone', profileCount(BRIDE) === 1);
  ok('8d. while the other stands', profileCount(WIFE) === 0 && recorded() === 1);
  ok('8e. its fact is back', hasRow('bible_facts', { subject_ref: BRIDE }));

  // The new name makes both sides lose, which gives two decisions in one run. In the seed only
  // John has a fact, so the two have none in common and neither may block the other.
  const { runId } = merge('near-name', 'Calloway Group', JOHN, FATHER);
  const ofRun = listIdentityDecisions().filter((decision) => decision.runId === runId);
  ok(
    '8f. decisions that share no fact do not block each other',
    ofRun.length === 2 && ofRun.every(({ undoBlocked }) => undoBlocked === null),
  );

  // Each row is run, losing name, canonical name, verdict and the state that its undo should have.
  // In the chain run, A goes into B and B into A, so each is undone with the other. In the split
  // run, the second row rules on the winner alone, so both rows stay free.
  const rows = [
    ['run-8g-self', 'Self Ruled', 'Self Ruled', 'reject', 'ok'],
    ['run-8g-split', 'Split Loser', 'Split Winner', 'merge', 'ok'],
    ['run-8g-split', 'Split Winner', 'Split Winner', 'reject', 'ok'],
    ['run-8g-chain', 'Chain A', 'Chain B', 'merge', 'as one act'],
    ['run-8g-chain', 'Chain B', 'Chain A', 'merge', 'as one act'],
  ] as const;
  for (const [run, losing, canonical, verdict] of rows) addLedgerRow(run, losing, canonical, verdict);
  // Blocked is tested first, so a decision that is both blocked and tied to its run is reported as
  // blocked.
  const undoOf = ({ undoBlocked, undoneWithRun }: IdentityDecisionRow): string =>
    undoBlocked ? 'BLOCKED' : undoneWithRun ? 'as one act' : 'ok';
  // The map is keyed by losing name, and a later row with the same name would replace an earlier
  // one. The losing names in the test rows must stay different from each other and from those used
  // above.
  const states = new Map(listIdentityDecisions(500).map((row) => [row.losingRef, undoOf(row)]));
  ok(
    '8g. a name folded into and out of in one act is undone with both decisions; a ruling on a name alone joins none',
    rows.every(([, losing, , , state]) => states.get(losing) === state),
    rows.map(([, losing]) => `${losing}=${states.get(losing)}`).join(' '),
  );
}

/** The queue, the author's verdicts on it, and the undo of each. */
export const runIdentityQueueSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'MERGE_QUEUE',
      banner: 'MERGE_QUEUE smoke — the identity queue (19-09)',
      closing: {
        passed: ({ summary }) => `MERGE_QUEUE_OK ${summary}`,
        failed: ({ failed, labels }) => `MERGE_QUEUE_SMOKE_FAILED ${failed}: ${labels.join(' | ')}`,
        escaped: { line: (failure) => `  ✗ THREW: ${failure}`, label: 'threw' },
      },
    },
    (recorder) =>
      withEmptySeries(() => {
        seed();
        const refused = checkPlan(recorder);
        const pending = checkQueue(recorder);
        // Properties of an object literal are evaluated in written order, so the merges run first,
        // then the containment, then the rejection.
        const runs = {
          merge: checkMerges(recorder),
          contain: checkContainment(recorder),
          reject: checkRejection(recorder),
        };
        checkUndo(recorder, runs);
        checkSingleUndo(recorder);
        return `${pending} ${refused}`;
      }),
  );
