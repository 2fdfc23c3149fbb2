/*
 * Renames a character in a small seeded series and asks the database, site by site, whether the
 * references went along. One table of counts for the old name, taken before anything changes, is
 * the yardstick: after the rename the new name must match it and the old one must count nothing,
 * and after a rollback the old name must match it again. The steps run in one fixed order on the
 * same rows, since each starts from the state the last one left. The final step damages the ledger
 * on purpose, to show that the orphan check can fail.
 */
import { isDeepStrictEqual } from 'node:util';
import { getRawDatabase } from '../../../db/database';
import { insertRow } from '../../../db/queries/identity/tableRows';
import { getCharacterProfile, upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertCharacterRelationship } from '../../../db/queries/records/characters/characterRelationships';
import { rollbackMerges } from '../../../services/identity/identityMerge';
import { renameSubject } from '../../../services/identity/rename';
import { CLOSINGS, withList } from '../../kit/closings';
import { refusalOf } from '../../kit/failures';
import { type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import {
  addCitation,
  addFact,
  addPin,
  addStamp,
  count,
  danglingCitations,
  factsOf,
  isEverywhere,
  isNowhere,
  searchEntriesOf,
  stampsOf,
} from '../namedRows';

/**
 * Puts Bob into each kind of place that `referencesTo` counts: plain columns, JSON lists, the
 * joined `Bob|Carol|KNOWS` reference and the prefixed `Character:Bob`. A new kind of reference
 * needs a row here as well as a counter there. The four profiles are the total that check 1b
 * expects.
 */
function seed(): void {
  upsertCharacterProfile({ name: 'Bob', role: 'detective', fullName: 'Robert Bobson' });
  for (const name of ['Alice', 'Carol', 'Dave']) upsertCharacterProfile({ name });
  addFact('bf1', 'character', 'Bob', 'fatalFlaw', 'pride');
  addCitation('be1', 'bf1', 'his pride');
  upsertCharacterRelationship('Bob', 'Carol', 'KNOWS', { relation: 'acquaintance' });
  // Bob stands second here and first in the tie above, so a rename that followed just one of the
  // two columns would leave a row behind.
  upsertCharacterRelationship('Dave', 'Bob', 'FRIEND_OF', { relation: 'old friend' });
  addFact('bf2', 'relationship', 'Bob|Carol|KNOWS', 'relation', 'acquaintance', 'authored');
  addCitation('be2', 'bf2', 'they were acquainted');
  insertRow('scene_profiles', { name: 'Scene One', participants: '["Bob","Carol"]' });
  insertRow('prop_profiles', { name: 'Pipe', owner: 'Bob', associated_characters: '["Bob","Carol"]' });
  insertRow('secret_profiles', { name: 'The Secret', keeper: 'Bob', known_by: '["Bob"]' });
  addStamp('ep1', 'character', 'Bob');
  addPin('ev1', 'character_secret', 'Bob');
  insertRow('graph_layout', { node_id: 'Character:Bob', x: 1, y: 2 });
}

/** Counted column by column, so that a name which moved in one column of a row and stayed in another shows. */
const referencesTo = (name: string) => ({
  facts: factsOf('character', name),
  tieFacts: factsOf('relationship', `${name}|Carol|KNOWS`),
  ties: count('character_relationships WHERE ? IN (from_ref, to_ref)', name),
  stamps: stampsOf('character', name),
  pins: count('event_annotations WHERE ref = ?', name),
  positions: count('graph_layout WHERE node_id = ?', `Character:${name}`),
  scenes: count('scene_profiles WHERE instr(participants, ?)', name),
  owned: count('prop_profiles WHERE owner = ?', name),
  associated: count('prop_profiles WHERE instr(associated_characters, ?)', name),
  kept: count('secret_profiles WHERE keeper = ?', name),
  known: count('secret_profiles WHERE instr(known_by, ?)', name),
});

const profiles = (name: string): number => count('character_profiles WHERE name = ?', name);
const indexed = (name: string): number => searchEntriesOf('character_profile', name);
/**
 * Counted over the whole series whatever the name, so a row that vanished instead of moving shows
 * up as a smaller total.
 */
const totals = () => ({ facts: count('bible_facts'), citations: count('bible_fact_evidence') });

function check({ ok }: Recorder): void {
  seed();
  const [baseline, before] = [referencesTo('Bob'), totals()];
  // Compares count by count, not as a sum, so a reference lost at one site cannot be made up for
  // by an extra one at another.
  const holdsAll = (name: string) => isDeepStrictEqual(referencesTo(name), baseline);
  // Guards the checks below: a site that held nothing for Bob would count zero after the rename
  // too, and would prove nothing.
  ok('0. BASELINE: the old name genuinely holds references across the sites', isEverywhere(baseline), baseline);

  ok('1. renaming onto an existing name THROWS', refusalOf(() => renameSubject('character', 'Bob', 'Alice')) !== '');
  // Four profiles are Bob, Alice, Carol and Dave. A fifth would mean that the refused rename had
  // already added a row before it stopped.
  ok(
    '1b. …and writes NOTHING — Bob keeps every ref, Alice is untouched, no seed row minted',
    holdsAll('Bob') && profiles('Alice') === 1 && count('character_profiles') === 4,
    referencesTo('Bob'),
  );

  // The run id is the handle by which the rollback below finds this rename.
  const { runId } = renameSubject('character', 'Bob', 'Robert');
  const [residue, robert] = [referencesTo('Bob'), getCharacterProfile('Robert')];
  ok('2. ZERO rows reference the old name across ALL sites (asserted BY QUERY)', isNowhere(residue), residue);
  ok(
    '2b. the profile row was RENAMED with its columns intact',
    profiles('Bob') === 0 && robert?.role === 'detective' && robert.fullName === 'Robert Bobson',
    robert?.role,
  );
  ok(
    '2c. every shape landed under the new name — scalar, relationship rows + triple fact, json-arrays, prefixed',
    holdsAll('Robert'),
    'a site did not follow the rename',
  );
  // Equal totals alone would miss a citation that outlived its fact while another fact took the
  // count, so dangling citations are asked for separately.
  ok(
    '2d. facts + citations PRESERVED — 0 cascaded, 0 lost (a rename moves, never deletes)',
    isDeepStrictEqual(totals(), before) && danglingCitations() === 0,
    { before, after: totals() },
  );
  // The search index is counted by itself because `referencesTo` does not look at it.
  ok(
    '2e. the derived FTS row followed too (old name gone, new name present)',
    indexed('Bob') === 0 && indexed('Robert') === 1,
    'search_index did not follow the rename',
  );

  rollbackMerges(runId);
  ok(
    '3. rollback restores the pre-state EXACTLY — Bob back with every ref, facts + citations whole',
    holdsAll('Bob') && profiles('Bob') === 1 && isDeepStrictEqual(totals(), before),
    { baseline, now: referencesTo('Bob') },
  );
  ok(
    '3b. ★ NO ORPHAN — the seeded new name is gone from the profile table AND the FTS index',
    profiles('Robert') === 0 && indexed('Robert') === 0,
    profiles('Robert'),
  );

  // The same rename can be made again because the rollback took Robert away. Had his profile
  // stayed, this would be a rename onto an existing name, which check 1 expects to be refused.
  const again = renameSubject('character', 'Bob', 'Robert');
  // Takes one key out of the stored payload of this run and leaves the rest, so the rollback
  // differs from the first in that key alone.
  getRawDatabase()
    .prepare(
      "UPDATE identity_merges SET payload_json = json_remove(payload_json, '$.seededCanonical') WHERE run_id = ?",
    )
    .run(again.runId);
  // Bob comes back as before, but Robert now stays beside him: one profile each, where check 3b
  // found none for Robert.
  rollbackMerges(again.runId);
  ok(
    '4. ★ NON-VACUITY: without `seededCanonical`, the same rollback LEAVES the orphan (the guarded delete is load-bearing)',
    profiles('Robert') === 1 && profiles('Bob') === 1,
    profiles('Robert'),
  );
}

const OPTIONS: SelfCheckOptions = {
  name: 'RENAME_FANOUT',
  banner: 'RENAME_FANOUT smoke — the editor rename that actually renames, fanned out (20-12)',
  closing: {
    ...CLOSINGS.allPassed,
    failed: ({ name, failed, labels }) => withList(`\n${name}: ${failed} FAILED of ~10`, labels),
  },
};

export const runRenameFanoutSmoke = (): Promise<0 | 1> =>
  selfCheck(OPTIONS, (recorder) => withEmptySeries(() => check(recorder)));
