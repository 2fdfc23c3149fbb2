/*
 * Previews a bundle, or makes a series of it. An import reads the manifest for name and slug,
 * prepares a target, unpacks into its staging folder, and examines and upgrades the database
 * there; only then is the series landed. Whatever fails after the target is prepared discards it
 * and is thrown on to the caller.
 */
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { messageOf } from '../../../../shared/common/unknownValues';
import { BUNDLE_DB_ENTRY } from '../../../../shared/exchange/bundleFormat';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import type {
  BundleImportPreview,
  BundleManifest,
  ForeignCodeReport,
} from '../../../../shared/types/exchange/exchange';
import { findDamage, upgradeImportedDatabase } from '../../../db/queries/exchange/importedDatabase';
import {
  afterOtherImports,
  assertTypedNameFree,
  discardImport,
  landImport,
  prepareImportTarget,
  proposeSlugFor,
} from '../importTarget';
import { extractBundle, readBundleManifest } from './extractBundle';

export interface BundleImportOptions {
  file: string;
  userDataDir: string;
  /** The name that the author typed. */
  nameOverride?: string | null;
  newId?: () => string;
}

export interface ImportedBundle {
  series: SeriesRecord;
  manifest: BundleManifest;
  slugChanged: boolean;
  originalSlug: string;
  foreignCode: ForeignCodeReport;
  /** How many rows of the database broke a rule of their table. */
  leftOut: number;
}

/** What a bundle holds and where it would be filed. Nothing is written. */
export async function previewBundle(file: string, userDataDir: string): Promise<BundleImportPreview> {
  const manifest = await readBundleManifest(file);
  const proposedSlug = proposeSlugFor(manifest.series.name, userDataDir);
  // Compares a proposal only. The import sets its own slugChanged from the series that was landed.
  const slugChanged = proposedSlug !== manifest.series.slug;
  return { file, manifest, fileBytes: statSync(file).size, proposedSlug, slugChanged };
}

function assertTablesKnown({ tables, appVersion }: BundleManifest, knownTables: string[]): void {
  const creatableTables = new Set(knownTables);
  const unknownTables = tables.filter((table) => !creatableTables.has(table));
  if (unknownTables.length === 0) return;
  // Names at most five tables: with seven unknown ones, the first five are followed by an
  // ellipsis, while the message still gives the count of 7.
  const names = [...unknownTables.slice(0, 5), ...(unknownTables.length > 5 ? ['…'] : [])].join(', ');
  throw new Error(
    `This bundle was made by a newer version of Taleweft (${appVersion}). Its corpus contains ${unknownTables.length} table(s) this build does not know how to create: ${names}. Update Taleweft and try again.`,
  );
}

const damaged = (detail: string): Error =>
  new Error(`The database in this bundle is damaged or is not a series (${detail}).`);

async function stageSeries(file: string, stagingDir: string): Promise<Pick<ImportedBundle, 'foreignCode' | 'leftOut'>> {
  const { manifest } = await extractBundle(file, stagingDir);
  const dbPath = join(stagingDir, BUNDLE_DB_ENTRY);
  try {
    // Runs before the upgrade, which takes its findings, and a fatal one stops the import before
    // the upgrade starts.
    const damage = await findDamage(dbPath);
    if (damage.fatal) throw damaged(damage.fatal);
    const { knownTables, ...report } = upgradeImportedDatabase(dbPath, damage);
    // The known tables are a result of the upgrade, so this check can't come earlier. They are
    // split off above to keep them out of the returned report.
    assertTablesKnown(manifest, knownTables);
    return report;
  } catch (failure) {
    // The usual sentences for these would send the author to mend a story of their own.
    if (!/^SQLITE_(NOTADB|CORRUPT|ERROR|CONSTRAINT)/.test(String((failure as NodeJS.ErrnoException).code)))
      throw failure;
    // Only errors with one of these SQLite codes are reworded. The errors made in this block carry
    // no code, so they pass through with their own message.
    throw damaged(messageOf(failure));
  }
}

/** Makes a new series of a bundle or collection, without opening it. A failure leaves nothing behind. */
export function importBundle({ file, userDataDir, nameOverride, newId }: BundleImportOptions): Promise<ImportedBundle> {
  return afterOtherImports(async () => {
    // Comes before the bundle is opened, so a name that is turned down costs no inflating.
    assertTypedNameFree(nameOverride);
    const manifest = await readBundleManifest(file);
    const sent = manifest.series;
    // A name that is missing, null or only spaces falls back to the one in the manifest.
    const name = nameOverride?.trim() || sent.name;
    // Stays outside the try, since discardImport needs a target and there is none if this call
    // throws.
    const target = prepareImportTarget(name, sent.slug, userDataDir);
    try {
      const report = await stageSeries(file, target.stagingDir);
      const series = landImport(target, newId, name, sent.description);
      // The slug is taken from the landed series, and the manifest's own is returned beside it so
      // that a caller can show both.
      return { series, manifest, slugChanged: series.slug !== sent.slug, originalSlug: sent.slug, ...report };
    } catch (failure) {
      discardImport(target);
      throw failure;
    }
  });
}
