import { desc, sql } from 'drizzle-orm';
import { isRecord, parseJson } from '../../../../shared/common/unknownValues';
import type { SeriesCensus, StorageClass, StorageObservation } from '../../../../shared/types/upkeep/storage';
import { currentDatabasePath, getDatabase } from '../../database';
import { storageObservations } from '../../tables/untyped';
import { countRows } from '../common/countRows';
import { insertedRow } from '../common/returnedRows';

function toObservation({ classJson, ...row }: typeof storageObservations.$inferSelect): StorageObservation {
  const classBytes = parseJson(classJson);
  return { ...row, classBytes: isRecord(classBytes) ? classBytes : {} };
}

export const NEWEST_OBSERVATION_FIRST = [desc(storageObservations.observedAt), desc(storageObservations.id)];

export const listObservations = (limit = 400): StorageObservation[] =>
  getDatabase()
    .select()
    .from(storageObservations)
    .orderBy(...NEWEST_OBSERVATION_FIRST)
    .limit(limit)
    .all()
    .map(toObservation);

export const countObservations = (): number => countRows(storageObservations);

/** Keeps a census of the series in force as a growth sample. A second one on the same UTC day is refused. */
export function recordObservation(census: SeriesCensus, trigger = 'census'): StorageObservation | null {
  if (census.dbPath !== currentDatabasePath() || !census.classesAvailable) return null;
  if (countRows(storageObservations, sql`date(${storageObservations.observedAt}) = date('now')`) > 0) return null;

  const { classes, dbBytes, walBytes } = census;
  const tallyOf = (wanted: StorageClass) => classes.find(({ cls }) => cls === wanted);
  const rowsOf = (table: string): number =>
    Math.max(0, classes.flatMap(({ objects }) => objects).find(({ name }) => name === table)?.rows ?? 0);
  const classBytes = classes.filter(({ bytes }) => bytes > 0).map(({ cls, bytes }) => [cls, bytes]);
  const sample = {
    trigger,
    dbBytes,
    freeBytes: tallyOf('free')?.bytes ?? 0,
    walBytes,
    classJson: JSON.stringify(Object.fromEntries(classBytes)),
    archiveRows: tallyOf('archive')?.rows ?? 0,
    candidateRows: rowsOf('ingestion_candidates'),
    chunkRows: rowsOf('ingestion_chunks'),
  };
  return toObservation(insertedRow(getDatabase().insert(storageObservations).values(sample).returning()));
}
