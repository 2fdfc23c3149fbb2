import { setTimeout as delay } from 'node:timers/promises';
import { LIBRARY_SITE } from '../../../shared/ai/constants';
import { asRecord, messageOf } from '../../../shared/common/unknownValues';
import type { GpuProbeResult, PullProgress } from '../../../shared/types/ai/localModels';
import {
  LIBRARY_PAGE,
  memoryBudget,
  parseLibrary,
  readStoredCatalog,
  refreshCatalog,
  SHIPPED_CATALOG,
  setCatalogFetchForGates,
  suggestionsFor,
} from '../../services/ai/ollama/ollamaCatalog';
import { pullOllamaModel, setPullStallMsForGates } from '../../services/ai/ollama/ollamaPull';
import { withVariables } from '../kit/gateEnvNeutral';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { withTemporaryRegistry } from '../kit/series';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';
import {
  createStandIn,
  downloadLines,
  type LibraryCard,
  type Listener,
  libraryPage,
  listenOnLoopback,
  type StandIn,
} from '../kit/standIn';
import { settingsPageCode } from './settingsPageCode';

/**
 * One fixture feeds the page parser, the refresh and the suggestions. Sizes are in bytes and
 * picked to fall on both sides of the card's budget: 4.9e9 fits and 42e9 does not. Changing them
 * changes what check 13 expects.
 */
const LIBRARY: LibraryCard[] = [
  { name: 'alpha', capabilities: ['tools'], sizes: { '1b': 1.3e9, '8b': 4.9e9, '70b': 42e9 }, pulls: '119.9M' },
  { name: 'embedder', capabilities: ['embedding'], sizes: { '335m': 6.7e8 }, pulls: '87.4M' },
  { name: 'beta', capabilities: ['vision'], sizes: { '270m': 2.9e8, '4b': 3.3e9 }, pulls: '40.8M' },
];

const layer = (completed: number) => ({ status: 'pulling abc123', total: 1000, completed });

/**
 * Scripts the daemon's answer by model name; a name with no branch yields an empty stream.
 * `nosuccess:1b` ends after one layer, and `stall:1b` waits on a promise that never settles.
 */
async function* download(model: string): AsyncGenerator<object> {
  if (model === 'ok-model:1b') yield* downloadLines(1000);
  if (model === 'missing:1b') yield { error: 'pull model manifest: file does not exist' };
  if (model === 'nosuccess:1b') yield layer(400);
  if (model === 'stall:1b') await new Promise(() => {});
  if (model === 'slow:1b') {
    // The timer resolves with the layer it was given, so a line goes out about every 50 ms. The 99
    // lines take roughly five seconds, which leaves ample time to cancel midway.
    for (let completed = 1; completed < 100; completed += 1) yield await delay(50, layer(completed));
  }
}

async function daemon(): Promise<Listener & Pick<StandIn, 'seen'>> {
  const standIn = createStandIn({
    download,
    // Answers before any streaming starts, so this model tests an HTTP error status, while
    // `missing:1b` tests an error line inside a good response. Returning undefined lets other
    // requests through to `download`.
    fault: ({ body }) =>
      body.model === 'fivehundred:1b' ? { response: Response.json({ error: 'boom' }, { status: 500 }) } : undefined,
  });
  return { ...(await listenOnLoopback(standIn)), seen: standIn.seen };
}

/**
 * Both branches resolve to the same shape, so a check can read `message` or `name` without
 * catching. On success both are empty strings.
 */
const outcome = (model: string, signal?: AbortSignal, onProgress: (progress: PullProgress) => void = () => {}) =>
  pullOllamaModel(model, onProgress, signal).then(
    () => ({ ok: true, name: '', message: '' }),
    (failure) => ({ ok: false, name: asRecord(failure).name, message: messageOf(failure) }),
  );

async function checkDownload({ ok }: Recorder, seen: StandIn['seen']): Promise<void> {
  const reports: PullProgress[] = [];
  const landed = await outcome('ok-model:1b', undefined, (report) => reports.push(report));
  // Takes the first request the daemon has recorded, so this check must come before any other
  // download. Comparing the raw text also fixes the order of the fields and rules out extra ones.
  const [request] = seen;
  ok(
    '1. the request: POST /api/pull, body exactly { model, stream: true }',
    request?.method === 'POST' &&
      request.path === '/api/pull' &&
      request.text === '{"model":"ok-model:1b","stream":true}',
    request,
  );
  // Lines that only announce a stage have no total of 1000 and drop out here, leaving the byte
  // counts in the order they arrived.
  const counts = reports.filter(({ total }) => total === 1000).map(({ completed }) => completed);
  ok(
    "2. ★ progress arrives in order with the numbers, the stages are the daemon's words, and it resolves on success",
    landed.ok &&
      reports[0]?.stage === 'pulling manifest' &&
      counts.join() === '0,500,1000' &&
      reports.some(({ stage }) => stage === 'verifying sha256 digest'),
    { landed, reports },
  );
}

async function checkFailures({ ok }: Recorder, closed: string[]): Promise<void> {
  const { message: missing } = await outcome('missing:1b');
  ok(
    '3. ★ an {"error"} line inside HTTP 200 FAILS, as one sentence naming the model, with Ollama\'s words after it',
    missing.startsWith('Ollama has no model called missing:1b.') &&
      missing.includes(LIBRARY_PAGE) &&
      missing.includes('Ollama said: pull model manifest: file does not exist'),
    missing,
  );
  const { message: failed } = await outcome('fivehundred:1b');
  ok(
    '4. a 500 is one sentence ("could not download"), the daemon\'s error after it',
    failed.startsWith('Ollama could not download fivehundred:1b.') && failed.includes('boom'),
    failed,
  );
  const { message: early } = await outcome('nosuccess:1b');
  ok(
    '5. ★ a stream that ends without "success" FAILS (never reported as done)',
    early.includes('stopped before Ollama said it was complete'),
    early,
  );

  // Shortens the limit so that the silent stream fails within a fraction of a second, and clears
  // it straight after so the cancel check does not run under it.
  setPullStallMsForGates(300);
  const { message: stalled } = await outcome('stall:1b');
  setPullStallMsForGates(null);
  ok('6. a stalled stream fails on the stall timeout, worded', stalled.includes('no answer for'), stalled);

  const cancel = new AbortController();
  // Aborts from inside the progress callback, once the second layer has been reported, so the
  // download is certainly under way. Reports without a count are treated as 0 and do not trigger
  // it.
  const cancelled = await outcome('slow:1b', cancel.signal, ({ completed = 0 }) => completed >= 2 && cancel.abort());
  // The client's promise can reject before the daemon notices the closed connection, so `closed`
  // is read after a short wait.
  await delay(200);
  ok(
    '7. ★ Cancel rejects as an AbortError (not a failure) and the daemon sees the connection close',
    cancelled.name === 'AbortError' && closed.includes('slow:1b'),
    { cancelled, closed },
  );

  const { message: down } = await withVariables({ OLLAMA_HOST: 'http://127.0.0.1:9' }, () => outcome('ok-model:1b'));
  ok(
    '8. no daemon ⇒ "Ollama is not running on this computer", nothing downloaded',
    down.startsWith('Ollama is not running'),
    down,
  );
}

/** The kit's stand-in answers downloads, and starts none. */
const filesHolding = (text: string): string[] =>
  listSourceFiles().filter(
    (file) => file.startsWith('main/') && !file.includes('/standIn/') && readSource(file).includes(text),
  );

/**
 * Compares the full list of files, so a second file holding the path fails, and so does moving it
 * out of the module.
 */
function checkOneDownloader({ ok }: Recorder): void {
  const { files, text } = findModule('ollamaPull');
  const holders = filesHolding('/api/pull');
  ok(
    '9. ★ /api/pull is called in ONE product file (ollamaPull), which reaches no /api/generate, /api/chat or /api/embed',
    holders.join() === files.join() && !/\/api\/(?:generate|chat|embed)/.test(text),
    holders.join(', '),
  );
}

/** The handler reaches the download through `downloadModel`, which keeps one download for each name. */
function checkOnlyCaller({ ok }: Recorder): void {
  // Leaves out the file that declares the function, recognised by `function name(`. Declared as an
  // arrow function, it would no longer be recognised as the definition.
  const callersOf = (name: string) =>
    filesHolding(`${name}(`).filter((file) => !readSource(file).includes(`function ${name}(`));
  // The order carries meaning: the first entry must be the file that defines `downloadModel`, the
  // second an IPC handler. Another caller of either function makes the list longer than two and
  // fails.
  const callers = [...callersOf('pullOllamaModel'), ...callersOf('downloadModel')];
  ok(
    '14. ★ the pull is reached only from the ollama:pull handler (her Download press), never from a run, a check or boot',
    callers.length === 2 &&
      callers[0] === filesHolding('function downloadModel(')[0] &&
      !!callers[1]?.startsWith('main/ipc-handlers/'),
    callers.join(', '),
  );
}

function checkPicker({ ok }: Recorder): void {
  const page = settingsPageCode();
  // Takes at most 385 characters after the opening of `again`, so the reset has to stay near its
  // top; code added ahead of it can push it out of view. The dependency list below is matched
  // literally, order included.
  const again = /function again\([\s\S]{0,385}/.exec(page)?.[0] ?? '';
  ok(
    "15. ★ a landed download drops the picker's kept context answers and re-asks (the UAT's stale 404)",
    again.includes('setCtxByModel({})') && page.includes('[provider, isLocalProvider, chosenKey, modelsEpoch]'),
    again,
  );
}

function checkLibraryPage({ ok }: Recorder): void {
  const models = parseLibrary(libraryPage(LIBRARY));
  const [alpha, embedder] = models;
  ok(
    '10. ★ the library page: names in order, capabilities, sizes — and a pull count ("119.9M") is NOT a size',
    models.map(({ name }) => name).join() === 'alpha,embedder,beta' &&
      alpha?.sizes.join() === '1b,8b,70b' &&
      alpha.capabilities.includes('tools') &&
      !!embedder?.capabilities.includes('embedding') &&
      !models.some(({ sizes }) => sizes.some((size) => size.endsWith('M'))),
    models,
  );
}

/**
 * Needs a fresh registry, because the first read must still give the shipped list. The stored
 * result is used again by `checkSuggestions`.
 */
async function checkRefresh({ ok }: Recorder): Promise<void> {
  const site = createStandIn({ library: LIBRARY });
  setCatalogFetchForGates(site.fetch);
  const before = readStoredCatalog();
  const refreshed = await refreshCatalog();
  const { source, entries } = readStoredCatalog();
  const asked = site.seen.map(({ url }) => url);
  ok(
    `11. ★ Refresh reads ${LIBRARY_PAGE}, sizes each tag from the registry, skips the embedding model, and stores it`,
    before.source === 'shipped' &&
      refreshed.notice === null &&
      source === LIBRARY_SITE &&
      entries.some(({ model, bytes }) => model === 'alpha:8b' && bytes === 4.9e9) &&
      !entries.some(({ model }) => model.startsWith('embedder')) &&
      !asked.some((url) => url.includes('/embedder/')),
    { refreshed, asked },
  );

  // Two failures that must read differently: a page that arrives but has no models in it, and a
  // connection that drops. After both, the entry count must equal that of the good refresh.
  site.reset({ fault: () => ({ response: new Response('<html>redesigned</html>') }) });
  const changed = await refreshCatalog();
  site.reset({ fault: () => ({ connection: 'dropped' }) });
  const offline = await refreshCatalog();
  ok(
    '12. ★ a changed page or no network: the stored list is KEPT and the notice says which',
    !!changed.notice?.includes('changed shape') &&
      !!offline.notice?.includes('could not be reached') &&
      offline.catalog.source === LIBRARY_SITE &&
      readStoredCatalog().entries.length === entries.length,
    [changed.notice, offline.notice],
  );
}

function checkSuggestions({ ok }: Recorder): void {
  const noCard: GpuProbeResult = { available: false, vendor: 'none', gpus: [], source: 'none' };
  const gpus = [{ index: 0, name: 'RTX 3060', totalMemoryMb: 12288 }];
  // 12288 MB is 12,884,901,888 bytes, and 80% of that, without the fraction, is the 10,307,921,510
  // expected below. Of the sizes that fit, the largest for each model is suggested: `alpha:8b`
  // rather than `alpha:1b`, and `beta:4b` rather than `beta:270m`.
  const card = memoryBudget({ available: true, vendor: 'nvidia', gpus, source: 'nvidia-smi' });
  // The memory size is passed in, so the result does not depend on the machine running the check.
  const processor = memoryBudget(noCard, 8 * 1024 ** 3);
  const { suggestions } = suggestionsFor(readStoredCatalog().entries, card, ['beta:4b']);
  const shipped = suggestionsFor(SHIPPED_CATALOG, processor, []).suggestions;
  ok(
    '13. ★ 12 GB card ⇒ alpha:8b (not 70b), beta:4b marked installed; the rule names the card and 80%; no card ⇒ system memory',
    card.bytes === 10_307_921_510 &&
      card.rule.includes('80%') &&
      card.rule.includes('12 GB') &&
      suggestions.map(({ model, installed }) => `${model} ${installed}`).join() === 'alpha:8b false,beta:4b true' &&
      processor.rule.includes('processor') &&
      shipped.length > 0 &&
      shipped.every(({ bytes }) => bytes <= processor.bytes),
    { suggestions, card: card.rule, processor: processor.rule },
  );
}

export const runOllamaPullSmoke = (): Promise<0 | 1> =>
  selfCheck(
    {
      name: 'OLLAMA PULL',
      banner: 'OLLAMA PULL gate — a model from inside the app, only on her press (79-03, Q-8)',
      closing: { passed: () => '\nOLLAMA PULL: all green', failed: ({ failed }) => `\nOLLAMA PULL: ${failed} FAILED` },
    },
    async (recorder) => {
      const { host, seen, closed, stop } = await daemon();
      try {
        await withVariables({ OLLAMA_HOST: host }, async () => {
          // Comes first because it reads the earliest recorded request.
          await checkDownload(recorder, seen);
          await checkFailures(recorder, closed);
        });
        checkOneDownloader(recorder);
        checkLibraryPage(recorder);
        await withTemporaryRegistry(async () => {
          await checkRefresh(recorder);
          checkSuggestions(recorder);
        });
        checkOnlyCaller(recorder);
        checkPicker(recorder);
      } finally {
        // Runs even when a check throws, so neither override outlives the run and the listener is
        // closed before the result is returned.
        setCatalogFetchForGates(null);
        setPullStallMsForGates(null);
        await stop();
      }
    },
  );
