import { getRawDatabase, inTransaction, runInSeriesContext } from '../../src/main/db/database';
import { listCharacterProfiles } from '../../src/main/db/queries/records/characters/characterProfiles';
import { listBooks } from '../../src/main/db/queries/sections/books';
import { resolveTwoReadings } from '../../src/main/services/disclosure/asOf';
import { listAsOfCutoffs, orderForRequest } from '../../src/main/services/disclosure/chapterOrder';
import { assembleExposureAudit } from '../../src/main/services/disclosure/exposureAudit';
import { assembleGraphAsOf } from '../../src/main/services/disclosure/graphAsOf';
import { resolveTimelineAsOf, resolveTimelineToldOrder } from '../../src/main/services/disclosure/timelineAsOf';
import { assembleGraph } from '../../src/main/services/knowledge/graphAssembly';
import { deriveTimelineInSlices } from '../../src/main/services/timeline/deriveTimeline';
import { show, showHold, within } from '../kit/figures';
import { inserter } from '../kit/longSeries';
import { withLongWorld } from '../kit/longWorld';
import { longestHoldMs, medianMs } from '../kit/timing';

const PERSONA_LINKS = 100;
const DISCLOSED_FACTS = 2_500;

function plantDisclosures(names: string[], chapterId: string): void {
  const insert = inserter(getRawDatabase());
  for (let at = 0; at < PERSONA_LINKS; at += 1) {
    const [ref_a = '', ref_b = ''] = names.slice(at * 2, at * 2 + 2).sort();
    insert('entity_variants', { kind: 'persona', ref_a, ref_b, linked_by: 'human' });
  }
  const facts = getRawDatabase()
    .prepare<[number], string>('SELECT id FROM bible_facts LIMIT ?')
    .pluck()
    .all(DISCLOSED_FACTS);
  const said = {
    knower_kind: 'audience',
    position_rung: 'chapter',
    position_ref: chapterId,
    source: 'derived',
    asserted_by: 'tool',
  };
  for (const fact_id of facts) {
    for (const event_kind of ['exposed', 'recognized'])
      insert('fact_disclosures', { id: `${fact_id} ${event_kind}`, fact_id, event_kind, ...said });
  }
}

/** What a reader knows at the last chapter of the last book, where nothing is left to skip. */
export const measure = (): Promise<void> =>
  withLongWorld(async (dbPath) => {
    await runInSeriesContext(dbPath, deriveTimelineInSlices);
    const bookId = listBooks().at(-1)?.id ?? '';
    const cutoff = listAsOfCutoffs(bookId).cutoffs.at(-1)?.position;
    if (!cutoff) throw new Error('The long series has no chapter to read up to.');
    const order = orderForRequest(bookId, null);
    const names = listCharacterProfiles().map(({ name }) => name);
    inTransaction(() => plantDisclosures(names, cutoff.ref));

    const graphAsOf = () => assembleGraphAsOf(cutoff, { order });
    show(
      within(2000, 'the graph as of a chapter'),
      await medianMs(3, graphAsOf),
      await medianMs(1, assembleGraph),
      'whole graph',
    );
    showHold(await longestHoldMs(graphAsOf));
    show('the timeline as of a chapter', await medianMs(3, () => resolveTimelineAsOf(cutoff, order)));
    show('the timeline in told order', await medianMs(3, () => resolveTimelineToldOrder(bookId, order)));
    show(within(1000, 'the exposure audit'), await medianMs(3, () => assembleExposureAudit(order)));
    show(
      'two readings of a character',
      await medianMs(9, (run) => resolveTwoReadings('character', names[run] ?? '', cutoff, order)),
    );
  });
