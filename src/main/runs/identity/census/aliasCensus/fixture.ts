/*
 * Fills the series in force with nine characters and a few places whose census result can be
 * worked out by hand. The rows come first, then the list-valued `speech_patterns`, then one event
 * with five stamps. The names take the shapes the census has to tell apart, and some stamps point
 * at a name that has no row.
 */
import { setProfileColumn } from '../../../../db/queries/identity/profileRows';
import { insertRow } from '../../../../db/queries/identity/tableRows';
import { addStamp } from '../../namedRows';
import { addRows } from '../../seriesRows';

/**
 * One comma, a stamp and no profile row: it must turn up as an unrowed place without being taken
 * for a list.
 */
export const HEDGE = 'A hedge by the road, after dark';
const INN = 'The Lantern Inn';

const COLUMNS = 'name role occupation build age core_motivation greatest_fear';
/**
 * Values follow the order of `COLUMNS`, and a short row gives only its first ones. The empty role
 * of 'Gamma Delta' keeps its later values in their columns.
 */
const CHARACTERS = [
  ['Alpha', 'protagonist', 'gardener', 'slender', '38 years old', 'to finish the errand', 'the dark'],
  ['Alpha Beta', 'heir', 'apprentice', 'stocky', 'nineteen', 'to finish the errand', 'the dark'],
  ['Gamma', 'minor'],
  ['Gamma Delta', '', 'courier', 'wiry', '24 years old', 'to be believed', 'the road'],
  ['Lambda Six (Alpha)', 'guard'],
  ['Delta Row (Epsilon)', 'stranger'],
  ['Zeta One, Eta Two, Theta Three', 'crowd'],
  ['Iota Four (as narrator)'],
  ['Kappa Five', 'innkeeper', 'publican'],
];

export function seed(): void {
  addRows('character_profiles', COLUMNS, CHARACTERS);
  setProfileColumn('character', 'Alpha', 'speech_patterns', '["clipped, practical"]');
  setProfileColumn('character', 'Alpha Beta', 'speech_patterns', '["formal, deferential"]');
  insertRow('story_events', { id: 'e1', title: 'a departure', seq_index: 1 });
  for (const [at, name] of ['Alpha', 'Gamma', 'Ghost'].entries()) addStamp(`p${at + 1}`, 'character', name, 'e1');
  insertRow('entity_variants', { kind: 'location', ref_a: 'A', ref_b: 'B', linked_by: 'tool' });
  insertRow('location_profiles', { name: INN });
  addStamp('p4', 'location', INN, 'e1');
  addStamp('p5', 'location', HEDGE, 'e1');
}
