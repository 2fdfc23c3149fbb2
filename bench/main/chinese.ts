import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { searchAll } from '../../src/main/db/queries/knowledge/search';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { show, within } from '../kit/figures';
import { cachedSeries, dice, inserter, writeBook } from '../kit/longSeries';
import { medianMs } from '../kit/timing';

const BOOKS = 10;
const PASSAGES_A_BOOK = 500;
const CLAUSES_A_PASSAGE = 150;
const SIGNS = 3_000;
const HERO = '悟空';

/** Ten books of 600,000 signs. Some signs are far more frequent than the rest, and hardly any clause comes twice. */
const chineseSeries = (): string =>
  cachedSeries('chinese-series-1', (path) => {
    initDatabase(path);
    const roll = dice(1592);
    const sign = (): string => String.fromCharCode(0x4e00 + roll(1 + roll(SIGNS)));
    const clause = (): string => {
      const signs = Array.from({ length: 3 + roll(10) }, sign).join('');
      return roll(50) === 0 ? HERO + signs : signs;
    };
    const passage = (): string => `${Array.from({ length: CLAUSES_A_PASSAGE }, clause).join('，')}。`;
    const insert = inserter(getRawDatabase());
    inTransaction(() => {
      for (let book = 1; book <= BOOKS; book += 1) {
        writeBook(insert, book, Array.from({ length: PASSAGES_A_BOOK }, passage));
      }
    });
  });

/** No blank parts the words of these books, so the index knows none of them. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const series = join(folder, 'taleweft.db');
    copyFileSync(chineseSeries(), series);
    initDatabase(series);
    for (const [what, typed] of [
      ['ten books in Chinese: a search for the hero', HERO],
      ['… for one sign', '一'],
      ['… for two words', `${HERO} 丁七`],
    ] as const) {
      show(within(500, what), await medianMs(5, () => searchAll(typed)));
    }
    closeDatabase();
  });
