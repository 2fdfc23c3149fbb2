/*
 * Plays random renames, merges, absorptions, disownings, promotions and decisions on one tangled
 * series, then takes them back and checks that nothing stays behind. A snapshot of the rows is
 * taken before an act and kept with the id of its run. The undos go from the last act to the
 * first, because a snapshot also holds what the earlier acts did. After an accepted act, and after
 * an undo, the search index, the graph and the facts behind relationships have to agree with the
 * tables.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { valuesOf } from '../../../src/main/db/queries/identity/tableRows';
import { changesSince, snapshotSeries } from '../../../src/main/runs/identity/seriesRows';
import { rebuildGraphReplacingAll } from '../../../src/main/services/series/GraphRebuilder';
import { PROFILE_TABLE } from '../../../src/shared/identity/nameSites';
import { MERGE_SUBJECT_KINDS, type MergeSubjectKind } from '../../../src/shared/types/identity/identity';
import {
  AWKWARD_NAMES,
  type Dice,
  dice,
  fillTangledSeries,
  UNRECORDED_NAMES,
} from '../services/identity/tangledSeries';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';
import { leftByUndo } from './identityKit';

const NAMES = [...AWKWARD_NAMES, ...UNRECORDED_NAMES];
const ACTS = 10;

/**
 * Sorted, so that a draw does not hang on the order of the rows, and so that expectInStep can
 * compare it with other sorted lists.
 */
const recordsOf = (kind: MergeSubjectKind) => (valuesOf(PROFILE_TABLE[kind], 'name') as string[]).sort();
const RENAMES = {
  character: 'writing:renameCharacter',
  location: 'writing:renameLocation',
  prop: 'writing:renameProp',
} as const;

/** One act, named for a failure's message, which answers the id of its run. */
function chooseAct({ roll, pick, some }: Dice, kind: MergeSubjectKind): [string, () => Promise<string>] {
  const records = recordsOf(kind);
  // Both come from the same list and may be the same name, so an act can be aimed at its own
  // subject.
  const [one, another] = [pick(records), pick(records)];
  const [free, any] = [pick(NAMES.filter((name) => !records.includes(name))), pick(NAMES)];
  const columns = some(['aliases', kind === 'character' ? 'role' : 'description']);
  // The name to absorb may be a record, an unused name or the keeper itself. Columns to prefer are
  // given only when it names a record, since otherwise there is no row to take them from.
  const absorb = { keep: one, absorb: any, name: pick([one, any]), prefer: records.includes(any) ? columns : [] };
  const disown = { disown: one, reason: 'nobody', ...(roll(2) ? { keep: another, take: columns } : {}) };
  const group = { subjectKind: kind, canonicalRef: another, losingRefs: some(records) };
  return pick<[string, () => Promise<string>]>([
    [`rename ${one} → ${free}`, async () => (await ask(RENAMES[kind], one, free)).renamed.runId],
    [`merge ${one} → ${another}`, async () => (await ask('writing:mergeSubject', kind, one, another)).merged.runId],
    [`absorb ${JSON.stringify(absorb)}`, async () => (await ask('writing:absorbSubject', kind, absorb)).absorbed.runId],
    [`disown ${JSON.stringify(disown)}`, async () => (await ask('writing:disownSubject', kind, disown)).disowned.runId],
    [
      `promote ${one} → ${free}`,
      async () => (await ask('writing:promoteAlias', kind, { name: one, alias: free })).promoted.runId,
    ],
    [
      `decide ${JSON.stringify(group)}`,
      async () => (await ask('identity:decide', { verdict: 'merge', identityClass: 'near-name', ...group })).runId,
    ],
  ]);
}

/**
 * A failure with any other message fails the test, so that a crash does not pass for a refusal.
 */
const REFUSALS = /itself|VARIANTS|PERSONAS|is not one of/;

let context: Awaited<ReturnType<typeof openHandlerContext>>;
beforeEach(async () => {
  context = await openHandlerContext();
  await ask('series:create', { name: 'The Salt Road' });
});
afterEach(() => context.close());

async function expectInStep(what: string): Promise<void> {
  for (const kind of MERGE_SUBJECT_KINDS) {
    const indexed = valuesOf('search_index', 'entity_key', {
      entity_type: kind === 'location' ? kind : `${kind}_profile`,
    });
    const label = { character: 'Character', location: 'Location', prop: 'Prop' }[kind];
    const nodes = await context.graphClient.query(`MATCH (record:${label}) RETURN record.name AS name`);
    expect([indexed.sort(), nodes.map(({ name }) => name).sort()], what).toEqual([recordsOf(kind), recordsOf(kind)]);
  }
  // A tie from A to B needs a fact whose subject is "A|B|KNOWS".
  const tiesWithoutFact = getRawDatabase().prepare(
    `SELECT from_ref, to_ref FROM character_relationships
     WHERE from_ref || '|' || to_ref || '|KNOWS' NOT IN (SELECT subject_ref FROM bible_facts)`,
  );
  expect(tiesWithoutFact.all(), what).toEqual([]);
}

test.each([1, 2, 3])(
  'each undo of random acts on awkward names leaves the rows as before the act (seed %i)',
  async (seed) => {
    const random = dice(seed);
    fillTangledSeries(random, 20, NAMES);
    await rebuildGraphReplacingAll(context.graphClient);
    // Seeds 1, 2 and 3 give the places 1, 2 and 0, so each seed favours a different kind.
    const favourite = MERGE_SUBJECT_KINDS[seed % 3] as MergeSubjectKind;
    const done: { what: string; runId: string; before: string[] }[] = [];
    const story = () => done.map(({ what }) => what).join('\n');

    while (done.length < ACTS) {
      const kind = random.pick([favourite, favourite, ...MERGE_SUBJECT_KINDS]);
      // Merges use records up, and most acts need a pair, so another kind is drawn instead.
      if (recordsOf(kind).length < 2) continue;
      const [what, act] = chooseAct(random, kind);
      const before = snapshotSeries();
      // A refusal must leave the rows untouched. The catch then answers undefined, and the act is
      // not counted towards ACTS.
      const runId = await act().catch((failure: Error) => {
        expect(failure.message, `${story()}\n${what}`).toMatch(REFUSALS);
        expect(changesSince(before), what).toEqual([]);
      });
      if (!runId) continue;
      done.push({ what: `${kind}: ${what}`, runId, before });
      await expectInStep(story());
    }

    // The list is reversed as a copy, because story() still tells the acts in the order they were
    // done.
    for (const { what, runId, before } of done.toReversed()) {
      await ask('identity:rollbackRun', { runId });
      expect(leftByUndo(before), `${story()}\nundoing ${what}`).toEqual([]);
      await expectInStep(`undoing ${what}`);
    }
  },
  120_000,
);
