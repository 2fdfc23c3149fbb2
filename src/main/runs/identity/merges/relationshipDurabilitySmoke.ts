/*
 * Follows character relationships through the places where they could be lost: a schema upgrade, a
 * graph that starts empty, a narrow later write, and a merge with its undo. SQLite is treated as
 * the lasting store and the graph as something rebuilt from it, so most checks compare row counts
 * with edges or facts. The parts share one series and build on each other's rows, which makes
 * their order and the one cleanup step part of the test. Facts are found by a three-part reference
 * of from, to and type, which is why the rewriting of such references is checked on its own before
 * the merge that relies on it.
 */
import { isDeepStrictEqual as same } from 'node:util';
import { rewritePipeRef, rewriteTripleRef } from '../../../../shared/identity/nameRewrites';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { listFactsForSubject } from '../../../db/queries/facts/bibleFacts';
import { countRowsOf } from '../../../db/queries/identity/tableRows';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import {
  deleteCharacterRelationship,
  listCharacterRelationships,
  listDurableRelationshipsFor,
  upsertCharacterRelationship,
} from '../../../db/queries/records/characters/characterRelationships';
import { relationshipSubjectRef } from '../../../services/facts/authoredWrites';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { applyMerges, rollbackMerges } from '../../../services/identity/identityMerge';
import { planGroup } from '../../../services/identity/identityPlan';
import {
  addCharacterRelationship,
  getCharacterRelationships,
} from '../../../services/records/characters/characterTies';
import { rebuildGraphFromSqlite } from '../../../services/series/GraphRebuilder';
import { CLOSINGS, withList } from '../../kit/closings';
import { withGraph } from '../../kit/graph';
import { acceptsKind, keptEveryRow, shapeSql, withUpgradedSeries } from '../../kit/olderBibleTables';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { addRows } from '../seriesRows';

const VARNES = 'Aldric Varnes';
const DOCTOR = 'Dr. John H. Watson';
const HUDSON = 'Mrs. Hudson';

/**
 * The six properties a tie can carry. Their number returns in check 6, where one fact is expected
 * for each.
 */
const DETAILS = {
  relation: 'friend and chronicler',
  since: 'the Afghan campaign',
  history: 'met over a shared want of lodgings',
  dynamic: 'deferential but unillusioned',
  speaksToThem: 'my dear Watson',
  reason: 'the only man he trusts',
};
/**
 * The exact shape expected back from the durable read, so an extra or missing property fails the
 * deep comparison.
 */
const FRIENDSHIP = { from: VARNES, to: DOCTOR, type: 'FRIEND_OF', ...DETAILS };

const seedCharacter = (name: string): void => upsertCharacterProfile({ name, role: 'test' });
/**
 * With no argument it counts the whole table; otherwise it counts the rows that match the given
 * columns.
 */
const countRows = (where: TableRow = {}): number => countRowsOf('character_relationships', where);
const tieFacts = (from: string, to: string, type: string) =>
  listFactsForSubject('relationship', relationshipSubjectRef(from, to, type));

/**
 * Runs in a series of its own with the older table shape. The inner check on acceptsKind matters
 * because surviving rows alone would not show that the constraint had been changed.
 */
const checkUpgrade = ({ ok }: Recorder): Promise<void> =>
  withUpgradedSeries(
    shapeSql('containment'),
    (before) => {
      ok(
        "1. ★ MIGRATION: an old-shape DB (no 'relationship' in the CHECK) with 2 facts / 3 citations migrates — EVERY CITATION SURVIVES",
        ...keptEveryRow(before),
      );
      ok("1b. the migration DID something: subject_kind now accepts 'relationship'", acceptsKind('relationship'));
    },
    3,
  );

async function checkDurableWrite({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // All three need profiles first, since an end without one is counted as unresolved when the
  // graph is rebuilt.
  for (const name of [VARNES, DOCTOR, HUDSON]) seedCharacter(name);
  await addCharacterRelationship(graph, VARNES, DOCTOR, 'FRIEND_OF', 'human', DETAILS);
  ok('2. the write reaches SQLite — 1 durable row exists', countRows() === 1, `rows=${countRows()}`);
  const ties = listDurableRelationshipsFor(VARNES);
  // Compares the whole list and not just its first entry, so a second tie for Varnes would fail
  // too.
  ok('2b. all six catalogued properties round-trip through the durable read', same(ties, [FRIENDSHIP]), ties);
}

async function checkRestart({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // Must be read before the rebuild. A count of 0 shows that the edge found afterwards came from
  // SQLite and was not there already.
  const before = (await getCharacterRelationships(graph, VARNES)).length;
  ok('3. a fresh graph starts EMPTY (this is the bug: the edge lived only here)', before === 0, `edges=${before}`);
  const { relationships: restored, relationshipsUnresolved: unresolved } = await rebuildGraphFromSqlite(graph);
  const edges = await getCharacterRelationships(graph, VARNES);
  ok(
    '3b. ★ THE RESTART SURVIVES: rebuildGraphFromSqlite restores the edge into the fresh graph',
    edges.length === 1 && edges[0]?.type === 'FRIEND_OF' && edges[0].relation === DETAILS.relation,
    `edges=${JSON.stringify(edges)}`,
  );
  ok(
    '3c. the replay counts RESTORED rows, not rows attempted',
    restored === 1 && unresolved === 0,
    `restored=${restored}, unresolved=${unresolved}`,
  );
}

async function checkDanglingEnd({ ok }: Recorder, graph: GraphClient): Promise<void> {
  // Colonel Gorst is never given a profile, which makes this the dangling end.
  const enmity = [VARNES, 'Colonel Gorst', 'ENEMY_OF'] as const;
  // Writes the row directly, without the graph, so the rebuild is the first step that has to
  // resolve the missing character.
  upsertCharacterRelationship(...enmity, { relation: 'the second most dangerous man' });
  // Two rows go in: the friendship is restored and the enmity is unresolved, so the counts are 1
  // and 1.
  const { relationships: restored, relationshipsUnresolved: unresolved } = await rebuildGraphFromSqlite(graph);
  ok(
    '4. ★ THE DANGLING ENDPOINT IS COUNTED, NOT SILENTLY DROPPED: restored=1, unresolved=1',
    restored === 1 && unresolved === 1,
    `restored=${restored}, unresolved=${unresolved}`,
  );
  ok(
    '4b. the unresolved row SURVIVES in SQLite (it is not the durable store that is wrong)',
    countRows() === 2,
    `rows=${countRows()}`,
  );
  // This graph is fresh as well, so its edges are those the rebuild has just placed, and their
  // number must equal the reported one.
  const edges = (await getCharacterRelationships(graph, VARNES)).length;
  ok(
    '4c. the reported restore count RECONCILES with what the graph actually holds',
    edges === restored,
    `graph=${edges}, reported=${restored}`,
  );
  // Takes the dangling row out again. Check 6c expects exactly two rows and would find three if it
  // stayed.
  deleteCharacterRelationship(...enmity);
}

async function checkLaterWrites({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const dynamic = 'warmer after the Reichenbach years';
  // Only one property is passed. The expected tie is FRIENDSHIP with that one replaced, so a write
  // that blanked the omitted properties would fail.
  await addCharacterRelationship(graph, VARNES, DOCTOR, 'FRIEND_OF', 'human', { dynamic });
  const [tie] = listDurableRelationshipsFor(VARNES);
  ok(
    '5. a NARROW update changes one property and leaves the other five INTACT (18-04 −146)',
    same(tie, { ...FRIENDSHIP, dynamic }),
    tie,
  );

  // Still six after two human writes: the narrow update touched a property that already had its
  // fact and must not add a seventh.
  const facts = tieFacts(VARNES, DOCTOR, 'FRIEND_OF');
  ok(
    "6. actor 'human' records AUTHORED + RATIFIED facts, and no citation is owed (19-09's CONTAIN precedent)",
    facts.length === 6 && facts.every(({ origin, ratified }) => origin === 'authored' && ratified),
    `facts=${facts.length}, origins=${JSON.stringify(facts.map(({ origin }) => origin))}`,
  );
  // A tie between another pair, written by the tool, so that none of the facts counted for it can
  // come from the human writes.
  await addCharacterRelationship(graph, DOCTOR, HUDSON, 'KNOWS', 'tool', { relation: 'lodger and landlady' });
  const signed = tieFacts(DOCTOR, HUDSON, 'KNOWS').length;
  ok(
    "6b. ★ actor 'tool' records NO authored fact — a parse cannot sign the author's name (17-03, 4th caller)",
    signed === 0,
    `facts=${signed}`,
  );
  // The two rows are the friendship and the tool's tie. The second one stays in the table and is
  // met again by the merge.
  ok(
    "6c. …but the tool's ROW is still durable (the guard is about provenance, not persistence)",
    countRows() === 2,
    `rows=${countRows()}`,
  );
}

function checkTripleRef({ ok }: Recorder): void {
  // The third case passes "KNOWS" as the name to replace. It matches only the last segment, so the
  // reference must come back unchanged.
  ok(
    '7. rewriteTripleRef substitutes BOTH name segments and NEVER the rel type',
    rewriteTripleRef('Watson|Varnes|KNOWS', 'Watson', DOCTOR) === `${DOCTOR}|Varnes|KNOWS` &&
      rewriteTripleRef('Varnes|Watson|KNOWS', 'Watson', DOCTOR) === `Varnes|${DOCTOR}|KNOWS` &&
      rewriteTripleRef('a|b|KNOWS', 'KNOWS', 'ZZZ') === 'a|b|KNOWS',
    'segment 3 is the rel type, not a name',
  );
  // With "Varnes" in the middle, the three-part rewrite gives "Watson|X|KNOWS" while the two-part
  // one leaves the text as it was. A merge using the latter would leave such facts on the old
  // name.
  ok(
    '7b. …and the 2-part rewritePipeRef would have been WRONG (the trap this shape exists for)',
    rewriteTripleRef('Watson|Varnes|KNOWS', 'Varnes', 'X') === 'Watson|X|KNOWS' &&
      rewritePipeRef('Watson|Varnes|KNOWS', 'Varnes', 'X') === 'Watson|Varnes|KNOWS',
    'the middle segment must be reachable',
  );
}

function checkMerge({ ok }: Recorder): void {
  seedCharacter('Watson');
  // The two rows test different outcomes. The tie to Mrs. Hudson can be moved to the canonical
  // name, but the tie to Dr. John H. Watson would become a tie to himself and has to be dropped.
  upsertCharacterRelationship('Watson', HUDSON, 'KNOWS', { relation: 'her lodger' });
  upsertCharacterRelationship('Watson', DOCTOR, 'KNOWS', { relation: 'the same man' });
  // The fact is inserted by hand, under the same three-part reference that tieFacts looks up.
  addRows('bible_facts', 'id subject_kind subject_ref field asserted_value origin ratified', [
    ['rf1', 'relationship', `Watson|${HUDSON}|KNOWS`, 'relation', 'her lodger', 'authored', 1],
  ]);
  const group = planGroup({
    subjectKind: 'character',
    identityClass: 'near-name',
    canonicalRef: DOCTOR,
    losingRefs: ['Watson'],
    rule: 'smoke',
  });

  const { rowsDeleted } = applyMerges({ runId: 'smoke-run', groups: [group] }, 'human');
  // Asks for both ends, since the loser could remain on either side of a row.
  const left = countRows({ from_ref: 'Watson' }) + countRows({ to_ref: 'Watson' });
  ok(
    '8. ★ THE MERGE re-homes the durable rows: ZERO reference the loser (asserted BY QUERY)',
    left === 0,
    `rows referencing 'Watson' = ${left}`,
  );
  // The tool's write in checkLaterWrites already holds this same tie, so a count of 1 means that
  // Watson's row did not end up as a second copy beside it.
  const moved = countRows({ from_ref: DOCTOR, to_ref: HUDSON, rel_type: 'KNOWS' });
  ok('8b. the tie to Mrs. Hudson moved onto the canonical name', moved === 1, `rows=${moved}`);
  const selfLoops = listCharacterRelationships().filter(({ fromRef, toRef }) => fromRef === toRef).length;
  ok(
    '8c. ★ THE SELF-EDGE COLLAPSED: a man is not his own acquaintance, and no self-loop was written',
    selfLoops === 0 && rowsDeleted >= 1,
    `selfLoops=${selfLoops}, rowsDeleted=${rowsDeleted}`,
  );
  // Exactly one is expected because the tool's earlier write of this tie recorded no fact, which
  // leaves only the seeded one to arrive here.
  const followed = tieFacts(DOCTOR, HUDSON, 'KNOWS').length;
  ok(
    '8d. relationship PROVENANCE followed the 3-part ref (a bare-name rewrite matches ZERO of these)',
    followed === 1,
    `facts at the rewritten ref = ${followed}`,
  );

  const { rowsRestored } = rollbackMerges('smoke-run');
  // Both seeded rows start from Watson, so the two must be found under from_ref again, including
  // the one the merge had deleted.
  const back = countRows({ from_ref: 'Watson' });
  ok(
    '9. ROLLBACK restores both rows onto the loser — including the collapsed self-edge',
    back === 2,
    `rows on 'Watson' = ${back}, restored=${rowsRestored}`,
  );
  const returned = tieFacts('Watson', HUDSON, 'KNOWS').length;
  ok('9b. …and the relationship fact returns to its original 3-part ref', returned === 1, `facts=${returned}`);
}

const OPTIONS: SelfCheckOptions = {
  name: 'RELATIONSHIP_DURABILITY',
  banner: 'RELATIONSHIP_DURABILITY smoke — the edge a human types, made to survive the night (20-02)',
  closing: {
    ...CLOSINGS.allPassed,
    failed: ({ name, failed, labels }) => withList(`\n${name}: ${failed} FAILED of ~20`, labels),
  },
};

/** Proves that a tie lives in the series and not only in the graph: through an upgrade, a restart and a merge. */
export const runRelationshipDurabilitySmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, async (recorder) => {
    // Comes first and outside the empty series below, because it needs a database in the old
    // shape.
    await checkUpgrade(recorder);
    await withEmptySeries(() =>
      withGraph(async (graph) => {
        await checkDurableWrite(recorder, graph);
        // A new graph over the same series stands for a restart: SQLite keeps its rows and the
        // graph has lost its edges. The dangling check gets another new graph for the same reason.
        await withGraph((fresh) => checkRestart(recorder, fresh));
        await withGraph((fresh) => checkDanglingEnd(recorder, fresh));
        await checkLaterWrites(recorder, graph);
        checkTripleRef(recorder);
        // Runs last, since it counts on the tool's tie from checkLaterWrites and on the characters
        // seeded at the start.
        checkMerge(recorder);
      }),
    );
  });
