/*
 * Plants a source series, reads single values back out of series files, and takes bundles apart
 * and puts them together again. What unpackBundle returns is what packBundle takes, so a check can
 * change the manifest or the payload in between and get a file that still has the right form.
 */
import { readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { gunzipSync, gzipSync } from 'node:zlib';
import { messageOf } from '../../../shared/common/unknownValues';
import { BUNDLE_DB_ENTRY } from '../../../shared/exchange/bundleFormat';
import type { BundleManifest } from '../../../shared/types/exchange/exchange';
import { createDatabase, getRawDatabase, readSeriesFile } from '../../db/database';
import { encodeHeader, parseHeader } from '../../services/exchange/bundle/header';
import type { BundleOptions } from '../../services/exchange/bundle/writeBundle';
import { type Closing, stackOf } from '../kit/closings';

/** What the checks of bundles, collections and shelves share. */

const STAMP = { appVersion: 'smoke' };

/**
 * A run named X with 2 failures among 15 checks ends with 'X_FAIL 2 of 15'.
 */
export const COUNTED_ASSERTIONS: Closing = {
  passed: ({ name, count }) => `${name}_OK ${count} assertions`,
  failed: ({ name, failed, count }) => `${name}_FAIL ${failed} of ${count}`,
  escaped: { line: (failure) => `FAIL  threw  ${stackOf(failure)}`, label: 'threw' },
};

/**
 * The destination is left out because one planted series is written to several files.
 */
export type PlantedSeries = Omit<BundleOptions, 'destFile'>;

/** A closed series of another machine, in a folder named by its slug, as the writers want it described. */
export async function plantSeries(root: string, name: string, slug: string, rows: string): Promise<PlantedSeries> {
  const sourceDbPath = join(root, 'machine-a', 'series', slug, BUNDLE_DB_ENTRY);
  await createDatabase(sourceDbPath, () => getRawDatabase().exec(rows));
  return { series: { name, slug, description: '' }, sourceDbPath, seriesDir: dirname(sourceDbPath), ...STAMP };
}

/**
 * Rows come back as arrays, so valueIn can take the first cell without knowing the column's name.
 */
export const queryFile = (dbPath: string, query: string): unknown[][] =>
  readSeriesFile(dbPath, () => getRawDatabase().prepare<[], unknown[]>(query).raw().all());

/**
 * Undefined when the query finds no row.
 */
export const valueIn = (dbPath: string, query: string): unknown => queryFile(dbPath, query)[0]?.[0];

/**
 * An empty table gives 0 and not undefined, since count(*) yields a row even then.
 */
export const countIn = (dbPath: string, table: string): unknown => valueIn(dbPath, `SELECT count(*) FROM ${table}`);

/** What a job failed with; empty when it didn't. */
export const failureOf = (job: Promise<unknown>): Promise<string> => job.then(() => '', messageOf);

export interface UnpackedBundle {
  manifest: BundleManifest;
  payload: Buffer;
}

/**
 * The offset from parseHeader counts in the inflated bytes, so the whole file is inflated first.
 * The payload is a view of that buffer and not a copy, so a change made in place shows in both.
 */
export function unpackBundle(file: string): UnpackedBundle {
  const inflated = gunzipSync(readFileSync(file));
  const { manifest, payloadOffset } = parseHeader(inflated, file);
  return { manifest, payload: inflated.subarray(payloadOffset) };
}

/** The bytes of a bundle that says whatever it is given. */
export const packBundle = ({ manifest, payload }: UnpackedBundle): Buffer =>
  gzipSync(Buffer.concat([encodeHeader(manifest), payload]));
