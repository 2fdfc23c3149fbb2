import { afterEach, beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../src/main/db/database';
import { insertRowIfFree, valuesOf } from '../../../src/main/db/queries/identity/tableRows';
import { changesSince, snapshotSeries } from '../../../src/main/runs/identity/seriesRows';
import { rebuildGraphReplacingAll } from '../../../src/main/services/series/GraphRebuilder';
import { PARTICIPANT_KIND, PROFILE_TABLE } from '../../../src/shared/identity/nameSites';
import { MERGE_SUBJECT_KINDS, type MergeSubjectKind } from '../../../src/shared/types/identity';
import type { TableRow } from '../../../src/shared/types/identityLedger';
import { openHandlerContext } from './handlerContext';
import { ask, leftByUndo } from './identityKit';

/** Every kind has records under the first of these, so an act that strays into another kind shows. */
const NAMES = [
  'Al',
  'al',
  'Al|Bo',
  'Bo',
  'Dr. "Bones" Hale',
  "O'Neil \\ 100%",
  'A_',
  '🦊 Лиса',
  '__proto__',
  '林/Al',
  '$&: %',
];
const RECORDED = 7;
const ACTS = 10;

function dice(seed: number) {
  let state = seed;
  const roll = (sides: number): number => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
  const pick = <T>(list: readonly T[]): T => list[roll(list.length)] as T;
  return { roll, pick, some: <T>(list: readonly T[]): T[] => list.filter(() => roll(3) === 0) };
}
type Dice = ReturnType<typeof dice>;

function seedSeries({ roll, pick, some }: Dice): void {
  let ids = 0;
  const id = () => `row-${++ids}`;
  const add = insertRowIfFree;
  const recorded = NAMES.slice(0, RECORDED);
  const name = () => pick(recorded);
  const list = () => JSON.stringify(some(NAMES));
  const knower = () => ({
    ...{ id: id(), knower_kind: 'character', knower_ref: name(), event_kind: 'exposed' },
    ...{ position_rung: 'authored', source: 'authored', asserted_by: 'human' },
  });
  function addFact(subject_kind: string, subject_ref: string, field: string): void {
    const fact_id = id();
    if (
      !add('bible_facts', { id: fact_id, subject_kind, subject_ref, field, asserted_value: id(), origin: 'revealed' })
    )
      return;
    add('bible_fact_evidence', { id: id(), fact_id, document_id: 'doc', quote: id(), char_start: 0, char_end: 5 });
    if (roll(2)) add('fact_disclosures', { fact_id, ...knower() });
  }
  const described = (row: TableRow): TableRow => ({ ...row, aliases: list(), in_canon: Number(roll(5) > 0) });

  for (const ref of recorded) {
    add('character_profiles', described({ name: ref, role: pick(['', 'pilot', 'spy']), age: pick(['', '29']) }));
    add('location_profiles', described({ name: ref, description: pick(['', 'cold', 'damp']) }));
    const held = { owner: name(), last_known_location: name(), associated_characters: list() };
    add('prop_profiles', described({ name: ref, description: pick(['', 'tin', 'gold']), ...held }));
    add('secret_profiles', { name: id(), keeper: name(), known_by: list(), kept_from: list() });
    add('scene_profiles', { name: id(), setting: name(), participants: list(), mentioned: list() });
    add('story_events', { id: ref, title: id(), seq_index: ids });
    for (const node of [`Character:${ref}`, `Location:${ref}`, `SubLocation:${name()}/hall`]) {
      add('graph_layout', { node_id: node, layout: pick(['force', 'tree']), x: ids, y: 0 });
    }
    for (const skill_name of some(['knots', 'maps|charts'])) {
      add('character_skills', { char_ref: ref, skill_name });
      addFact('skill', `${ref}|${skill_name}`, 'level');
    }
    for (const other of some(recorded).filter((other) => other !== ref)) {
      add('character_relationships', { from_ref: ref, to_ref: other, rel_type: 'KNOWS' });
      addFact('relationship', `${ref}|${other}|KNOWS`, 'since');
      add('location_containments', { child_ref: ref, parent_ref: other, status: 'within' });
      addFact('containment', `${ref}|${other}`, 'status');
    }
  }
  for (const kind of [...MERGE_SUBJECT_KINDS, 'persona']) {
    const [ref_a = '', ref_b = ''] = [name(), name()].sort();
    if (ref_a === ref_b) continue;
    add('entity_variants', { kind, ref_a, ref_b, linked_by: 'human' });
    add('entity_variant_disclosures', { kind, ref_a, ref_b, ...knower() });
    for (const ref of some(recorded)) add('entity_variant_reasons', { kind, ref, reason: id(), recorded_by: 'human' });
  }
  for (const kind of MERGE_SUBJECT_KINDS) {
    for (const ref of NAMES) {
      for (const field of some(['description', 'origin', 'role'])) addFact(kind, ref, field);
      for (const event_id of some(recorded)) {
        add('event_participants', { id: id(), event_id, entity_kind: PARTICIPANT_KIND[kind], entity_ref: ref });
      }
      add('event_annotations', { event_id: name(), kind: pick(['character_secret', 'prop_function']), ref });
      if (roll(3) > 0) continue;
      add('entity_images', { id: id(), kind, ref, file_name: `${id()}.png`, added_by: 'human' });
      const finding = { finding_kind: 'travel', finding_id: `travel|${kind}:${ref}|e1`, dismissed_by: 'human' };
      add('finding_dismissals', { id: id(), ...finding, subject_kind: kind, subject_ref: ref });
    }
  }
}

const recordsOf = (kind: MergeSubjectKind) => (valuesOf(PROFILE_TABLE[kind], 'name') as string[]).sort();
const RENAMES = {
  character: 'writing:renameCharacter',
  location: 'writing:renameLocation',
  prop: 'writing:renameProp',
} as const;

/** One act, named for a failure's message, which answers the id of its run. */
function chooseAct({ roll, pick, some }: Dice, kind: MergeSubjectKind): [string, () => Promise<string>] {
  const records = recordsOf(kind);
  const [one, another] = [pick(records), pick(records)];
  const [free, any] = [pick(NAMES.filter((name) => !records.includes(name))), pick(NAMES)];
  const columns = some(['aliases', kind === 'character' ? 'role' : 'description']);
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
  const tiesWithoutFact = getRawDatabase().prepare(
    `SELECT from_ref, to_ref FROM character_relationships
     WHERE from_ref || '|' || to_ref || '|KNOWS' NOT IN (SELECT subject_ref FROM bible_facts)`,
  );
  expect(tiesWithoutFact.all(), what).toEqual([]);
}

test.each([1, 2, 3])(
  'each undo of random acts on awkward names leaves the rows as before the act (seed %i)',
  async (seed) => {
    const random = dice(Math.imul(seed, 2_654_435_761));
    seedSeries(random);
    await rebuildGraphReplacingAll(context.graphClient);
    const favourite = MERGE_SUBJECT_KINDS[seed % 3] as MergeSubjectKind;
    const done: { what: string; runId: string; before: string[] }[] = [];
    const story = () => done.map(({ what }) => what).join('\n');

    while (done.length < ACTS) {
      const kind = random.pick([favourite, favourite, ...MERGE_SUBJECT_KINDS]);
      if (recordsOf(kind).length < 2) continue;
      const [what, act] = chooseAct(random, kind);
      const before = snapshotSeries();
      const runId = await act().catch((failure: Error) => {
        expect(failure.message, `${story()}\n${what}`).toMatch(REFUSALS);
        expect(changesSince(before), what).toEqual([]);
      });
      if (!runId) continue;
      done.push({ what: `${kind}: ${what}`, runId, before });
      await expectInStep(story());
    }

    for (const { what, runId, before } of done.toReversed()) {
      await ask('identity:rollbackRun', { runId });
      expect(leftByUndo(before), `${story()}\nundoing ${what}`).toEqual([]);
      await expectInStep(`undoing ${what}`);
    }
  },
  120_000,
);
