/*
 * Clears the promotion stamps, sends the approved candidates through the queue again and compares
 * how many character columns hold text before and after. The two measurements use the same fields,
 * so their difference comes from the number of characters and from what was filled or emptied.
 * Bare facts are counted at the end.
 */
import { countBareFacts } from '../../../db/queries/facts/evidenceRepairs';
import { SUBJECT_ROWS } from '../../../db/queries/facts/subjectRows';
import { clearPromotionStamps } from '../../../db/queries/ingestion/candidates';
import { listCharacterNames } from '../../../db/queries/records/characters/characterProfiles';
import { printLines, repairSeries } from '../../kit/realSeries';
import { promotedText, promoteQueue } from './promotionSteps';

/**
 * These have to match the keys of a character's row. A name that matches none would count as an
 * empty cell for each character and lower the share without an error.
 */
const MEASURED_FIELDS = [
  ...['fullName', 'age', 'role', 'occupation', 'build', 'distinctiveFeatures', 'movementStyle', 'wardrobeTendency'],
  ...['coreMotivation', 'greatestFear', 'fatalFlaw', 'moralCode', 'defenseMechanisms', 'vocabularyLevel'],
  ...['humorStyle', 'stressResponse', 'primaryLanguage', 'psychology', 'arcStartState', 'arcGrowthDirection'],
  ...['arcEndState', 'currentStatus', 'secrets', 'runningThreads'],
];

function measureProfiles() {
  const rows = listCharacterNames().map((name) => SUBJECT_ROWS.character?.(name));
  // Blank text counts as empty, and a character without a row as empty throughout. With 24 fields,
  // two characters make 48 cells, so 30 filled ones read "30/48".
  const cells = rows.flatMap((row) => MEASURED_FIELDS.map((field) => String(row?.[field] ?? '').trim()));
  const filled = cells.filter(Boolean).length;
  return { rows: rows.length, filled, share: `${filled}/${cells.length}` };
}

/** Promotes every approved candidate once more, and tells how much fuller that makes the characters. */
export const runRepromoteDump = (dbPath: string): Promise<0> =>
  repairSeries(dbPath, {}, async () => {
    // Has to be measured before the promotion, which overwrites what it is compared with.
    const before = measureProfiles();
    clearPromotionStamps();
    const summary = await promoteQueue();
    const after = measureProfiles();
    const change = after.filled - before.filled;
    printLines([
      `REPROMOTE_LIVE graphRebuilt(chars=${summary.charactersInGraph}) re-promoted ${promotedText(summary)}`,
      `REPROMOTE_FILLED chars=${before.rows} filled ${before.share} -> ${after.share}  (Δ ${change < 0 ? '' : '+'}${change})`,
      `REPROMOTE_BARE_FACTS ${countBareFacts()} (must be 0)`,
    ]);
    return 0 as const;
  });
