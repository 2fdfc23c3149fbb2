/*
 * Finds names the bible lacks and makes blank records for them. `mintsFor` only decides and writes
 * nothing, so that a preview can show its answer, while `mintOneRows` makes a single record and
 * leaves it to its caller to group several into one noted write. `mintMissingCharacters` does both
 * steps for a list of people.
 */
import { blankLocation, EMPTY_CHARACTER } from '../../../../shared/records/blankRecords';
import type { MoverKind } from '../../../../shared/types/map/movement';
import type { PlaceDropMint } from '../../../../shared/types/map/placeDrop';
import { SUBJECT_ROWS } from '../../../db/queries/facts/subjectRows';
import { recordAuthoredWrite } from '../../facts/authoredWrites';
import type { GraphClient } from '../../graph/GraphClient';
import { createdWrite } from '../../history/notedWrites';
import { createCharacterRows } from '../../records/characters/characters';
import { createLocationRows } from '../../records/locationGraph';
import { knownEntityNames } from '../timelineGraph';

/** Blank records for the names that an event is to hold and the bible lacks. A prop is never made in this way. */

export function mintsFor(place: string, moverKind: MoverKind, mover: string): PlaceDropMint[] {
  // The place comes first, then the mover if it is a character. With a known place and an unknown
  // character one record is left to make; with both known, none.
  const names = knownEntityNames();
  const mints: PlaceDropMint[] = [{ kind: 'location', name: place }];
  if (moverKind === 'character') mints.push({ kind: 'character', name: mover });
  return mints.filter(({ kind, name }) => !names[kind].has(name));
}

export function mintOneRows(graph: GraphClient, { kind, name }: PlaceDropMint): void {
  if (kind === 'location') createLocationRows(graph, blankLocation(name));
  else createCharacterRows(graph, { ...EMPTY_CHARACTER, name });
  // Looked up after the creation, since there was no row before it. If none is found, no authored
  // write is recorded.
  const row = SUBJECT_ROWS[kind]?.(name);
  if (row) recordAuthoredWrite(kind, name, row, row, 'human');
}

/** Answers the names that were made. */
export const mintMissingCharacters = (graph: GraphClient, names: readonly string[]): Promise<string[]> =>
  createdWrite(['character'], 'map', () => {
    const people = knownEntityNames().character;
    // Trimmed before duplicates go, so " Ann" and "Ann" become one record. Blank and known names
    // drop out, and an empty list may remain.
    const missing = [...new Set(names.map((name) => name.trim()))].filter((name) => name !== '' && !people.has(name));
    for (const name of missing) mintOneRows(graph, { kind: 'character', name });
    return missing;
  });
