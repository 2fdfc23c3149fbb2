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

const CHAPTERS = 120;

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
    async function readBy(model: string, role: string): Promise<void> {
      openRun({ id: model, kind: 'ingest', hand: 'author' });
      const extractor = scriptedExtractor((passage) => {
        recordModelUsed(model, model);
        const quotes = passage.text.match(/Wren went on [^.]*\./g) ?? [];
        return quotes.map((quote) => item('character', 'Wren', { name: 'Wren', role }, [revealed('role', quote)]));
      });
      const input = { text, book: { title: 'Salt', logline: '' }, runId: model, readerModels: [model] };
      await runIngestionFunnel(input, { classifier: worthyClassifier(), extractor });
      finishRun(model, 'done');
    }
    await readBy('small', 'heroine');
    const ids = listCandidatesByStatus('pending').map(({ id }) => id);
    updateCandidateStatusBulk(ids, 'approved');
    await runPromotion(graph);
    await showLongWork(`${CHAPTERS} chapters about one heroine, read by a better model`, () =>
      readBy('better', 'protagonist'),
    );
    if (listCandidatesByStatus('pending').length !== 1) throw new Error('Her new role is no question.');
  });
