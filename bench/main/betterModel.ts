/*
 * Has one made-up novel read twice, under two model names, and times the second reading and its
 * promotion. The first reading is approved and promoted beforehand, so the second meets findings
 * that are already there. Both quote the same sentences but word the fields differently, and the
 * run fails if the second leaves anything pending.
 */
import { switchDatabase } from '../../src/main/db/database';
import { listCandidatesByStatus, updateCandidateStatusBulk } from '../../src/main/db/queries/ingestion/candidates';
import { finishRun, openRun, recordModelUsed } from '../../src/main/db/queries/ingestion/ingestionRuns';
import { scriptedExtractor, worthyClassifier } from '../../src/main/runs/ingestion/kit/engines';
import { item, revealed } from '../../src/main/runs/ingestion/kit/items';
import { withGraph } from '../../src/main/runs/kit/graph';
import { runPromotion } from '../../src/main/services/ingestion/promotion';
import { runIngestionFunnel } from '../../src/main/services/ingestion/reading/funnel';
import { toRoman } from '../../src/shared/common/romanNumerals';
import { showLongWork } from '../kit/timing';

const CHAPTERS = 200;

function makeChapter(number: number): string {
  const lines = Array.from({ length: 60 }, (_, line) =>
    line % 30 === 15
      ? `Wren went on past the lamp called ${toRoman(number)} ${toRoman(line)}.`
      : `Lantern ${line} of harbour ${toRoman(number)} was counted before the tide came to rest.`,
  );
  return `Chapter ${number}: Harbour ${toRoman(number)}\n\n${lines.join(' ')}`;
}

/** A long novel in which every passage tells of its heroine, read again by a model that says the same in other words. */
export const measure = (): Promise<void> =>
  withGraph(async (graph) => {
    switchDatabase(':memory:');
    const text = Array.from({ length: CHAPTERS }, (_, at) => makeChapter(at + 1)).join('\n\n');
    async function readBy(model: string, role: string): Promise<string[]> {
      openRun({ id: model, kind: 'ingest', hand: 'author' });
      // Answers with one item for each sentence about Wren in the passage, and with none where
      // there is no such sentence. All three fields carry the role, so another role changes every
      // value, while the quotation that proves them stays the same.
      const extractor = scriptedExtractor((passage) => {
        recordModelUsed(model, model);
        const quotes = passage.text.match(/Wren went on [^.]*\./g) ?? [];
        const fields = { role, occupation: `${role} at sea`, greatestFear: `the sea of the ${role}` };
        return quotes.map((quote) => {
          const proofs = Object.keys(fields).map((field) => revealed(field, quote));
          return item('character', 'Wren', { name: 'Wren', ...fields }, proofs);
        });
      });
      const input = { text, book: { title: 'Salt', logline: '' }, runId: model, readerModels: [model] };
      await runIngestionFunnel(input, { classifier: worthyClassifier(), extractor });
      finishRun(model, 'done');
      // Listed before the approval, which takes them out of the pending ones. The next reading
      // thus starts with none pending, and what it returns is its own.
      const ids = listCandidatesByStatus('pending').map(({ id }) => id);
      updateCandidateStatusBulk(ids, 'approved');
      return ids;
    }
    await readBy('small', 'heroine');
    await runPromotion(graph);
    const asked = await showLongWork(`${CHAPTERS} chapters about one heroine, read by a better model`, () =>
      readBy('better', 'protagonist'),
    );
    // Guards the measurement: had the new wording raised candidates to decide on, the time above
    // would be that of another case.
    if (asked.length !== 0) throw new Error('The same sentences are a question.');
    await showLongWork('… promoting what it says of her', () => runPromotion(graph), 'one finding is one act');
  });
