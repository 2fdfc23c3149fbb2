import { makeClaimKey } from '../../../../src/main/db/queries/facts/citationReviewQueue';
import { insertRowIfFree, updateRows } from '../../../../src/main/db/queries/identity/tableRows';
import { addFacts } from '../../../../src/main/runs/identity/seriesRows';
import { PARTICIPANT_KIND, PROFILE_TABLE } from '../../../../src/shared/identity/nameSites';
import { MERGE_SUBJECT_KINDS } from '../../../../src/shared/types/identity/identity';

/** Each kind has a record of every name, so a merge that strays into another kind is seen. */
export const AWKWARD_NAMES = ['A', 'A|B', 'B|C', 'Dr. "Bones" \\ Hale', "O'N_il", '100%', '🜂 Ёлка', '__proto__', 'a'];

/** Names that no record has, though lists, facts and events hold them. */
export const UNRECORDED_NAMES = ['🦊 Лиса', '林/A', '$&: %'];

export interface Dice {
  roll(sides: number): number;
  pick<T>(list: readonly T[]): T;
  /** About a third of them. */
  some<T>(list: readonly T[]): T[];
}

export function dice(seed: number): Dice {
  let state = seed * 7919;
  function roll(sides: number): number {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  }
  const pick = <T>(list: readonly T[]) => list[roll(list.length)] as T;
  return { roll, pick, some: (list) => list.filter(() => roll(3) === 0) };
}

/** A small series in which these names stand in every place where a name can, often enough to collide. */
export function fillTangledSeries({ roll, pick, some }: Dice, rounds = 12, sharedAliases: string[] = []): void {
  let made = 0;
  const id = () => `id-${made++}`;
  const name = () => pick(AWKWARD_NAMES);
  const everyName = [...AWKWARD_NAMES, ...UNRECORDED_NAMES];
  const names = () => JSON.stringify(some(everyName));
  const two = () => [name(), name()].sort() as [string, string];
  const add = insertRowIfFree;
  const learnt = { event_kind: 'exposed', position_rung: 'authored', source: 'authored', asserted_by: 'human' };
  const knower = () => ({ id: id(), knower_kind: 'character', knower_ref: name(), ...learnt });
  const filed = new Set<string>();

  function addFact(subject_kind: string, subject_ref: string, field: string): void {
    const [fact_id, claim] = [id(), pick(['one', 'another'])];
    const claim_key = makeClaimKey('doc-1', subject_kind, subject_ref, field, claim);
    if (filed.has(subject_kind + subject_ref + field)) return;
    filed.add(subject_kind + subject_ref + field);
    addFacts([[fact_id, subject_kind, subject_ref, field, id(), id()]]);
    for (const _ of [1, 2]) add('fact_disclosures', { ...knower(), fact_id });
    const subject = { subject_kind, subject_ref, field };
    add('citation_review_queue', { id: id(), ...subject, fact_id, document_id: 'doc-1', claim, claim_key });
  }

  /** A fact that says what the record says follows it. */
  function state(kind: string, ref: string, field: string, value: string): void {
    if (value === '') return;
    filed.add(kind + ref + field);
    const fact = id();
    addFacts([[fact, kind, ref, field, value, id()]]);
    if (roll(2) === 0) updateRows('bible_facts', { id: fact }, { origin: 'authored', ratified: 1 });
  }

  for (const own of AWKWARD_NAMES) {
    const aliases = () => JSON.stringify([`${own} too`, ...some(sharedAliases)]);
    const common = () => ({ name: own, aliases: aliases(), in_canon: Math.sign(roll(5)) });
    const held = { owner: name(), current_holder: name(), last_known_location: name(), associated_characters: names() };
    const role = pick(['', 'pilot', 'spy']);
    add(PROFILE_TABLE.character, { ...common(), role });
    state('character', own, 'role', role);
    state('prop', own, 'owner', held.owner);
    state('prop', own, 'lastKnownLocation', held.last_known_location);
    add(PROFILE_TABLE.location, {
      ...common(),
      mood: pick(['', 'grim', 'calm']),
      description: pick(['', 'cold', 'damp']),
    });
    add(PROFILE_TABLE.prop, { ...common(), ...held, description: pick(['', 'tin', 'gold']) });
  }
  for (let round = 0; round < rounds; round += 1) {
    const event_id = `event-${round % 3}`;
    add('story_events', { id: event_id, seq_index: round });
    add('scene_profiles', { name: id(), setting: name(), participants: names(), mentioned: names() });
    const character_states = JSON.stringify(Object.fromEntries(some(everyName).map((one) => [one, id()])));
    add('chapter_states', { chapter_number: round, character_states });
    add('secret_profiles', { name: id(), keeper: name(), carrier: name(), known_by: names(), kept_from: names() });
    for (const kind of MERGE_SUBJECT_KINDS) {
      const subject = () => ({ id: id(), subject_kind: kind, subject_ref: pick(everyName) });
      const dismissed = subject();
      const finding = { finding_kind: 'travel', finding_id: `travel|${kind}:${name()}|${event_id}` };
      for (const ref of [name(), pick(everyName)]) addFact(kind, ref, pick(['role', 'mood']));
      add('record_saves', { ...subject(), snapshot: '{}', source: 'yours', saved_at: '2026-01-01' });
      add('superseded_records', { ...subject(), field: 'role', superseded_by: 'human' });
      add('finding_dismissals', { ...dismissed, ...finding, dismissed_by: 'human' });
      add('event_participants', {
        id: id(),
        event_id,
        entity_kind: PARTICIPANT_KIND[kind],
        entity_ref: pick(everyName),
      });
      add('entity_images', { id: id(), kind, ref: pick(everyName), file_name: id(), added_by: 'human' });
    }
    const [one, other] = [name(), name()];
    if (one !== other) {
      add('character_relationships', { from_ref: one, to_ref: other, rel_type: 'KNOWS', history: id() });
      addFact('relationship', `${one}|${other}|KNOWS`, 'history');
      add('location_containments', { child_ref: other, parent_ref: one });
      addFact('containment', `${other}|${one}`, 'status');
    }
    const skill = pick(['sailing', 'A', 'x|y']);
    add('character_skills', { char_ref: one, skill_name: skill, level: id() });
    addFact('skill', `${one}|${skill}`, 'level');

    const [kind, [ref_a, ref_b]] = [pick([...MERGE_SUBJECT_KINDS, 'persona']), two()];
    if (ref_a !== ref_b) {
      add('entity_variants', { kind, ref_a, ref_b, linked_by: 'human' });
      add('entity_variant_rulings', { kind, ref_a, ref_b, ruling: 'apart', reason: id(), ruled_by: 'human' });
      add('entity_variant_disclosures', { ...knower(), kind, ref_a, ref_b });
    }
    add('entity_variant_reasons', { kind, ref: name(), reason: id(), recorded_by: 'human' });
    const minted_json = JSON.stringify([{ kind: pick(MERGE_SUBJECT_KINDS), ref: name(), sourceRef: name() }]);
    add('variant_mints', { source_event_id: id(), mint_id: id(), variant_event_id: id(), minted_json, actor: 'human' });
    const pinned = ['character_secret', 'character_thread', 'location_lore', 'prop_function', 'prop_symbolism'];
    add('event_annotations', { event_id, kind: pick(pinned), ref: name() });
    const node_id = pick([
      `Character:${name()}`,
      `Location:${name()}`,
      `Prop:${name()}`,
      `SubLocation:${name()}/cellar`,
    ]);
    for (const layout of ['force', 'tree']) add('graph_layout', { node_id, layout, x: round + 0.5, y: 1 });
  }
}
