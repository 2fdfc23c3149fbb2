/*
 * Promotes the held-back candidates in the real series, after a snapshot and inside one
 * transaction. The census says which candidates to park, and promoteAllBut promotes around them.
 * Counts taken before and after then tell whether characters, facts or citations were lost. The
 * application has to be closed, which is checked before the snapshot is made.
 */
import { join } from 'node:path';
import { countFacts } from '../../../db/queries/facts/bibleFacts';
import { countBareFacts, countEvidence } from '../../../db/queries/facts/evidenceRepairs';
import { getCandidate } from '../../../db/queries/ingestion/candidates';
import { listCharacterNames } from '../../../db/queries/records/characters/characterProfiles';
import { getInstallation } from '../../../services/app/installation';
import { backUpSeries, inOneTransaction, isApplicationOpen, printLines, withOpenedSeries } from '../../kit/realSeries';
import { printPayloadCensus } from './payloadCensus';
import { errorLines, promoteAllBut, promotedText } from './promotionSteps';

/**
 * Kept as functions, because each count is taken twice, once on either side of the promotion.
 */
const COUNTED = { characters: () => listCharacterNames().length, facts: countFacts, citations: () => countEvidence() };

async function repair(dbPath: string): Promise<0 | 1> {
  const parked = printPayloadCensus(`PAYLOAD_REPAIR LIVE — ${dbPath}`);
  const started = Object.entries(COUNTED).map(([name, count]) => ({ name, count, before: count() }));
  console.log(`  parked ${parked.length} unrelated unpromoted candidate(s) for the duration`);
  const summary = await promoteAllBut(parked);
  // Each candidate is fetched anew, since the objects in the parked list still carry the status
  // they had when the census read them.
  const stillPending = parked.filter(({ id }) => getCandidate(id)?.status === 'pending').length;
  const counts = started.map(({ name, count, before }) => ({ name, before, after: count() }));
  const [bare, hasFallen] = [countBareFacts(), counts.some(({ before, after }) => after < before)];
  printLines([
    `  RESTORED parked candidates — still pending (must be 0): ${stillPending}`,
    `  PROMOTED ${promotedText(summary)}`,
    ...errorLines('  ERRORS', summary, 8),
    `  ${counts.map(({ name, before, after }) => `${name} ${before} → ${after}`).join('   ')}`,
    `  BARE FACTS (must be 0): ${bare}`,
    `  NO COUNT DECREASED: ${hasFallen ? '✗ REGRESSION' : '✓'}`,
  ]);
  // Equal counts pass. Facts going from 120 to 119 give 1, and so does a single bare fact, even if
  // the promotion itself reported no errors.
  return hasFallen || bare > 0 ? 1 : 0;
}

/** Promotes the approved candidates that a value which is no text has held back, and no others. */
export async function runPayloadRepair(dbPath: string): Promise<0 | 1> {
  const snapshots = join(getInstallation().userDataFolder, '_snapshots-20-01');
  if (isApplicationOpen(dbPath)) {
    console.log('  ✗ DB IS NOT FREE (Taleweft is open) — close the app and retry.');
    return 1;
  }
  console.log(`  SNAPSHOT: ${await backUpSeries(dbPath, snapshots)}`);
  // Parked candidates are pending while the promotion runs, so both changes of their status have
  // to lie in the same transaction as the promotion.
  return withOpenedSeries(dbPath, () => inOneTransaction(() => repair(dbPath)));
}
