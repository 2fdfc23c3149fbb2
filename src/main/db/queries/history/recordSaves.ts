import { randomUUID } from 'node:crypto';
import { subjectQueueId } from '../../../../shared/facts/subjectQueueId';
import type { Provenance } from '../../../../shared/types/facts/bible';
import {
  PICTURED_KINDS,
  type RecordSave,
  type SavedForm,
  type SaveSource,
} from '../../../../shared/types/facts/history';
import { getRawDatabase, type RawDatabase } from '../../database';
import { perConnection } from '../../perConnection';
import { HOLDS_PICTURES } from '../../tables/checks';
import { quoted } from '../../tables/table';

/**
 * The History of every record. Entries are only ever added, and the order in which they were is their order: two of one
 * moment can't be told apart by their times. A History moves as a whole when its record is renamed.
 */

const PROVENANCE_OF_SOURCE: Record<SaveSource, Omit<Provenance, 'whoName'>> = {
  yours: { who: 'author', method: 'writers_room' },
  imported: { who: 'unknown', method: 'imported' },
  tool: { who: 'tool', method: 'derived' },
  restored: { who: 'author', method: 'restored' },
};

/** Who made an entry and how, as far as its source tells. */
function provenanceOfSource(source: SaveSource, act: string | null): Provenance {
  const provenance = { ...PROVENANCE_OF_SOURCE[source], whoName: null };
  return source === 'yours' && act !== null ? { ...provenance, method: 'act' } : provenance;
}

interface StoredSave {
  id: string;
  subject_kind: string;
  subject_ref: string;
  snapshot: string;
  changed_fields: string;
  source: SaveSource;
  saved_at: string;
  act: string | null;
  who: Provenance['who'] | null;
  who_name: string | null;
  method: string | null;
}

function saveOf(row: StoredSave): RecordSave {
  const implied = provenanceOfSource(row.source, row.act);
  return {
    id: row.id,
    subjectKind: row.subject_kind,
    subjectRef: row.subject_ref,
    snapshot: JSON.parse(row.snapshot),
    changedFields: JSON.parse(row.changed_fields),
    source: row.source,
    savedAt: row.saved_at,
    act: row.act,
    who: row.who ?? implied.who,
    whoName: row.who_name,
    method: row.method ?? implied.method,
  };
}

const insertion = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `INSERT INTO record_saves (id, subject_kind, subject_ref, snapshot, changed_fields, source, saved_at, act, who, who_name, method)
     VALUES (@id, @subjectKind, @subjectRef, @snapshot, @changedFields, @source, @savedAt, @act, @who, @whoName, @method)`,
  ),
);

export function insertRecordSaveRow(raw: RawDatabase, save: RecordSave): void {
  insertion(raw).run({
    ...save,
    snapshot: JSON.stringify(save.snapshot),
    changedFields: JSON.stringify(save.changedFields),
  });
}

type NewRecordSave = Pick<RecordSave, 'subjectKind' | 'subjectRef' | 'snapshot' | 'changedFields' | 'source'> & {
  act?: string | null;
} & Partial<Provenance>;

/** Writes an entry; who made it and how follow from its source where they aren't given. */
export function insertRecordSave({ act = null, who, whoName, method, ...entry }: NewRecordSave): RecordSave {
  const implied = provenanceOfSource(entry.source, act);
  const save: RecordSave = {
    ...entry,
    id: randomUUID(),
    savedAt: new Date().toISOString(),
    act,
    who: who ?? implied.who,
    whoName: whoName ?? null,
    method: method ?? implied.method,
  };
  insertRecordSaveRow(getRawDatabase(), save);
  return save;
}

const ofSubject = perConnection((raw: RawDatabase) =>
  raw.prepare('SELECT * FROM record_saves WHERE subject_kind = ? AND subject_ref = ? ORDER BY rowid'),
);
const latestOfSubject = perConnection((raw: RawDatabase) =>
  raw.prepare('SELECT * FROM record_saves WHERE subject_kind = ? AND subject_ref = ? ORDER BY rowid DESC LIMIT 1'),
);
const withId = perConnection((raw: RawDatabase) => raw.prepare('SELECT * FROM record_saves WHERE id = ?'));

const saveOrNull = (row: unknown): RecordSave | null => (row ? saveOf(row as StoredSave) : null);

/** Oldest first. */
export const listRecordSaves = (kind: string, ref: string): RecordSave[] =>
  (ofSubject(getRawDatabase()).all(kind, ref) as StoredSave[]).map(saveOf);

export const latestRecordSave = (kind: string, ref: string): RecordSave | null =>
  saveOrNull(latestOfSubject(getRawDatabase()).get(kind, ref));

export const getRecordSave = (id: string): RecordSave | null => saveOrNull(withId(getRawDatabase()).get(id));

export const anySaveUnder = (kind: string, ref: string): boolean => latestRecordSave(kind, ref) !== null;

/** Moves the whole History of a subject to another name, and says how many entries it has. */
export const moveRecordSaves = (kind: string, from: string, to: string): number =>
  getRawDatabase()
    .prepare('UPDATE record_saves SET subject_ref = ? WHERE subject_kind = ? AND subject_ref = ?')
    .run(to, kind, from).changes;

/** For the note of a deletion alone, which has to say what comes back: a merge that it was made after has been undone. */
export function rewriteSnapshot(id: string, snapshot: SavedForm): void {
  getRawDatabase().prepare('UPDATE record_saves SET snapshot = ? WHERE id = ?').run(JSON.stringify(snapshot), id);
}

/** Where every History ends: the place of its newest entry among all entries, by `subjectQueueId`. */
export function listHistoryEnds(): Map<string, number> {
  const ends = getRawDatabase()
    .prepare(
      'SELECT subject_kind AS kind, subject_ref AS ref, max(rowid) AS place FROM record_saves GROUP BY kind, ref',
    )
    .all() as { kind: string; ref: string; place: number }[];
  return new Map(ends.map(({ kind, ref, place }) => [subjectQueueId(kind, ref), place]));
}

export const getRecordSaveAt = (place: number): RecordSave | null =>
  saveOrNull(getRawDatabase().prepare('SELECT * FROM record_saves WHERE rowid = ?').get(place));

/** The place of the newest entry of all; 0 before there is any. */
export const lastRecordSavePlace = (): number =>
  getRawDatabase().prepare('SELECT coalesce(max(rowid), 0) FROM record_saves').pluck().get() as number;

/** The newest entry of each subject that got one after a place, by `subjectQueueId`. */
export function listNewestSavesAfter(place: number): Map<string, RecordSave> {
  const rows = getRawDatabase().prepare('SELECT * FROM record_saves WHERE rowid > ? ORDER BY rowid').all(place);
  return new Map((rows as StoredSave[]).map((row) => [subjectQueueId(row.subject_kind, row.subject_ref), saveOf(row)]));
}

/** The notes that end a History, newest first: what was deleted and not made again since. */
export const listLatestDeletedNotes = (): RecordSave[] =>
  (
    getRawDatabase()
      .prepare(
        // The newest entry of each subject is read from the index alone; going through the entries themselves would
        // take every snapshot in hand.
        `SELECT save.* FROM (SELECT max(rowid) AS newest FROM record_saves GROUP BY subject_kind, subject_ref)
         JOIN record_saves AS save ON save.rowid = newest
         WHERE save.act = 'deleted' ORDER BY newest DESC`,
      )
      .all() as StoredSave[]
  ).map(saveOf);

/** The notes of those who were gone when a record was deleted, and who have been brought back since. */
export const listNotesOfReturned = ({ id, subjectKind, subjectRef }: RecordSave): RecordSave[] =>
  (
    getRawDatabase()
      .prepare(
        `SELECT note.* FROM record_saves AS note
         JOIN record_saves AS deletion ON deletion.id = ? AND note.rowid < deletion.rowid
         JOIN record_saves AS return ON return.source = 'restored' AND return.rowid > deletion.rowid
           AND return.rowid = (SELECT min(later.rowid) FROM record_saves AS later
                               WHERE later.subject_kind = note.subject_kind AND later.subject_ref = note.subject_ref
                                 AND later.rowid > note.rowid)
         WHERE note.subject_kind = ? AND note.subject_ref <> ? AND note.act = 'deleted'
         ORDER BY note.rowid`,
      )
      .all(id, subjectKind, subjectRef) as StoredSave[]
  ).map(saveOf);

/** The names that the other records of a kind bore when an entry was made, each with the ref its History has now. */
export function listRefsByNameAt({ id, subjectKind, subjectRef }: RecordSave, kind: string): Map<string, string> {
  const bearers = getRawDatabase()
    .prepare(
      `SELECT json_extract(save.snapshot, '$.name'), save.subject_ref
       FROM (SELECT max(rowid) AS newest FROM record_saves
             WHERE subject_kind = ? AND subject_ref <> ? AND rowid < (SELECT rowid FROM record_saves WHERE id = ?)
             GROUP BY subject_ref)
       JOIN record_saves AS save ON save.rowid = newest
       WHERE save.act IS NOT 'deleted' ORDER BY newest`,
    )
    .raw()
    .all(kind, kind === subjectKind ? subjectRef : '', id);
  return new Map(bearers as [string, string][]);
}

/** The name under which the newest entry stands that was saved under this one. */
export const refOfSavedName = (kind: string, name: string): string | null =>
  (getRawDatabase()
    .prepare(
      `SELECT subject_ref FROM record_saves WHERE subject_kind = ? AND json_extract(snapshot, '$.name') = ?
       ORDER BY rowid DESC LIMIT 1`,
    )
    .pluck()
    .get(kind, name) as string | undefined) ?? null;

const savesPicture = perConnection((raw: RawDatabase) =>
  raw.prepare(
    `SELECT 1 FROM record_saves
     WHERE subject_kind IN (${quoted(PICTURED_KINDS)}) AND ${HOLDS_PICTURES} AND instr(snapshot, ?) > 0`,
  ),
);

/** Whether an entry of any record needs this picture to bring it back. */
export const isImageFileSaved = (fileName: string): boolean =>
  fileName !== '' && savesPicture(getRawDatabase()).get(JSON.stringify(fileName)) !== undefined;
