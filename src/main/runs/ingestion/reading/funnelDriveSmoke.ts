/*
 * Runs the whole ingestion funnel with a scripted classifier and extractor and checks what each
 * way of ending leaves in the database. `drive` is the centre: it runs one reading, catches its
 * failure as a value, and notes the progress reports and the tables whose row counts changed. The
 * checks then compare the candidate queue before and after, or count what the scripted engines
 * were asked. Drives within one check share a series, because reuse of earlier work is what they
 * test; separate checks start from an empty one.
 */
import { messageOf } from '../../../../shared/common/unknownValues';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import type { FunnelSummary } from '../../../../shared/types/ingestion/reading';
import { getRawDatabase } from '../../../db/database';
import { listAllCandidates } from '../../../db/queries/ingestion/candidates';
import { getRun, openRun } from '../../../db/queries/ingestion/ingestionRuns';
import { listTables, rowCount } from '../../../db/upgrade/probes';
import { isAbortError, throwIfCancelled } from '../../../services/ai/laneProgress';
import type { Extractor } from '../../../services/ingestion/reading/extraction';
import { type FunnelInput, runIngestionFunnel } from '../../../services/ingestion/reading/funnel';
import type { ChunkClassifier } from '../../../services/lanes/triageClassifier';
import type { Closing, Outcome } from '../../kit/closings';
import { withNeutralProviderEnv } from '../../kit/gateEnvNeutral';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { scriptedExtractor, worthyClassifier } from '../kit/engines';
import { hallowayLedger, sheetUnder } from '../kit/halloway';
import { item } from '../kit/items';
import { refuseNetwork } from '../kit/network';

const BOOK = { title: 'The Watermark Evenings', logline: 'Six stages, one call.' };
const FUNNEL_MAY_WRITE = ['documents', 'ingestion_chunks', 'ingestion_candidates', 'document_tables'];

const EVENING = `Brannock turned the photograph over in his hands and said nothing for a long moment.
"The paper is not English, you will observe," he remarked at last.
Penhallow leaned closer, and the gaslight showed on the card a watermark that he had not seen.
"It comes from Moravia, and the woman who ordered it did not mean it to be read by us."
He set it down upon the table with the care that he kept for things that matter.`;
/**
 * The closing line numbers the evenings from 1 to 24, so no two paragraphs are the same text.
 */
const SOURCE = Array.from(
  { length: 24 },
  (_, index) => `${EVENING}\nThis was evening ${index + 1}, and Penhallow recorded it.`,
).join('\n\n');

const BRANNOCK = item('character', 'Ambrose Brannock', { occupation: 'consulting detective' });
const PENHALLOW = item('character', 'Dr. Penhallow', { psychology: 'loyal' });
/**
 * The flag tells a chunk without an answer from one that was read and found empty; low confidence
 * alone does not say that, as `checkUnsureChunk` shows.
 */
const FAILED = { items: [], confidence: 'low', failed: true } satisfies Partial<ChunkExtraction>;

const answering = (throwAfter?: number) => scriptedExtractor(() => [BRANNOCK], { throwAfter });
/**
 * The position counts within one call to `extract` and starts at 0 again with the next.
 */
const byPosition = (answer: (position: number) => Omit<ChunkExtraction, 'id'>): Extractor => ({
  extract: async (chunks) => chunks.map(({ id }, position) => ({ id, ...answer(position) })),
});
const failing = byPosition(() => FAILED);
const mixed = byPosition((position) => (position % 2 === 0 ? FAILED : { items: [PENHALLOW], confidence: 'high' }));

/**
 * Raises the interrupt inside its own process; the listener set by `drive` aborts the signal at
 * once, and the next line throws. The answer at the end is reached only if the signal did not get
 * through, and then the check finds no failure.
 */
const interrupting: Extractor = {
  async extract(chunks, _book, _known, _prior, progress) {
    process.emit('SIGINT');
    throwIfCancelled(progress?.signal, 'extraction cancelled by interrupt');
    return chunks.map(({ id }) => ({ id, items: [], confidence: 'high' }));
  },
};

interface Drive {
  summary?: FunnelSummary;
  failure?: unknown;
  /** What was reported, as "stage: detail". */
  reports: string[];
  changedTables: string[];
}

/**
 * The default classifier is made anew for each call, so its counters do not run on from one drive
 * to the next.
 */
async function drive(
  extractor: Extractor,
  input: Partial<FunnelInput> = {},
  classifier: ChunkClassifier = worthyClassifier(),
) {
  const raw = getRawDatabase();
  // Tables are compared by their number of rows, so a row updated in place does not count as a
  // change.
  const before = new Map(listTables(raw).map((table) => [table, rowCount(raw, table)]));
  const outcome: Drive = { reports: [], changedTables: [] };
  const cancel = new AbortController();
  const onInterrupt = (): void => cancel.abort();
  process.on('SIGINT', onInterrupt);
  try {
    outcome.summary = await runIngestionFunnel(
      { text: SOURCE, book: BOOK, ...input },
      { classifier, extractor },
      { signal: cancel.signal, onProgress: (stage, detail) => outcome.reports.push(`${stage}: ${detail}`) },
    );
  } catch (failure) {
    outcome.failure = failure;
  } finally {
    // Without this the listeners of earlier drives would pile up and answer a later interrupt too.
    process.off('SIGINT', onInterrupt);
  }
  // A table that did not exist before counts from 0, so it shows up as soon as it holds a row.
  outcome.changedTables = listTables(raw).filter((table) => rowCount(raw, table) !== (before.get(table) ?? 0));
  return outcome;
}

/**
 * Sorted ids make the comparison independent of the order of rows. A candidate that was deleted
 * and made again under a new id would show.
 */
const queue = (): string =>
  listAllCandidates()
    .map(({ id }) => id)
    .sort()
    .join();
const titles = (): string =>
  listAllCandidates()
    .map(({ title }) => title)
    .join();

const ENDINGS: { reading: string; extractor: Extractor; ends: string; holds(outcome: Drive): boolean }[] = [
  {
    reading: 'an answered reading',
    extractor: answering(),
    ends: 'passes every stage and leaves one merged candidate',
    // Repeated stages are folded into one in order of first appearance, so many reports from one
    // stage still give one name. Equality with the single title also proves that there is just one
    // candidate.
    holds: ({ reports }) =>
      [...new Set(reports.map((line) => line.split(':')[0]))].join() === 'intake,chunk,triage,extract,done' &&
      titles() === BRANNOCK.title,
  },
  {
    reading: 'a text that holds nothing',
    extractor: scriptedExtractor(() => []),
    ends: 'ends done',
    holds: ({ summary, reports }) => !!summary && reports.at(-1) === 'done: 0 candidate(s) in quarantine',
  },
  {
    reading: 'a reading without any answer',
    extractor: failing,
    ends: 'fails, and is not called an empty book',
    holds: ({ failure }) => messageOf(failure).startsWith('nothing could be read') && titles() === '',
  },
  {
    reading: 'a reading with some answers',
    extractor: mixed,
    ends: 'keeps them, and says how many chunks were not read',
    // Even positions fail, so of 5 chunks those at 0, 2 and 4 do, which is 5 / 2 rounded up. The
    // default of 0 chunks makes the check fail when the drive left no summary.
    holds: ({ summary: { chunks } = { chunks: 0 }, reports }) =>
      chunks > 1 &&
      !!reports.at(-1)?.includes(`${Math.ceil(chunks / 2)} of ${chunks} chunk(s) came back without an answer`) &&
      titles() === PENHALLOW.title,
  },
  {
    reading: 'an interrupted reading',
    extractor: interrupting,
    ends: 'is cancelled at once',
    holds: ({ failure }) => isAbortError(failure) && titles() === '',
  },
];

async function checkEndings({ ok }: Recorder): Promise<void> {
  for (const { reading, extractor, ends, holds } of ENDINGS) {
    // Each ending gets an empty series, since several of them expect no titles or exactly one.
    await withEmptySeries(async () => {
      const outcome = await drive(extractor);
      ok(`${reading} ${ends}`, holds(outcome), { ...outcome, failure: String(outcome.failure) });
      const strangers = outcome.changedTables.filter((table) => !FUNNEL_MAY_WRITE.includes(table));
      ok(`${reading} writes only the tables of staging`, strangers.length === 0, strangers);
    });
  }
}

/** One chunk holds nothing, and the findings of the others become one candidate that quotes none of them. */
async function checkSecondReading({ ok }: Recorder): Promise<void> {
  const input = { text: hallowayLedger(4), readerModels: ['m'] };
  const first = await drive(
    scriptedExtractor(({ text }) => (text.includes('Entry 2') ? [] : [BRANNOCK])),
    input,
  );
  const before = queue();
  // The price is asked after the first reading and before the second, for the same text, so it
  // must see that nothing is left to send.
  const sheet = await sheetUnder('ollama', 'm,m,m', { text: input.text, book: BOOK });
  ok(
    'an unchanged second reading is priced at nothing',
    sheet.triageRequests === 0 && sheet.extractRequests === 0,
    sheet,
  );
  // Fresh engines, so that their counts belong to the second reading alone.
  const [classifier, extractor] = [worthyClassifier(), answering()];
  const second = await drive(extractor, input, classifier);
  // The summary is asked for too, because a drive that failed early would also have sent nothing.
  ok(
    'and sends nothing',
    first.summary?.extraction.candidatesCreated === 1 && !!second.summary && classifier.calls + extractor.calls === 0,
    pairs({ classified: classifier.seen.length, extracted: extractor.seen.length }),
  );
  ok('and leaves the queue as it was', queue() === before);
}

async function checkUnsureChunk({ ok }: Recorder): Promise<void> {
  // Low confidence without the failure flag: the chunk was answered, if doubtfully. On the second
  // reading it may be the one chunk asked again, and an empty answer to it must not pass for a
  // reading without any.
  const unsureOfTheFirst = byPosition((position) =>
    position === 0 ? { items: [], confidence: 'low' } : { items: [BRANNOCK], confidence: 'high' },
  );
  await drive(unsureOfTheFirst);
  const { summary, failure } = await drive(unsureOfTheFirst);
  ok('a second reading does not fail over one chunk that the model is unsure of again', !!summary, String(failure));
}

async function checkFailedRereading({ ok }: Recorder): Promise<void> {
  await drive(answering());
  const before = queue();
  // Each is forced, so that it really reads again instead of reusing the first answers. The queue
  // must not be empty beforehand, or keeping it would prove nothing.
  for (const [way, extractor] of Object.entries({ fails: failing, 'is cancelled': interrupting, dies: answering(1) })) {
    const { failure } = await drive(extractor, { force: true });
    ok(`a re-reading that ${way} keeps the queue`, !!failure && before !== '' && queue() === before, titles());
  }
}

/** Gives so many verdicts one by one, as a local model does, and is then gone. */
const stoppingClassifier = (after: number): ChunkClassifier => ({
  // The verdicts leave through `onVerdict` alone, because the throw at the end means that nothing
  // is returned. With 0 it fails before giving any.
  async classify(chunks, book, progress) {
    for (const verdict of await worthyClassifier().classify(chunks.slice(0, after), book))
      progress?.onVerdict?.(verdict);
    throw new Error('the model went away mid-run');
  },
});

async function checkStoppedTriage({ ok }: Recorder): Promise<void> {
  const input = { text: hallowayLedger(4) };
  await drive(answering(), input, stoppingClassifier(2));
  const resuming = worthyClassifier();
  const { summary } = await drive(answering(), input, resuming);
  // Two verdicts were given before the stop, so with 10 chunks the second drive asks about 8.
  ok(
    'the verdicts before a stop are not asked for again',
    summary?.triage.reused === 2 && resuming.seen.length === summary.chunks - 2,
    summary?.triage,
  );
  // By now every chunk has a verdict. The forced run stops without giving one, and the plain run
  // after it must still find them all.
  await drive(answering(), { ...input, force: true }, stoppingClassifier(0));
  const afterwards = worthyClassifier();
  await drive(answering(), input, afterwards);
  ok('a forced triage that stops costs no earlier verdict', afterwards.calls === 0, afterwards.seen);
}

async function checkReplayedReading({ ok }: Recorder): Promise<void> {
  const dyingAtTheEnd: Extractor = {
    async extract(...input) {
      // The spread passes the progress on as well. That is the only way out for the findings,
      // since the result is dropped and the call then fails.
      await answering().extract(...input);
      throw new Error('the model went away mid-run');
    },
  };
  const inRun = (id: string) => ({ runId: openRun({ id, kind: 'ingest' }), readerModels: ['m'] });
  await drive(dyingAtTheEnd, inRun('died'));
  const extractor = answering();
  await drive(extractor, inRun('replayed'));
  const models = getRun('replayed')?.modelsUsed;
  // The extractor is not called in the second run, so the model on its record cannot come from a
  // call; it has to be noted for replayed answers too.
  ok(
    'a reading that only replays is still recorded as that of its model',
    extractor.calls === 0 && titles() === BRANNOCK.title && models?.join() === 'm',
    models,
  );
}

async function checkAnotherScript({ ok }: Recorder): Promise<void> {
  // There is no Latin letter in this text, so a measure of prose that counts those alone would
  // find nothing worth reading.
  const text =
    'Мара шла по молу в сумерках и считала фонари.\nДочь смотрителя сказала ей, что седьмой никогда не зажигали.';
  const { summary } = await drive(answering(), { text });
  ok('a book in Cyrillic is read', summary?.extraction.candidatesCreated === 1, summary?.triage);
}

const tally = ({ passed, failed }: Outcome): string => `\nFUNNEL_DRIVE — ${passed} passed, ${failed} failed`;

const closing: Partial<Closing> = {
  passed: (outcome) => `${tally(outcome)}\nFUNNEL_DRIVE_OK ${outcome.passed}`,
  // Ten spaces are the width of `  failed: `, which lines up the further labels under the first.
  failed: (outcome) => `${tally(outcome)}\n  failed: ${outcome.labels.join(`\n${' '.repeat(10)}`)}`,
};

/**
 * `checkEndings` is not listed, because it opens a series for each of its endings itself.
 */
const IN_A_SERIES_EACH = [
  checkSecondReading,
  checkUnsureChunk,
  checkFailedRereading,
  checkStoppedTriage,
  checkReplayedReading,
  checkAnotherScript,
];

export const runFunnelDriveSmoke = () =>
  selfCheck({ name: 'FUNNEL_DRIVE', closing }, (recorder) =>
    withNeutralProviderEnv([], () =>
      refuseNetwork('verify:funnel', async (requests) => {
        await checkEndings(recorder);
        for (const check of IN_A_SERIES_EACH) await withEmptySeries(() => check(recorder));
        // Comes last, so that the list covers the requests of all the drives above.
        recorder.ok('no reading reached for the network', requests.length === 0, requests);
      }),
    ),
  );
