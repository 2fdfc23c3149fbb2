import { basename } from 'node:path';
import { asc, eq, sql } from 'drizzle-orm';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import { currentDatabasePath } from '../../database';
import { getTypedRegistry } from '../../registry';
import { series } from '../../tables/registry';
import { getSetting, setSetting } from '../app/settings';
import { insertedRow, updatedRow } from '../common/returnedRows';
import { requireName, requireText } from '../common/writtenFields';

const ACTIVE_SERIES_KEY = 'active_series_id';

export function listSeries(): SeriesRecord[] {
  return getTypedRegistry().select().from(series).orderBy(asc(series.createdAt), sql`rowid`).all();
}

export function getSeries(id: string): SeriesRecord | null {
  return getTypedRegistry().select().from(series).where(eq(series.id, id)).get() ?? null;
}

export function requireSeries(id: string): SeriesRecord {
  const record = getSeries(id);
  if (!record) throw new Error(`Series not found: ${id}`);
  return record;
}

export function getSeriesBySlug(slug: string): SeriesRecord | null {
  return getTypedRegistry().select().from(series).where(eq(series.slug, slug)).get() ?? null;
}

export const requireSeriesName = (name: unknown): void => requireName(name, 'A series needs a name.');

/** Writes the row only: the caller has made the folder and opens the database. */
export function createSeries(
  id: string,
  { name, description = '' }: { name: string; description?: string },
  slug: string,
  dbPath: string,
  screenwritersDir: string,
): SeriesRecord {
  // Its folder would be the one that holds every series, and could never be deleted.
  if (!slug) throw new Error(`The series "${name}" needs a name for its folder.`);
  requireText(description, '"description"');
  return insertedRow(
    getTypedRegistry().insert(series).values({ id, name, slug, description, dbPath, screenwritersDir }).returning(),
  );
}

/** Null when no series has the id. The folder keeps its name whatever the series is called. */
export function updateSeries(
  id: string,
  { name, description }: { name?: string; description?: string },
): SeriesRecord | null {
  if (name === undefined && description === undefined) return getSeries(id);
  if (name !== undefined) requireSeriesName(name);
  if (description !== undefined) requireText(description, '"description"');
  const changes = { name, description, updatedAt: sql`datetime('now')` };
  return updatedRow(getTypedRegistry().update(series).set(changes).where(eq(series.id, id)).returning());
}

/** Notes where a series lies now. The series itself hasn't changed. */
export function setSeriesPaths(id: string, paths: Pick<SeriesRecord, 'dbPath' | 'screenwritersDir'>): void {
  getTypedRegistry().update(series).set(paths).where(eq(series.id, id)).run();
}

export function deleteSeries(id: string): void {
  getTypedRegistry().delete(series).where(eq(series.id, id)).run();
}

/** The series to open at the next start, by its id. */
export const getActiveSeries = (): string | null => getSetting(ACTIVE_SERIES_KEY);

export const setActiveSeries = (id: string): void => setSetting(ACTIVE_SERIES_KEY, id);

function getSeriesAt(dbPath: string): SeriesRecord | null {
  return getTypedRegistry().select().from(series).where(eq(series.dbPath, dbPath)).get() ?? null;
}

/** The series that the stores work on. The active one is not among them when its file refused to open. */
export const currentSeries = (): SeriesRecord | null => getSeriesAt(currentDatabasePath());

/** The series kept at `dbPath`, by name; the file's own name when no series is, or the registry is closed. */
export function seriesNameForPath(dbPath: string): string {
  try {
    return getSeriesAt(dbPath)?.name ?? basename(dbPath);
  } catch {
    return basename(dbPath);
  }
}
