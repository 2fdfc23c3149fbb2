import { existsSync } from 'node:fs';
import { messageOf } from '../../../../shared/common/unknownValues';
import { HEX64 } from '../../../../shared/exchange/shelfIndex';
import type { SeriesRecord } from '../../../../shared/types/app/series';
import type { HeldTexts } from '../../../../shared/types/exchange/exchange';
import { listHeldHashes } from '../../../db/queries/exchange/seriesTexts';
import { listSeries } from '../../../db/queries/series/series';

/** Which of the series hold the texts with these hashes. */
export function alreadyHaveIn(hashes: string[], series: Pick<SeriesRecord, 'name' | 'dbPath'>[]): HeldTexts {
  const wanted = hashes.filter((hash) => HEX64.test(hash)).map((hash) => hash.toLowerCase());
  const held: HeldTexts = { byHash: {}, unread: [] };
  if (wanted.length === 0) return held;
  for (const { name, dbPath } of series.filter((one) => existsSync(one.dbPath))) {
    try {
      for (const hash of listHeldHashes(dbPath, wanted)) {
        held.byHash[hash] = [...new Set([...(held.byHash[hash] ?? []), name])];
      }
    } catch (failure) {
      held.unread.push({ series: name, reason: messageOf(failure) });
    }
  }
  return held;
}

export const alreadyHave = (hashes: string[]): HeldTexts => alreadyHaveIn(hashes, listSeries());
