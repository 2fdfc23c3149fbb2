import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { ratifyFactsByIds } from '../../src/main/db/queries/facts/bibleFacts';
import { getDocument } from '../../src/main/db/queries/facts/documents';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { assembleRatificationQueue } from '../../src/main/services/facts/bibleFacts';
import { locateQuote } from '../../src/shared/facts/quotes/quoteLocator';
import { show, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { medianMs } from '../kit/timing';

const RULED_FACTS = 90_000;
const QUOTES = 10_000;

/** Places quotes of a dozen words as a reading does: each with the passage around it, and only where it is unique. */
function locateQuotes(id: string, content: string): void {
  const step = Math.floor(content.length / (QUOTES + 1));
  for (let at = 0; at < QUOTES * step; at += step) {
    const from = content.indexOf(' ', at) + 1;
    const window = { charStart: Math.max(0, from - 1_000), charEnd: from + 1_000 };
    locateQuote(id, content, content.slice(from, from + 80), window, { refuseAmbiguous: true });
  }
}

/** Ruling on most facts of a long series at once, and finding a book's quotes. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const series = join(folder, 'taleweft.db');
    copyFileSync(longSeries(), series);
    initDatabase(series);
    const raw = getRawDatabase();

    show(within(200, 'the ratification queue'), await medianMs(5, () => assembleRatificationQueue({})));

    const inQueueOrder = raw.prepare('SELECT id FROM bible_facts ORDER BY subject_kind, subject_ref, field LIMIT ?');
    const ids = inQueueOrder.pluck().all(RULED_FACTS) as string[];
    const ruling = await medianMs(3, (run) => ratifyFactsByIds(ids, run % 2 === 0, 'human'));
    const flip = raw.prepare(
      'UPDATE bible_facts SET ratified = NOT ratified WHERE id IN (SELECT value FROM json_each(?))',
    );
    show(
      within(2000, 'ruling on 90,000 facts'),
      ruling,
      await medianMs(3, () => flip.run(JSON.stringify(ids))),
      'no history',
    );
    showHold(ruling, 'a ruling is one act, on all facts or none');

    const documentId = raw.prepare('SELECT id FROM documents').pluck().get() as string;
    const content = getDocument(documentId)?.content ?? '';
    show(within(3000, 'locating 10,000 quotes'), await medianMs(5, () => locateQuotes(documentId, content)));
    closeDatabase();
  });
