import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { within } from '../kit/figures';
import { createStopwatch, has } from '../kit/shownAfter';
import { startOnLongSeries } from '../kit/startOnSeries';

const RUNS = 5;

/** One pending candidate for each of the 100,000 facts, with its passage. */
function fillReviewList(dbPath: string): void {
  initDatabase(dbPath);
  getRawDatabase().exec(`
    INSERT INTO ingestion_candidates
      (id, candidate_type, title, payload, field_provenance, quality_grade, relevance_grade, rationale)
    SELECT fact.id, iif(fact.rowid % 3, 'character', 'prop'), substr(quote, 1, 20) || subject_ref,
      json_object('name', subject_ref, field, asserted_value, 'description', quote || quote),
      json_array(json_object('field', field, 'origin', 'revealed', 'confidence', 'high', 'quote', quote)),
      iif(fact.rowid % 2, 'high', 'medium'), iif(fact.rowid % 5, 'high', 'low'), quote
    FROM bible_facts AS fact JOIN bible_fact_evidence AS evidence ON evidence.fact_id = fact.id
    GROUP BY fact.id ORDER BY fact.rowid`);
  closeDatabase();
}

/** The review of 100,000 candidates, in the real window. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (userDataFolder) => {
    const { page, ended } = await startOnLongSeries(userDataFolder, fillReviewList);
    const { time, showMedians } = createStopwatch(page, 1000);
    const click = (name: string) => () => page.getByRole('button', { name }).first().click();
    async function timeRuling(what: string): Promise<void> {
      await page.waitForTimeout(1000);
      await page.getByRole('list', { name: 'Candidates' }).getByRole('button').first().click();
      const counts = `${has('main [role=radiogroup]')}.textContent`;
      const isCounted = `${counts} !== ${JSON.stringify(await page.evaluate(counts))}`;
      await time(within(200, what), 'keydown', () => page.keyboard.press('a'), isCounted);
    }

    await page.getByText('connected', { exact: true }).waitFor({ timeout: 120_000 });
    const group = page.locator('[aria-controls=nav-group-ingest][aria-expanded=false]');
    if (await group.isVisible()) await group.click();
    for (let run = 0; run < RUNS; run += 1) {
      await page.evaluate("location.hash = '/search'");
      await time(
        within(1000, 'opening the review list'),
        'click',
        click('Ingestion Review'),
        has('ul[aria-label=Candidates] li'),
      );
      await page.getByRole('radio', { name: 'Pending' }).click();
      await timeRuling('a candidate approved and shown');
      await page.getByLabel('Order').selectOption('title');
      await timeRuling('… in the order of the titles');
      await page.getByRole('searchbox').fill('e');
      await timeRuling('… and with a search');
      await page.getByRole('searchbox').fill('');
      await time('selecting 100,000 candidates', 'click', click('Select all'), has('[aria-label^="The ticked"]'));
    }
    await page.close();
    await ended;

    showMedians();
  });
