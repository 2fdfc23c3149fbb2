/*
 * Sends every series under a root through a bundle and an import into a work folder, then compares
 * what arrived with what was sent. The database is read from a copy, while the pictures are hashed
 * in the series' own folder. Each comparison yields cells, a text with a failure flag, and the
 * cells of one series form a RoundTrip. The failing cells of all trips are added up at the end and
 * decide between 0 and 1. A difference that merely opening the series would also make is no
 * failure.
 */
import { createHash } from 'node:crypto';
import { existsSync, readdirSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { asList, asText, parseJson, valueAt } from '../../../../shared/common/unknownValues';
import { BUNDLE_DIRS } from '../../../../shared/exchange/bundleFormat';
import { RETIRED_RELATIONSHIP_TYPES } from '../../../../shared/records/vocabularySeeds';
import { getRawDatabase, type RawDatabase, readSeriesFile } from '../../../db/database';
import { columnsOf, listTables, rowCount, tableExists } from '../../../db/upgrade/probes';
import { sha256File } from '../../../files/filePieces';
import { importBundle } from '../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../services/exchange/bundle/writeBundle';
import {
  type LiveSeries,
  listLiveSeries,
  liveSeriesRoot,
  megabytes,
  printLines,
  readCopyOfSeries,
  requireSeriesIn,
  startClock,
  tally,
  when,
  withCopyOfSeries,
  withWorkFolder,
} from '../../kit/realSeries';
import { withRegistryIn } from '../../kit/series';

/** Whether every series of this computer arrives whole when it is sent as a bundle. */

const APP_VERSION = 'measure-75-02';
/** A series with this in its folder's name is the better one to try a restore on. */
const SCRATCH_MARKER = 'scratch';
/**
 * Keeps a missing table apart from an empty one, which counts 0.
 */
const ABSENT = -1;

/**
 * The keys are the words printed in the cells. The tables named here are left out of
 * rowsOfOtherTables, so none is compared twice.
 */
const COUNTED = {
  characters: 'character_profiles',
  locations: 'location_profiles',
  props: 'prop_profiles',
  arcs: 'story_arcs',
  secrets: 'secret_profiles',
  roles: 'roles',
  refs: 'reference_notes',
  skills: 'character_skills',
  ties: 'character_relationships',
  saves: 'record_saves',
  pictures: 'entity_images',
  facts: 'bible_facts',
  documents: 'documents',
};

/**
 * A fixed list in a fixed order, so the digest doesn't depend on how a file happens to order its
 * columns.
 */
const SAVE_COLUMNS = ['id', 'subject_kind', 'subject_ref', 'source', 'act', 'changed_fields', 'snapshot', 'saved_at'];

type Counts = Record<string, number>;

interface Cell {
  text: string;
  isFailure?: boolean;
}

/** Nothing where an older file lacks the table or the column. */
const valuesOf = (raw: RawDatabase, table: string, column: string, condition = 'TRUE'): unknown[] =>
  columnsOf(raw, table).has(column)
    ? raw.prepare(`SELECT ${column} FROM ${table} WHERE ${condition}`).pluck().all()
    : [];

/**
 * An older file without the column act gives 0 notes and not ABSENT, because valuesOf answers an
 * empty list there.
 */
const countsOf = (raw: RawDatabase): Counts => ({
  ...Object.fromEntries(
    Object.entries(COUNTED).map(([word, table]) => [word, tableExists(raw, table) ? rowCount(raw, table) : ABSENT]),
  ),
  notes: valuesOf(raw, 'record_saves', 'act', 'act IS NOT NULL').length,
});

/**
 * Two histories have the same digest when their saves agree in the listed columns. Sorting by id
 * takes the storage order out of it, and a column that is missing is read as NULL, just like one
 * that the import added and left empty.
 */
function historyDigestOf(raw: RawDatabase): string {
  const present = columnsOf(raw, 'record_saves');
  if (present.size === 0) return '(none)';
  // The import adds a column that an older file lacks, and leaves it empty.
  const columns = SAVE_COLUMNS.map((column) => (present.has(column) ? column : `NULL AS ${column}`));
  const hash = createHash('sha256');
  // Goes through the saves one at a time, so a long history with large snapshots isn't held in
  // memory at once.
  for (const save of raw.prepare(`SELECT ${columns.join(', ')} FROM record_saves ORDER BY id`).iterate()) {
    hash.update(JSON.stringify(save));
  }
  return hash.digest('hex').slice(0, 16);
}

/**
 * The condition in SQL spares parsing the snapshots that can't name a picture. A snapshot with
 * {"images":[{"fileName":"a.png"}]} gives a.png, and empty names are dropped.
 */
const picturesNamedBySaves = (raw: RawDatabase): Set<unknown> =>
  new Set(
    valuesOf(raw, 'record_saves', 'snapshot', "instr(snapshot, 'fileName')")
      .flatMap((snapshot) => asList(valueAt(parseJson(asText(snapshot)), 'images')))
      .map((image) => asText(valueAt(image, 'fileName')))
      .filter(Boolean),
  );

/** A tie of a retired type falls together with one of its successor's when the series is opened, here as anywhere. */
async function countsAfterRetiring(raw: RawDatabase): Promise<Partial<Counts>> {
  const types = new Set(valuesOf(raw, COUNTED.ties, 'rel_type'));
  // A copy is opened only when a retired type occurs. The empty answer leaves the migrated count
  // undefined, so a difference in ties or facts then counts as a failure.
  if (!RETIRED_RELATIONSHIP_TYPES.some(({ from }) => types.has(from))) return {};
  const { ties, facts } = await withCopyOfSeries(raw.name, () => countsOf(getRawDatabase()));
  return { ties, facts };
}

/**
 * With 12 live, 11 imported and 11 migrated the cell reads '12→11 (migrated)' and passes; without
 * the migrated count it fails. A table absent from the live file, -1, may arrive empty, but any
 * rows in it are a failure.
 */
function countCell(word: string, live: number, imported?: number, migrated?: number): Cell {
  if (live === imported) return { text: `${word} ${live}` };
  const isMigration = imported === (live === ABSENT ? 0 : migrated);
  return { text: `${word} ${live}→${imported} ${isMigration ? '(migrated)' : '❌'}`, isFailure: !isMigration };
}

async function compareDatabases(live: RawDatabase, importedPath: string): Promise<Cell[]> {
  const read = (raw: RawDatabase) => ({ counts: countsOf(raw), digest: historyDigestOf(raw) });
  // The sent side is read through the handle that is passed in, the arrived side through the
  // database that readSeriesFile opens for the call.
  const [sent, arrived] = [read(live), readSeriesFile(importedPath, () => read(getRawDatabase()))];
  const migrated = await countsAfterRetiring(live);
  const cells = Object.entries(sent.counts).map(([word, count]) =>
    countCell(word, count, arrived.counts[word], migrated[word]),
  );
  if (sent.digest === arrived.digest) return [...cells, { text: 'History identical' }];
  // A file without a history table has the digest '(none)', which differs from that of an empty
  // table, so this case is told apart by the counts.
  if (sent.counts.saves === ABSENT && arrived.counts.saves === 0) {
    return [...cells, { text: 'History none yet (never opened by v0.17)' }];
  }
  return [...cells, { text: `History DIFFERS ❌ ${sent.digest}/${arrived.digest}`, isFailure: true }];
}

/** Keys are not to travel, nor what only they can fetch, and the search index is made again. */
const NOT_CARRIED = /^saved_credentials$|^sent_batches$|^search_index/;

const rowsOfOtherTables = (raw: RawDatabase): Map<string, number> =>
  new Map(
    listTables(raw)
      .filter((table) => !Object.values(COUNTED).includes(table) && !NOT_CARRIED.test(table))
      .map((table) => [table, rowCount(raw, table)]),
  );

/** Citations, chapters, scenes and maps have a cell only when they lose rows that a mere upgrade would have kept. */
async function lossesInOtherTables(live: RawDatabase, importedPath: string): Promise<Cell[]> {
  // Counts whichever database is open when it is called, so it serves the imported file and the
  // upgraded copy alike.
  const countInForce = () => rowsOfOtherTables(getRawDatabase());
  const arrived = readSeriesFile(importedPath, countInForce);
  // A table that didn't arrive counts as 0. One that the upgrade itself removes has no count to
  // fall below and so is no loss.
  const hasFewerThan = (table: string, count = 0) => (arrived.get(table) ?? 0) < count;
  const shrunk = [...rowsOfOtherTables(live)].filter(([table, count]) => hasFewerThan(table, count));
  if (shrunk.length === 0) return [];
  // The copy is made only after some table has shrunk. If 10 rows became 8 and the upgrade alone
  // also leaves 8, there is no cell; if it leaves 9, the cell reads '10→8 ❌'.
  const upgraded = await withCopyOfSeries(live.name, countInForce);
  return shrunk
    .filter(([table]) => hasFewerThan(table, upgraded.get(table)))
    .map(([table, count]) => countCell(table, count, arrived.get(table) ?? ABSENT));
}

/**
 * Takes the files directly in the media folder and skips folders inside it. A series without that
 * folder gives an empty map.
 */
async function pictureHashesIn(seriesFolder: string): Promise<Map<string, string>> {
  const media = join(seriesFolder, 'media');
  const hashes = new Map<string, string>();
  for (const entry of existsSync(media) ? readdirSync(media, { withFileTypes: true }) : []) {
    if (entry.isFile()) hashes.set(entry.name, await sha256File(join(media, entry.name)));
  }
  return hashes;
}

async function comparePictures(live: RawDatabase, liveFolder: string, importedFolder: string) {
  const [sent, arrived] = [await pictureHashesIn(liveFolder), await pictureHashesIn(importedFolder)];
  // A picture that didn't arrive has no hash on the other side, so it counts as different just
  // like a changed one.
  const countArrived = (names: string[]) => names.filter((name) => sent.get(name) === arrived.get(name)).length;
  const inSaves = picturesNamedBySaves(live);
  const inRows = new Set(['file_name', 'thumb_name'].flatMap((column) => valuesOf(live, COUNTED.pictures, column)));
  // These files have no row of their own in the picture table, as picture or as thumbnail, and
  // would be lost if files were chosen by those rows. Their cell has no failure flag because the
  // media cell already counts them.
  const onlyInSaves = [...sent.keys()].filter((name) => inSaves.has(name) && !inRows.has(name));
  const same = countArrived([...sent.keys()]);
  const isFailure = same < sent.size;
  const cells: Cell[] = [
    { text: `media ${same}/${sent.size} sha-equal${isFailure ? ' ❌' : ''}`, isFailure },
    { text: `files only a save names ${countArrived(onlyInSaves)}/${onlyInSaves.length}` },
  ];
  return { cells, onlyInSaves: onlyInSaves.length, savesNamePictures: inSaves.size > 0 };
}

interface RoundTrip {
  slug: string;
  cells: Cell[];
  onlyInSaves: number;
  /** The imported database, when a save of it names a picture. */
  restorePath?: string;
}

const sendAndCompare = ({ slug, folder, dbPath }: LiveSeries, tempDir: string, userDataDir: string) =>
  readCopyOfSeries(dbPath, async (live): Promise<RoundTrip> => {
    requireSeriesIn(live.name, dbPath);
    const elapsedMs = startClock();
    // The database comes from the copy, whose path is live.name, but the folder is the series'
    // own, since that is where the pictures are.
    const { destFile, bytes } = await writeBundle({
      series: { name: slug, slug, description: '' },
      sourceDbPath: live.name,
      seriesDir: folder,
      tempDir,
      appVersion: APP_VERSION,
      destFile: join(tempDir, `${slug}.kelmobundle`),
    });
    const importedPath = (await importBundle({ file: destFile, userDataDir })).series.dbPath;
    const cost = { text: `bundle ${megabytes(bytes)} · ${elapsedMs()} ms` };
    const { cells, onlyInSaves, savesNamePictures } = await comparePictures(live, folder, dirname(importedPath));
    return {
      slug,
      cells: [
        ...(await compareDatabases(live, importedPath)),
        ...(await lossesInOtherTables(live, importedPath)),
        ...cells,
        cost,
      ],
      onlyInSaves,
      restorePath: savesNamePictures ? importedPath : undefined,
    };
  });

/**
 * The endings -wal and -shm belong to the files that SQLite keeps beside an open database, so they
 * aren't reported as left behind.
 */
function leftBehindBy({ folder, dbPath }: LiveSeries): string[] {
  const carried = [...['', '-wal', '-shm'].map((ending) => basename(dbPath) + ending), ...BUNDLE_DIRS];
  return readdirSync(folder).filter((name) => !carried.includes(name));
}

function summarise(everySeries: LiveSeries[], trips: RoundTrip[]): 0 | 1 {
  const leftBehind = tally(everySeries.flatMap(leftBehindBy)).map(([name, count]) => `${name} ×${count}`);
  const candidates = trips.filter(({ restorePath }) => restorePath);
  // Prefers the last series marked as scratch and otherwise takes the first that has a picture
  // named by a save. With no such series it stays undefined, and the RESTORE_DB line is left out.
  const candidate = candidates.findLast(({ slug }) => slug.includes(SCRATCH_MARKER)) ?? candidates[0];
  const failures = trips.flatMap(({ cells }) => cells).filter(({ isFailure }) => isFailure).length;
  printLines([
    '\nNOT IN THE BUNDLE, by design:',
    '  writing runs (brief.txt folders) are app-global under <userData>/writing-runs, not per series',
    "  documents.source_path travels as a file name only (the sender's folders are not the recipient's)",
    '  saved_credentials rows are deleted from the bundled copy (a key must not travel)',
    '  so are sent_batches rows (only the key that sent a batch can fetch its answers)',
    '  the graph is rebuilt on open, never stored',
    `  files beside a series database that are not ${BUNDLE_DIRS.join('/')}: ${leftBehind.join(', ') || 'none'}`,
    `\nFiles that only a save names (I1) across all series: ${trips.reduce((sum, trip) => sum + trip.onlyInSaves, 0)}`,
    `Restore candidate on an imported copy: ${candidate?.slug ?? 'none (no save names a picture)'}`,
    `\nRESULT: ${failures === 0 ? 'every series arrived whole' : `${failures} difference(s) ❌`}`,
    ...when(candidate, `RESTORE_DB=${candidate?.restorePath}`),
  ]);
  return failures === 0 ? 0 : 1;
}

async function measureEverySeries(folder: string): Promise<0 | 1> {
  // An empty variable also falls back to the live root.
  const root = process.env.KELMO_BUNDLE_MEASURE_ROOT || liveSeriesRoot();
  printLines([
    `BUNDLE ROUND TRIP · live root ${root} (read-only) · temp ${folder} · ${new Date().toISOString()}`,
    'Each cell: live → imported. A cell that differs is marked ❌. -1 = the table is absent on that corpus.\n',
  ]);
  const everySeries = listLiveSeries(root);
  // Without this, a wrong root would end with no failures and be reported as a whole arrival.
  if (everySeries.length === 0) throw new Error(`There is no series in ${root}.`);
  const userDataDir = join(folder, 'userData');
  const trips: RoundTrip[] = [];
  await withRegistryIn(userDataDir, async () => {
    for (const series of everySeries) {
      // A series that throws becomes a failing cell, so the others are still measured and the run
      // still ends with 1.
      const trip = await sendAndCompare(series, folder, userDataDir).catch((failure) => ({
        slug: series.slug,
        cells: [{ text: `THREW ❌ ${failure}`, isFailure: true }],
        onlyInSaves: 0,
      }));
      // Printed as soon as a series is done, so the results so far are visible during a long run.
      console.log([trip.slug, ...trip.cells.map(({ text }) => text)].join(' | '));
      trips.push(trip);
    }
  });
  return summarise(everySeries, trips);
}

/**
 * The path printed as RESTORE_DB lies inside the work folder, so the folder has to be kept for
 * that path to be of use afterwards.
 */
export const runBundleRoundtripMeasure = (): Promise<0 | 1> =>
  withWorkFolder('bundle-roundtrip-', measureEverySeries, { isKept: process.env.KELMO_BUNDLE_MEASURE_KEEP === '1' });
