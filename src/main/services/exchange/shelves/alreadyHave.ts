import { existsSync } from 'node:fs';
import { messageOf } from '../../../../shared/common/unknownValues';
import { HEX64 } from '../../../../shared/exchange/shelfIndex';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import type { HeldTexts } from '../../../../shared/types/exchange/exchange';
import { listHeldHashes } from '../../../db/queries/exchange/seriesTexts';
import { listSeries } from '../../../db/queries/series/series';

/** Which of the series hold the texts with these hashes. */
export function alreadyHaveIn(hashes: string[], series: Pick<SeriesRecord, 'name' | 'dbPath'>[]): HeldTexts {
  const validHashes = hashes.filter((hash) => HEX64.test(hash)).map((hash) => hash.toLowerCase());
  const heldTexts: HeldTexts = { byHash: {}, unread: [] };
  if (validHashes.length === 0) return heldTexts;
  for (const { name, dbPath } of series.filter((one) => existsSync(one.dbPath))) {
    try {
      for (const hash of listHeldHashes(dbPath, validHashes)) {
        heldTexts.byHash[hash] = [...new Set([...(heldTexts.byHash[hash] ?? []), name])];
      }
    } catch (failure) {
      heldTexts.unread.push({ series: name, reason: messageOf(failure) });
    }
  }
  return heldTexts;
}

export const alreadyHave = (hashes: string[]): HeldTexts => alreadyHaveIn(hashes, listSeries());
