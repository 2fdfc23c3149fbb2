import { stackOf } from '../../../kit/closings';
import { type Recorder, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries, withTemporaryFolder } from '../../../kit/series';
import { findModule } from '../../../kit/sourceText';
import { checkAnswers, checkBudgetAndText, checkPlanning } from './packets';
import { checkAccepting, checkHistory } from './stored';

/** A reading by pasted packets is the paid reading without its provider. */

const PROVIDER_CLIENTS = [
  ...['claudeClient', 'googleFetch', 'generateGeminiContent'],
  ...['submitGeminiBatch', 'callOllama', 'ollamaClient'],
];

function checkSource({ ok }: Recorder): void {
  const packet = findModule('readingPacket').text;
  const door = findModule('readingPacketDoor').text;
  const recording = findModule('packets/recordReading').text;
  const extraction = findModule('reading/extraction').text;
  const replacing = findModule('reading/replaceReading').text;
  const funnel = findModule('reading/funnel').text;
  ok(
    '13. the pre-flight sheet carries the history, and both dialogs show it',
    /readHistory: historyFor\(contentHash/.test(findModule('services/ingestion/preflight').text) &&
      /<ReadHistoryBlock history=\{[\w.]*readHistory\}/.test(findModule('IngestPreflightDialog').text) &&
      /<ReadHistoryBlock history=\{[\w.]*plan\.history\}/.test(findModule('ReadWithYourAiDialog').text),
  );

  const hits = [
    ...[...PROVIDER_CLIENTS, 'fetch('].filter((name) => packet.includes(name)).map((name) => `readingPacket: ${name}`),
    ...PROVIDER_CLIENTS.filter((name) => (door + recording).includes(name)).map((name) => `door: ${name}`),
  ];
  ok(
    '14. the free read calls no model (no provider client; no fetch in the packet module)',
    hits.length === 0,
    hits.join(', '),
  );

  const calls = (text: string, ...openings: string[]): boolean => openings.every((opening) => text.includes(opening));
  ok(
    '15. one copy: the paid lane and the free read share the merge-and-insert, the intake, the steer and the parser',
    calls(extraction, 'replaceReading(documentId') &&
      calls(recording, 'replaceReading(documentId') &&
      calls(replacing, 'storeFindings(') &&
      findModule('reading/storeFindings').text.match(/\bmergeInSteps\(/g)?.length === 1 &&
      calls(funnel, 'intakeAndChunk(input', 'buildReadingSteer(') &&
      calls(door, 'intakeAndChunk(', 'buildReadingSteer(') &&
      calls(packet, 'buildExtraction(chunkId', 'renderSystemBlocks(book'),
  );
}

export const runReadingPacketSmoke = () =>
  selfCheck(
    {
      name: 'READING_PACKET',
      closing: {
        failed: ({ name, failed, count, labels }) =>
          `${name}_FAIL ${failed}/${count} — ${labels.map((label) => label.split(' ')[0]).join(' | ')}`,
        escaped: { line: (failure) => `  ✗ FATAL — ${stackOf(failure)}`, label: 'fatal' },
      },
    },
    async (recorder) => {
      checkPlanning(recorder);
      checkBudgetAndText(recorder);
      checkAnswers(recorder);
      await withEmptySeries(() => checkAccepting(recorder));
      await withTemporaryFolder((folder) => checkHistory(recorder, folder));
      checkSource(recorder);
    },
  );
