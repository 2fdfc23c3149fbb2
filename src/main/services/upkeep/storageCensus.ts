/*
 * Measures how much disk the app takes: every listed series with its database, folders and stray
 * files, then the registry and the logs. For a series the file sizes come first, and a breakdown
 * of the database by class is laid over them if it can be read. Breakdowns are costly, so they are
 * remembered by path together with the state of the files they came from. Measuring waits for
 * exclusive work on a database to end. The census for the author also records a growth sample once
 * all the measuring is done.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { sum } from '../../../shared/common/sums';
import { messageOf } from '../../../shared/common/unknownValues';
import type { SeriesRecord } from '../../../shared/types/app/series';
import {
  type AppCensus,
  type CensusObject,
  classifyTable,
  type SeriesCensus,
  STORAGE_CLASSES,
  type StorageClass,
  type StorageClassTally,
} from '../../../shared/types/upkeep/storage';
import { currentDatabasePath } from '../../db/database';
import { exclusiveWorkOn } from '../../db/exclusiveWork';
import { listSeries } from '../../db/queries/series/series';
import { type FileContents, readFileContents } from '../../db/queries/upkeep/fileContents';
import { recordObservation } from '../../db/queries/upkeep/storageObservations';
import { registryPathIn } from '../../db/registry';
import { DECLARED_TABLES } from '../../db/upgrade/declared';
import { withReadOnly } from '../../db/workerConnection';
import { entriesOf, fileBytes, fileState } from '../../files/fileSizes';
import { createLogger } from '../app/logger';
import { corpusBytes, measureSeriesFiles } from './seriesFiles';

const log = createLogger('Storage');

const LISTED_OBJECTS = 12;

const OWN_TABLES = new Set(DECLARED_TABLES.map(({ name }) => name));
const isRecognised = (table: string): boolean => classifyTable(table).known || OWN_TABLES.has(table);

/**
 * The sums cover all the objects, though only the 12 largest are listed. A missing or negative
 * count adds nothing: rows of 5, -1 and null make 5. Free pages hold no rows, hence null and not
 * 0.
 */
function tallyOf(cls: StorageClass, objects: CensusObject[]): StorageClassTally {
  return {
    cls,
    bytes: sum(objects.map(({ bytes }) => bytes)),
    rows: cls === 'free' ? null : sum(objects.map(({ rows }) => Math.max(0, rows ?? 0))),
    objects: objects.sort((one, other) => other.bytes - one.bytes).slice(0, LISTED_OBJECTS),
  };
}

function breakdownOf({ objects, owners, rowCounts, free, prunes }: FileContents, dbBytes: number) {
  // An object that belongs to a table, such as an index, is classed with its owner; one without an
  // owner stands for itself. Row counts are still looked up by the object's own name, so an
  // owner's rows aren't counted again.
  const ownerOf = ({ name }: { name: string }): string => owners.get(name) ?? name;
  function objectsOf(cls: StorageClass): CensusObject[] {
    if (cls === 'free')
      return free.pages > 0 ? [{ name: `${free.pages} free pages`, bytes: free.bytes, rows: null }] : [];
    return objects
      .filter((object) => classifyTable(ownerOf(object)).cls === cls)
      .map((object) => ({ ...object, rows: rowCounts.get(object.name) ?? null }));
  }
  const classes = STORAGE_CLASSES.map((cls) => tallyOf(cls, objectsOf(cls)));
  // What the classes don't cover is shown and not hidden: a file of 100 bytes whose classes add up
  // to 96 leaves 4 unaccounted for.
  return {
    classesAvailable: true,
    classes,
    unclassified: [...new Set(objects.map(ownerOf))].filter((table) => !isRecognised(table)).sort(),
    unaccountedBytes: dbBytes - sum(classes.map(({ bytes }) => bytes)),
    ...prunes,
  };
}

/** The breakdown of a database, or the reason why there is none. */
async function measureClasses(dbPath: string, dbBytes: number): Promise<Partial<SeriesCensus>> {
  // Changes as soon as the connection is there, so that the catch below can tell a file that won't
  // open from one that won't be read.
  let trouble = 'The database could not be opened: ';
  try {
    const contents = await withReadOnly(dbPath, (db) => {
      trouble = 'The breakdown could not be read: ';
      return readFileContents(db);
    });
    if (contents) return breakdownOf(contents, dbBytes);
    return {
      classesUnavailableReason:
        'This build of SQLite has no dbstat, so the per-class breakdown cannot be measured. The totals above are still exact.',
    };
  } catch (failure) {
    return { error: messageOf(failure), classesUnavailableReason: trouble + messageOf(failure) };
  }
}

interface Reading {
  state: string;
  isRunning: boolean;
  breakdown: ReturnType<typeof measureClasses>;
}

const readings = new Map<string, Reading>();

/** A breakdown takes the reading of the whole file, so there is one for each state of a file and its log. */
async function classesOf(dbPath: string, dbBytes: number): ReturnType<typeof measureClasses> {
  const state = (await Promise.all([dbPath, `${dbPath}-wal`].map(fileState))).join();
  // Windows may note late that a file has changed which is still open.
  const isOpen = dbPath === currentDatabasePath();
  const lastReading = readings.get(dbPath);
  // A reading that is still running is shared by whoever asks for the same state. A finished one
  // is used again only for a database that isn't open, since the state of an open one may lag
  // behind its content.
  if (lastReading?.state === state && (lastReading.isRunning || !isOpen)) return lastReading.breakdown;
  // The promise is stored before it is awaited. Nothing waits between the lookup and this entry,
  // so two callers can't both start a reading of the same state.
  const reading = { state, isRunning: true, breakdown: measureClasses(dbPath, dbBytes) };
  readings.set(dbPath, reading);
  const { error } = await reading.breakdown;
  reading.isRunning = false;
  // A failure isn't remembered, so the next census tries again even if the file hasn't changed.
  if (error) readings.delete(dbPath);
  return reading.breakdown;
}

/** How much disk a series takes and what that holds. A file that can't be read still has its sizes. */
export async function censusSeries({ id, slug, name, dbPath }: SeriesRecord): Promise<SeriesCensus> {
  await exclusiveWorkOn(dbPath);
  const sizes = await measureSeriesFiles(dbPath);
  const exists = existsSync(dbPath);
  // The order matters: these defaults describe a series without a breakdown, and whatever
  // classesOf returns replaces them at the end. After a failure that is just the error and the
  // reason, so the empty classes stay.
  return {
    seriesId: id,
    slug,
    name,
    dbPath,
    exists,
    error: '',
    ...sizes,
    classesAvailable: false,
    classesUnavailableReason: exists ? '' : 'This series has no database file on disk.',
    classes: [],
    unclassified: [],
    unaccountedBytes: 0,
    pruneCount: 0,
    lastPrunedAt: null,
    ...(exists ? await classesOf(dbPath, sizes.dbBytes) : {}),
  };
}

export interface StoragePaths {
  registryPath: string;
  logsDir: string;
}

export const storagePaths = (userDataFolder: string): StoragePaths => ({
  registryPath: registryPathIn(userDataFolder),
  logsDir: join(userDataFolder, 'logs'),
});

/** The log files directly inside their folder. */
async function measureLogs(logsDir: string): Promise<Pick<AppCensus, 'logBytes' | 'logFileCount'>> {
  const files = (await entriesOf(logsDir)).filter((entry) => entry.isFile());
  let logBytes = 0;
  for (const { name } of files) logBytes += await fileBytes(join(logsDir, name));
  return { logBytes, logFileCount: files.length };
}

async function censusApp({ registryPath, logsDir }: StoragePaths): Promise<AppCensus> {
  const series: SeriesCensus[] = [];
  for (const record of listSeries()) series.push(await censusSeries(record));
  const seriesTotal = sum(series.map(({ totalBytes }) => totalBytes));
  const registryBytes = await corpusBytes(registryPath);
  const logs = await measureLogs(logsDir);
  return { seriesTotal, registryBytes, ...logs, series, totalBytes: seriesTotal + registryBytes + logs.logBytes };
}

/** The census that the author sees, which also gives the open series its growth sample of the day. */
export async function censusWithSample(paths: StoragePaths): Promise<AppCensus> {
  const census = await censusApp(paths);
  try {
    for (const series of census.series) {
      // Measuring the whole list takes time, and new exclusive work may have begun since this
      // series was measured.
      await exclusiveWorkOn(series.dbPath);
      recordObservation(series);
    }
  } catch (failure) {
    // A sample that can't be recorded ends the loop, but the author still gets the census.
    log.warn(`storage:census — could not record a growth sample: ${messageOf(failure)}`);
  }
  return census;
}
