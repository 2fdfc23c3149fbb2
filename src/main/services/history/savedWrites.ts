import type { HistoryKind, RecordSave, SavedForm, SaveSource } from '../../../shared/types/history';
import { hasSeries, inTransaction } from '../../db/database';
import { insertRecordSave, moveRecordSaves } from '../../db/queries/history/recordSaves';
import { recordExists, savedRowOf } from '../../db/queries/history/savedForms';
import { deleteEntityImage, listEntityImages } from '../../db/queries/pictures/entityImages';
import {
  deleteCharacterRelationship,
  listDurableRelationshipsFor,
} from '../../db/queries/records/characters/characterRelationships';
import { deleteCharacterSkill, listSkillsFor } from '../../db/queries/records/characters/characterSkills';
import { fieldsOf, recordSave } from './recordSave';
import { setAsideDeleted } from './setAside';

/**
 * Every write of a record that keeps a History goes through one of these: they look at the records before and after it
 * and write the entries that the difference calls for. A write that throws leaves no entry, one that changes nothing
 * neither. The write itself begins at once, before any wait.
 */

export type Write<T> = () => T | Promise<T>;

/** Writes the entries of one act, or none of them. */
export function inHistory(entries: () => void): void {
  if (hasSeries()) inTransaction(entries);
}

const formsOf = (kind: HistoryKind, refs: Iterable<string>): Map<string, SavedForm | null> =>
  new Map([...refs].map((ref) => [ref, savedRowOf(kind, ref)]));

/** Keeps what a write did to records beside its own, such as the other end of a tie. */
function recordOthers(kind: HistoryKind, others: Map<string, SavedForm | null>): void {
  for (const [ref, before] of others) {
    const after = before && savedRowOf(kind, ref);
    if (after) recordSave(kind, ref, before, after);
  }
}

export interface SavedWriteOptions {
  /** The name of the record after the write, when the write renames it. */
  refAfter?: string;
  source?: SaveSource;
  /** Records of the same kind that the write may change too. */
  alsoRefs?: Iterable<string>;
  method?: string;
}

/** The Save of one record. */
export async function savedWrite<T>(
  kind: HistoryKind,
  ref: string,
  write: Write<T>,
  { refAfter = ref, source = 'yours', alsoRefs = [], method }: SavedWriteOptions = {},
): Promise<T> {
  const own = new Set([ref, refAfter]);
  // Before the write, since a rename carries the record's own History to the new name.
  const setAside = source === 'restored' ? [] : [...own].map((name) => ({ name, marked: setAsideDeleted(kind, name) }));
  const others = formsOf(
    kind,
    [...alsoRefs].filter((other) => !own.has(other)),
  );
  const before = savedRowOf(kind, ref);
  const isTaken = refAfter !== ref && recordExists(kind, refAfter);
  try {
    const outcome = await write();
    inHistory(() => {
      // No rename goes to a name that is taken: the record there is another one, and this one is as it was.
      const after = isTaken ? null : savedRowOf(kind, refAfter);
      if (after) recordSave(kind, refAfter, before, after, { source, by: { method } });
      recordOthers(kind, others);
    });
    return outcome;
  } finally {
    for (const { name, marked } of setAside) {
      if (marked && !recordExists(kind, name)) moveRecordSaves(kind, marked, name);
    }
  }
}

/** Ends the History of a record that is gone with a note of how it was. */
export const recordDeletion = (
  kind: HistoryKind,
  ref: string,
  last: SavedForm,
  act: string,
  method?: string,
): RecordSave =>
  insertRecordSave({
    subjectKind: kind,
    subjectRef: ref,
    snapshot: fieldsOf(last),
    changedFields: [],
    source: 'yours',
    act,
    method,
  });

const otherEndsOf = (name: string): string[] =>
  listDurableRelationshipsFor(name)
    .map(({ from, to }) => (from === name ? to : from))
    .filter((other) => other !== name);

/** The files of its pictures stay: the note that ends its History names them. */
function removeLeftovers(kind: HistoryKind, ref: string): void {
  for (const { id } of listEntityImages(kind, ref)) deleteEntityImage(id);
  if (kind !== 'character') return;
  for (const { from, to, type } of listDurableRelationshipsFor(ref)) deleteCharacterRelationship(from, to, type);
  for (const { skillName } of listSkillsFor(ref)) deleteCharacterSkill(ref, skillName);
}

/** A delete of records, with what hangs on them. */
export async function deletedManyWrite<T>(
  targets: readonly { kind: HistoryKind; ref: string }[],
  write: Write<T>,
  { method }: { method?: string } = {},
): Promise<T> {
  const doomed = targets.map(({ kind, ref }) => ({ kind, ref, before: savedRowOf(kind, ref) }));
  const tied = formsOf(
    'character',
    targets.flatMap(({ kind, ref }) => (kind === 'character' ? otherEndsOf(ref) : [])),
  );
  const outcome = await write();
  inHistory(() => {
    for (const { kind, ref, before } of doomed) {
      if (!before || recordExists(kind, ref)) continue;
      recordDeletion(kind, ref, before, 'deleted', method);
      removeLeftovers(kind, ref);
    }
    recordOthers('character', tied);
  });
  return outcome;
}

export const deletedWrite = <T>(
  kind: HistoryKind,
  ref: string,
  write: Write<T>,
  options?: { method?: string },
): Promise<T> => deletedManyWrite([{ kind, ref }], write, options);
