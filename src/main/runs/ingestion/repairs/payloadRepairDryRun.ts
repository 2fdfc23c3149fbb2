/*
 * Prints the payload census from a copy of the series, and hashes the real database file before
 * and after to show that the file has stayed the same.
 */
import { sha256File } from '../../../files/filePieces';
import { withCopyOfSeries } from '../../kit/realSeries';
import { printPayloadCensus } from './payloadCensus';

export async function runPayloadRepairDryRun(dbPath: string): Promise<0 | 1> {
  // The comparison uses the same 16 characters that are printed.
  const hash = async () => (await sha256File(dbPath)).slice(0, 16);
  const before = await hash();
  await withCopyOfSeries(dbPath, () => printPayloadCensus(`PAYLOAD_REPAIR DRYRUN — ${dbPath}`));
  const after = await hash();
  console.log(`  PROVEN 0 WRITES: sha256 ${before} → ${after} ${before === after ? '✓ IDENTICAL' : '✗ CHANGED'}`);
  return before === after ? 0 : 1;
}
