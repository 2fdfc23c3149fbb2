import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { type Label, within } from '../kit/figures';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnLongSeries } from '../kit/startOnSeries';

const RUNS = 5;

/** Gives every fact a claim that the book doesn't hold and an earlier value; every tenth becomes an inference. */
function fillQueues(dbPath: string): void {
  initDatabase(dbPath);
  getRawDatabase().exec(`
    INSERT INTO citation_review_queue
      (id, claim_key, evidence_id, fact_id, subject_kind, subject_ref, field, document_id, claim, char_start, char_end)
    SELECT evidence.id, evidence.id, evidence.id, fact.id, subject_kind, subject_ref, field, chunk.document_id,
      quote || ' indeed', chunk.char_start, chunk.char_end
    FROM bible_facts AS fact
      JOIN bible_fact_evidence AS evidence ON evidence.fact_id = fact.id
      JOIN ingestion_chunks AS chunk ON chunk.id = evidence.chunk_id
    ORDER BY chunk.document_id;
    INSERT INTO superseded_records (id, subject_kind, subject_ref, field, superseded_value, origin, superseded_by)
    SELECT id, subject_kind, subject_ref, field, 'once ' || asserted_value, origin, 'human' FROM bible_facts;
    UPDATE bible_facts SET origin = 'inferred', reasoning = asserted_value WHERE rowid % 10 = 0;
    UPDATE bible_fact_evidence SET locator = 'context'
    WHERE fact_id IN (SELECT id FROM bible_facts WHERE origin = 'inferred')`);
  closeDatabase();
}

/** The ratification and citation queues and the retcon ledger with 100,000 rows each, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnLongSeries(userDataFolder, fillQueues);
    const { time: timeAct, showMedians } = createStopwatch(page, 1000);
    const time = (what: Label, name: string, isShown: string) =>
      timeAct(what, 'click', () => page.getByRole('button', { name, disabled: false }).first().click(), isShown);
    const firstRow = (list: string): string => has(`ul[aria-label=${list}] li`);
    async function timeRuling(what: Label, name: string, list: string): Promise<void> {
      const text = `${firstRow(list)}.textContent`;
      await time(what, name, `${text} !== ${JSON.stringify(await page.evaluate(text))}`);
    }

    await page.getByText('connected', { exact: true }).waitFor({ timeout: 120_000 });
    const group = page.locator('[aria-controls=nav-group-ingest][aria-expanded=false]');
    if (await group.isVisible()) await group.click();
    for (let run = 0; run < RUNS; run += 1) {
      await time(within(1000, 'opening the ratification queue'), 'Ratification', firstRow('Facts'));
      await page.getByRole('checkbox').first().check();
      await timeRuling(within(200, 'a fact ratified and shown'), 'Ratify selected', 'Facts');
      await time('selecting 100,000 facts', 'Select all', `/\\d{3} selected/.test(${has('main')}.textContent)`);
      await time(within(1000, 'opening the quotes to check'), 'Quotes to check', firstRow('Claims'));
      await timeRuling(within(200, 'a verdict filed and shown'), 'Accept quote as-is', 'Claims');
      await time(within(1000, 'opening the retcon ledger'), 'Retcons', firstRow('Retcons'));
    }
    await page.close();
    await ended;

    showMedians();
  });
