/*
 * Words the sentences shown after an export, turning raw byte counts and record counts into
 * readable figures.
 */
import { bundleCountLabel } from '../../../shared/exchange/exchangeWords';
import { countRecords } from '../../../shared/exchange/readable/format';
import type { BundleExportOutcome } from '../../../shared/types/exchange/exchange';
import type { ReadableExportOutcome } from '../../../shared/types/exchange/readable';

/**
 * Divides by 1024 twice and keeps one decimal: 5,242,880 bytes become "5.0 MB".
 */
const filesAndSize = ({ entryCount, bytes }: BundleExportOutcome): string =>
  `${entryCount} files, ${(bytes / 1024 ** 2).toFixed(1)} MB`;

export const shortBundleNote = (name: string, bundle: BundleExportOutcome): string =>
  `Exported “${name}” — ${filesAndSize(bundle)}`;

export function bundleNote(name: string, bundle: BundleExportOutcome): string {
  // A table missing from `counts` is reported as 0.
  const countOf = (table: string): string => bundleCountLabel(table, bundle.counts[table] ?? 0);
  return `Exported “${name}”: ${filesAndSize(bundle)}, to ${bundle.destFile}. It holds ${countOf('chapters')}, ${countOf('record_saves')} and ${countOf('entity_images')}.`;
}

/**
 * Sizes here are in whole kilobytes, so 10,240 bytes read "10 KB" and anything under 512 bytes
 * reads "0 KB".
 */
export function readableNote(name: string, { records, bytes, destFile }: ReadableExportOutcome): string {
  return `Exported “${name}” as a readable file: ${countRecords(records).toLocaleString()} records, ${(bytes / 1024).toFixed(0)} KB, to ${destFile}.`;
}
