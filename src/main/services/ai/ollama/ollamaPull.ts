import { asRecord, parseJson } from '../../../../shared/common/unknownValues';
import type { PullProgress } from '../../../../shared/types/ai/localModels';
import { abortError } from '../laneProgress';
import { serverWords } from '../serverWords';
import { type Deadline, withDeadline } from './deadline';
import { askLocalServer, bodyTextOf, localHost, statusOf, withServerWords } from './localServer';
import { LIBRARY_PAGE } from './ollamaCatalog';

/** A download may take hours, so only silence ends it. */
const PULL_STALL_MS = 60_000;
/** The server checks what it has fetched without a word: minutes on a slow disk, for a large model. */
const CHECKING_MS = 30 * 60_000;
const SAID_CHARS = 300;
const GOES_ON = 'Ollama keeps what it fetched; Download again to continue.';
const STOPPED_EARLY = 'the download stopped before Ollama said it was complete';

let stallMs = PULL_STALL_MS;

export function setPullStallMsForGates(ms: number | null): void {
  stallMs = ms ?? PULL_STALL_MS;
}

function pullFailedMessage(model: string, words: string, hasFetched: boolean): string {
  const sentence = /file does not exist|not found|manifest unknown/i.test(words)
    ? `Ollama has no model called ${model}. Check the name at ${LIBRARY_PAGE} (a name and a size, like qwen2.5:7b), then try again.`
    : `Ollama could not download ${model}. Nothing you chose has changed.${hasFetched ? ` ${GOES_ON}` : ''}`;
  return `${sentence}\n\nOllama said: ${words.slice(0, SAID_CHARS)}`;
}

/** A connection that breaks, as when the server is closed in mid-download, is an early end like any other. */
async function* linesOf(body: ReadableStream<Uint8Array>, deadline: Deadline): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let partialLine = '';
  try {
    for await (const piece of body) {
      deadline.extend();
      const lines = (partialLine + decoder.decode(piece, { stream: true })).split('\n');
      partialLine = lines.pop() ?? '';
      yield* lines;
    }
  } catch {
    return;
  }
  yield partialLine + decoder.decode();
}

/** Answers what the server said went wrong, or null when the model is there. */
async function follow(response: Response, deadline: Deadline, onProgress: (progress: PullProgress) => void) {
  if (!response.ok || !response.body) {
    return withServerWords(statusOf(response), serverWords(await bodyTextOf(response)), SAID_CHARS);
  }
  let isComplete = false;
  for await (const line of linesOf(response.body, deadline)) {
    const { error, status, completed, total } = asRecord(parseJson(line));
    if (typeof error === 'string') return error;
    if (status === 'success') isComplete = true;
    else if (typeof status === 'string') {
      if (status.startsWith('verifying')) deadline.extend(CHECKING_MS);
      onProgress({
        stage: status,
        ...(typeof completed === 'number' ? { completed } : {}),
        ...(typeof total === 'number' ? { total } : {}),
      });
    }
  }
  return isComplete ? null : STOPPED_EARLY;
}

/** Has the local server download a model. Only the author's own press may lead here: it is gigabytes. */
export async function pullOllamaModel(
  name: string,
  onProgress: (progress: PullProgress) => void,
  signal?: AbortSignal,
): Promise<void> {
  const model = name.trim();
  if (!model) throw new Error('Type the name of a model to download, like qwen2.5:7b.');
  const host = localHost();
  let hasFetched = false;
  function noteProgress(progress: PullProgress): void {
    if (progress.completed) hasFetched = true;
    onProgress(progress);
  }
  await withDeadline(stallMs, signal, async (deadline) => {
    const response = await askLocalServer(`${host}/api/pull`, deadline.signal, { model, stream: true }).catch(
      () => null,
    );
    const problem = response ? await follow(response, deadline, noteProgress) : undefined;
    if (problem === null) return;
    if (signal?.aborted) {
      throw abortError(`The download was cancelled. ${GOES_ON}`);
    }
    const silence = `no answer for ${Math.round(deadline.runningMs / 1000)} seconds`;
    const reason = deadline.expired() ? silence : problem;
    if (reason !== undefined) throw new Error(pullFailedMessage(model, reason, hasFetched));
    throw new Error(
      `Ollama is not running on this computer (${host}), so nothing could be downloaded. Start the Ollama app, then try again.`,
    );
  });
}
