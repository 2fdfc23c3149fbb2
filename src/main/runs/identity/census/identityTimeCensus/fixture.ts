/*
 * Seeds a small series in which each group of names shows one case of the time census: names worn
 * one after the other, names that overlap, names without stamps, and names known only from cited
 * facts. The constants hold the data, and `seed` writes the characters, events, stamps and single
 * rows before `seedCitations` adds the scenes, facts and evidence. The numbers are chosen
 * together, since the checks depend on which citation falls in which scene.
 */
import { setProfileColumn } from '../../../../db/queries/identity/profileRows';
import { insertRow } from '../../../../db/queries/identity/tableRows';
import { addStamp } from '../../namedRows';
import { addRows } from '../../seriesRows';

/**
 * Each label is the first name with 'Grp' after it, which is how the checks look a group up.
 */
export const FIXTURE_GROUPS =
  'AlphaGrp=Alpha|Alpha Beta;DeltaGrp=Delta|Delta Echo;ZetaGrp=Zeta|Zeta Theta;GhostGrp=Ghost;SigmaGrp=Sigma|Sigma Tau;IotaGrp=Iota|Iota Kappa;OmegaGrp=Omega|Omega Psi';

/**
 * Put before a scene's key to make the id of its event, as in 'derived:sceneprofile:inner'. The
 * checks build the same ids from it.
 */
export const SCENE_EVENT = 'derived:sceneprofile:';

/**
 * In the order name, age, role, build, occupation, moral_code. Empty strings hold a place, so that
 * Sigma's 'gardener' lands under occupation and not under age.
 */
const CHARACTERS = [
  ['Alpha', '38 years old', 'protagonist', 'slender', 'gardener', 'the errand first'],
  ['Alpha Beta', 'nineteen', 'heir', 'stocky', 'gardener', 'the crown first'],
  ['Delta', '31 years old', 'companion'],
  ['Delta Echo', 'likely in his 30s or early 40s', 'companion'],
  ['Zeta', '', 'bystander'],
  ['Zeta Theta', '', 'bystander'],
  ['Sigma', '', 'companion', '', 'gardener', 'loyal'],
  ['Sigma Tau', '', 'companion', '', 'gardener and miller', 'none indicated'],
];

/**
 * Only the third value, the place in story order, decides the stamp ranges. The jump from 2 to 5
 * separates the two Alphas.
 */
const EVENTS = [
  ['e1', 'a departure', 1, 1, 'the year 3018', 'absolute_date'],
  ['e2', 'a crossing', 2, 2],
  ['e3', 'a naming', 5],
  ['e4', 'a crowning', 6],
];

/** The events in which each name takes part. */
const STAMPS = {
  Alpha: ['e1', 'e2'],
  'Alpha Beta': ['e3', 'e4'],
  Delta: ['e1', 'e3'],
  'Delta Echo': ['e2'],
  Ghost: ['e1'],
};

/**
 * The inner scene lies inside the outer one, and nothing covers the stretch between 1000 and 2000.
 * Their places in story order, 10 to 40, stay clear of the plain events at 1 to 6.
 */
const SCENES = [
  { key: 'outer', name: 'the outer stretch', synopsis: 'a long scene', from: 0, to: 1000, seq: 10 },
  { key: 'inner', name: 'the inner moment', synopsis: 'a short scene inside it', from: 400, to: 500, seq: 20 },
  { key: 'second', name: 'the second stretch', synopsis: 'a later scene', from: 2000, to: 2999, seq: 40 },
];

/**
 * `citedAt` holds start offsets in 'doc-1', each chosen for the scene it falls in: 450 lies in two
 * scenes, 1500 in none. None of these names but Zeta has a profile row, which a cited range does
 * not need.
 */
const FACTS = [
  { id: 'f-iota', ref: 'Iota', role: 'a companion', citedAt: [100, 200] },
  { id: 'f-iota-k', ref: 'Iota Kappa', role: 'a companion', citedAt: [2100, 2200, 2300] },
  { id: 'f-omega', ref: 'Omega', role: 'a rival', citedAt: [300, 2500] },
  { id: 'f-omega-p', ref: 'Omega Psi', role: 'a rival', citedAt: [450, 2600] },
  { id: 'f-zeta', ref: 'Zeta', role: 'a bystander', citedAt: [1500, 1600] },
];

function seedCitations(): void {
  // A scene without a document, offsets or an event. It adds a row to `scene_profiles` but must
  // not yield a span.
  insertRow('scene_profiles', { name: 'the ford', synopsis: 'a crossing' });
  for (const { key, name, synopsis, from, to, seq } of SCENES) {
    insertRow('scene_profiles', { name, synopsis, document_id: 'doc-1', char_start: from, char_end: to });
    insertRow('story_events', {
      id: SCENE_EVENT + key,
      title: name,
      seq_index: seq,
      occurred_kind: 'scene',
      occurred_ref: name,
    });
  }
  addRows(
    'bible_facts',
    'id subject_kind subject_ref field asserted_value origin confidence',
    FACTS.map(({ id, ref, role }) => [id, 'character', ref, 'role', role, 'revealed', 'high']),
  );
  // Flattened before numbering, so that the ids run from bfe1 to bfe11 across all facts. Numbering
  // within each fact would repeat bfe1.
  const citations = FACTS.flatMap(({ id, citedAt }) => citedAt.map((start) => ({ id, start })));
  addRows(
    'bible_fact_evidence',
    'id fact_id document_id quote char_start char_end',
    citations.map(({ id, start }, at) => [`bfe${at + 1}`, id, 'doc-1', 'a quoted passage', start, start + 10]),
  );
}

export function seed(): void {
  addRows('character_profiles', 'name age role build occupation moral_code', CHARACTERS);
  setProfileColumn('character', 'Alpha', 'speech_patterns', '["clipped, practical"]');
  setProfileColumn('character', 'Alpha Beta', 'speech_patterns', '["formal, deferential"]');
  addRows('story_events', 'id title seq_index reveal_chapter time_anchor anchor_kind', EVENTS);
  // One entry for each name and event, eight in all, so that the ids p1 to p8 stay distinct across
  // names.
  const stamps = Object.entries(STAMPS).flatMap(([name, events]) => events.map((event) => ({ name, event })));
  for (const [at, { name, event }] of stamps.entries()) addStamp(`p${at + 1}`, 'character', name, event);
  // Leaves `payoff_chapter` out on purpose: the check on unset payoffs rests on this row.
  insertRow('setup_payoffs', { setup: 'a sword', introduced: 'early', payoff: 'later' });
  insertRow('secret_profiles', { name: 'the heir', first_hinted: '', revelation: 'chapter nine' });
  insertRow('entity_variants', { kind: 'location', ref_a: 'A', ref_b: 'B', linked_by: 'tool' });
  seedCitations();
}
