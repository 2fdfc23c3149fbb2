/*
 * Fills a series with rows for the merge checks and reads single values and counts back from it.
 * The readers reduce a row to plain text or a number, so checks can compare them directly. The
 * seeded rows depend on each other: fact counts decide which name survives, and shared events,
 * parents and columns produce the collisions that the checks expect, so changing a row can change
 * several results.
 */
import { decodeStrings } from '../../../../../shared/common/storedValues';
import { countRowsOf, rowOf } from '../../../../db/queries/identity/tableRows';
import { addFacts, addRows } from '../../seriesRows';

/**
 * A missing row, a null and an empty column all read as '', so this can't tell whether a record
 * exists.
 */
export const colOf = (name: string, column: string): string =>
  String(rowOf('character_profiles', { name })?.[column] ?? '');

export const aliasesOf = (name: string): string[] => decodeStrings(colOf(name, 'aliases'));

export const evCount = (axis: string): number => countRowsOf('entity_variants', { kind: axis });

export const stampCount = (name: string): number =>
  countRowsOf('event_participants', { entity_kind: 'character', entity_ref: name });

export const addCharacter = (name: string, occupation = '', role = ''): void =>
  addRows('character_profiles', 'name occupation role', [[name, occupation, role]]);

export const addEvent = (id: string, title: string, seqIndex: number): void =>
  addRows('story_events', 'id title seq_index', [[id, title, seqIndex]]);

export const addStamp = (id: string, eventId: string, name: string): void =>
  addRows('event_participants', 'id event_id entity_kind entity_ref', [[id, eventId, 'character', name]]);

/**
 * Order is ignored but repeats count: two equal names don't match one. The given names are copied
 * before sorting; expected is an array made for this call, so it can be sorted in place.
 */
export const sameNames = (names: readonly string[], ...expected: string[]): boolean =>
  JSON.stringify([...names].sort()) === JSON.stringify(expected.sort());

export const BEDROOM = "Miss Pargit's Bedroom";

/** A group of every class, and a place whose merge would put it inside itself. */
export function seed(): void {
  // These two differ in case alone. Both have a role, which makes a conflict, while the empty
  // occupation of the second makes none.
  addCharacter('Maude Pryce', 'opera singer', 'adventuress');
  addCharacter('maude pryce', '', 'contralto');
  addCharacter('Tilda Rowse', 'heiress');
  addCharacter('Tilda Rowse (Lady St. Oswyn)', '', 'bride');
  addCharacter('Tilda Rowse (Mrs. Tennick)');
  addCharacter('Dr. Ruddle', 'physician');
  addCharacter('Dr. John H. Ruddle', '', 'chronicler');
  // No facts are seeded for these names, so the two case variants tie and the order of the names
  // has to decide.
  addCharacter('Lambert Keeble', 'lawyer');
  addCharacter('lambert keeble');
  addCharacter('Lambert Keeble (lawyer)');
  // The bare name fits more than one of the longer ones, so the group must be refused rather than
  // merged.
  for (const name of ['Mary', 'Mary Ingles', 'Mary Blackwater', 'Mary (niece)']) addCharacter(name);
  addRows('location_profiles', 'name description', [
    ['Wexby Gorst', 'A manor of grey stone.'],
    ['wexby gorst', ''],
    [BEDROOM, 'The middle room of the wing.'],
    ['Lomax Street', ''],
    ['Oxford Street', ''],
  ]);
  // The ids after the value are the fact's citations. 'Maude Pryce' has three facts against two
  // for 'maude pryce', so she survives; each has two citations for occupation, which makes four
  // after the merge.
  addFacts([
    ['f-win-occ', 'character', 'Maude Pryce', 'occupation', 'opera singer', 'e1', 'e2'],
    ['f-win-age', 'character', 'Maude Pryce', 'age', '27', 'e3'],
    ['f-win-build', 'character', 'Maude Pryce', 'build', 'tall and slight', 'e11'],
    ['f-lose-occ', 'character', 'maude pryce', 'occupation', 'contralto', 'e4', 'e5'],
    ['f-lose-role', 'character', 'maude pryce', 'role', 'contralto', 'e6'],
    ['f-h1-psy', 'character', 'Tilda Rowse (Lady St. Oswyn)', 'psychology', 'wilful', 'e12'],
    ['f-h2-psy', 'character', 'Tilda Rowse (Mrs. Tennick)', 'psychology', 'loyal', 'e13'],
    ['f-loc-win', 'location', 'Wexby Gorst', 'description', 'grey stone', 'e7'],
    ['f-loc-win2', 'location', 'Wexby Gorst', 'atmosphere', 'ruinous', 'e8'],
    ['f-loc-lose', 'location', 'wexby gorst', 'mood', 'menacing', 'e9'],
    ['f-cont', 'containment', `${BEDROOM}|wexby gorst`, 'status', 'within', 'e10'],
  ]);
  // Once both spellings are one, the first two rows say the same thing and the third puts the
  // place inside itself, so one row should remain.
  addRows('location_containments', 'child_ref parent_ref', [
    [BEDROOM, 'wexby gorst'],
    [BEDROOM, 'Wexby Gorst'],
    ['wexby gorst', 'Wexby Gorst'],
  ]);
  addEvent('ev-1', 'The recital', 1);
  // Both spellings are stamped on the same event, so a merge has to fold the two stamps into one.
  addStamp('p1', 'ev-1', 'Maude Pryce');
  addStamp('p2', 'ev-1', 'maude pryce');
  addRows('map_places', 'id name place_kind position_source', [['mp-1', 'wexby gorst', 'landmark', 'derived']]);
}
