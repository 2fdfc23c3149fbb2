import { join } from 'node:path';
import { isDeepStrictEqual as same } from 'node:util';
import { createDatabase, getDatabase, getRawDatabase, schema } from '../../../../db/database';
import { listCandidatesByDocument } from '../../../../db/queries/ingestion/candidates';
import { getRunsForDocument } from '../../../../db/queries/ingestion/ingestionRuns';
import { acceptPacketAnswer } from '../../../../services/ingestion/packets/readingPacketDoor';
import { readHistoryFor } from '../../../../services/ingestion/readHistory';
import { storeText } from '../../../kit/citedText';
import type { Recorder } from '../../../kit/selfCheck';
import { seedDocument } from '../../kit/seeds';
import { finding } from './packets';

/** What a pasted answer leaves in the series, and what the history makes of it. */

const MODEL = 'Test Chat Model 1';
const TEXT = [1, 2, 3, 4, 5, 6]
  .map((n) => `Chapter ${n}\n\n${'The ferry crossed at sunset. '.repeat(120)}`)
  .join('\n\n');

export async function checkAccepting({ ok }: Recorder): Promise<void> {
  const documentId = seedDocument('Free read fixture', TEXT, 'free-read-fixture', { triaged: false });
  const accept = (pasted: string) =>
    acceptPacketAnswer({
      documentId,
      index: 1,
      pasted,
      hand: 'third_party',
      materialKind: 'prose',
      model: MODEL,
      sizeTokens: 100000,
      book: { title: 'Fixture', logline: '' },
    });
  const stored = () => listCandidatesByDocument(documentId);
  const threePendingUnder = (id?: string): boolean =>
    stored().length === 3 && stored().every(({ status, runId }) => status === 'pending' && runId === id);

  const refused = await accept('I could not read the passages, sorry.');
  ok(
    '9. an answer with no JSON changes nothing',
    !refused.report.readable && !refused.runId && stored().length === 0 && getRunsForDocument(documentId).length === 0,
    refused,
  );

  const answer = JSON.stringify({
    P1: { items: [finding('Mara'), finding('Tobin')], confidence: 'high' },
    P2: { items: [finding('Ilse')], confidence: 'medium' },
  });
  const first = await accept(answer);
  const [run] = getRunsForDocument(documentId);
  ok(
    '10. an answer lands as PENDING proposals under a run: route pasted, the named model, done, passages counted',
    threePendingUnder(first.runId) &&
      same(
        [run?.provider, run?.modelsUsed, run?.state, run?.chunksSubmitted, run?.disposition],
        ['pasted', [MODEL], 'done', 2, 'proposal'],
      ),
    { first, run, count: stored().length },
  );

  const { runId, replaced } = await accept(answer);
  ok(
    '11. pasting the same answer again replaces, never doubles',
    replaced === 3 && runId !== first.runId && threePendingUnder(runId),
    { count: stored().length, replaced },
  );
}

type PlantedRun = [provider: string, model: string, chunksSubmitted: number];

function plantRuns(...runs: PlantedRun[]): void {
  const documentId = storeText('Doc', 'The same text.', 'same-text').id;
  const rows = runs.map(([provider, model, chunksSubmitted], at) => ({
    id: `r${at}`,
    documentId,
    kind: 'ingest',
    provider,
    chunksSubmitted,
    modelsUsed: JSON.stringify([model]),
    startedAt: `2026-09-0${at + 1}T10:00:00Z`,
  }));
  getDatabase().insert(schema.ingestionRuns).values(rows).run();
}

const PLANTED_SERIES = {
  One: () => plantRuns(['anthropic', 'claude-sonnet-4-6', 40], ['ollama', 'qwen2.5:latest', 0]),
  Two: () => plantRuns(['pasted', 'Gemini in the app', 12], ['pasted', 'Gemini in the app', 30]),
  Three() {
    plantRuns(['google', 'gemini-x', 5]);
    getRawDatabase().exec('ALTER TABLE ingestion_runs DROP COLUMN chunks_submitted');
  },
};

export async function checkHistory({ ok }: Recorder, folder: string): Promise<void> {
  const series = [];
  for (const [name, plant] of Object.entries(PLANTED_SERIES)) {
    const dbPath = join(folder, `${name}.db`);
    await createDatabase(dbPath, plant);
    series.push({ name, dbPath, current: name === 'One' });
  }
  const history = readHistoryFor('same-text', series, ['claude-sonnet-4-6', 'somebody-else']);
  const lines = history.lines.map((line) => [
    line.series,
    line.thisSeries,
    line.route,
    line.model,
    line.reads,
    line.passages,
  ]);
  ok(
    '12. the history: one text across series, paid + pasted, the repeat flagged, a no-op run left out, an older series unread',
    same(lines, [
      ['One', true, 'key', 'claude-sonnet-4-6', 1, 40],
      ['Two', false, 'pasted', 'Gemini in the app', 2, 30],
    ]) &&
      history.repeats.map(({ model }) => model).join() === 'claude-sonnet-4-6' &&
      history.unread.map((unread) => unread.series).join() === 'Three',
    history,
  );
}
