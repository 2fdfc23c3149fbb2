import type { ModelTiers } from '../../../../shared/ai/constants';
import type { ChunkExtraction } from '../../../../shared/types/ingestion/extraction';
import { setModelTiers } from '../../../services/ai/apiKey';
import { renderSystemBlocks } from '../../../services/ai/extractionPrompt';
import type { EntityResolver } from '../../../services/lanes/consolidationResolver';
import type { ChunkExtractor } from '../../../services/lanes/extraction';
import type { InferenceEngine } from '../../../services/lanes/inference';
import type { RelationExtractor } from '../../../services/lanes/mapRelationExtractor';
import type { PlaceNameAligner } from '../../../services/lanes/placeNameAligner';
import type { ChunkClassifier } from '../../../services/lanes/triageClassifier';
import { tiersOf } from '../../kit/providerState';
import type { Recorder } from '../../kit/selfCheck';
import type { Reply, Script, StandIn } from '../../kit/standIn';
import { BOOK, chunks, EXTRACTION_JSON, extractionChunks, RICH_KNOWN, RICH_PRIOR, VERDICT_JSON } from '../fixtures';
import { chatRequests } from '../wire';

/** What the checks of the local runner share: the models, and one call of a lane under set conditions. */

export const GATE_HOST = 'http://ollama.invalid:11434';
export const GATE_MODEL = 'gate-qwen:tiny';
export const SMALL_MODEL = 'gate-qwen:cramped';
export const THINKING_MODEL = 'gate-qwen:thinks';
export const ESCALATION_MODEL = 'gate-qwen:stronger';
export const FLEET_MODEL = 'gate-nomic-embed:fleet';
const USUAL_CEILING = 40960;

export interface LocalRun extends Recorder {
  server: StandIn;
  classifier: ChunkClassifier;
  extractor: ChunkExtractor;
  resolver: EntityResolver;
  inference: InferenceEngine;
  relations: RelationExtractor;
  aligner: PlaceNameAligner;
}

export interface Conditions {
  answer?: Script['answer'];
  tiers?: ModelTiers;
  /** The trained context of `GATE_MODEL`. */
  ceiling?: number;
}

/** One reply for each chat; the last one goes on. */
export const inTurn =
  (...replies: Reply[]): Script['answer'] =>
  (_, number) =>
    replies[Math.min(number, replies.length) - 1] ?? {};

export const VERDICT: Reply = { json: VERDICT_JSON };
export const HIGH: Reply = { json: EXTRACTION_JSON('high') };
export const UNREADABLE: Reply = { text: 'not json at all' };

/** Empties the log and sets every condition anew, so that no check inherits one. */
export function reset({ server }: LocalRun, conditions: Conditions = {}): void {
  const { answer = inTurn(VERDICT), ceiling = USUAL_CEILING } = conditions;
  setModelTiers('ollama', conditions.tiers ?? tiersOf(GATE_MODEL, GATE_MODEL, ESCALATION_MODEL));
  server.reset({
    answer,
    // Long enough for two requests to be seen side by side.
    fault: () => ({ delayMs: 2 }),
    ignoresCancel: true,
    localModels: {
      [GATE_MODEL]: { context: ceiling },
      [ESCALATION_MODEL]: { context: USUAL_CEILING },
      [SMALL_MODEL]: { context: 8192 },
      [THINKING_MODEL]: { context: USUAL_CEILING, capabilities: ['completion', 'tools', 'thinking'] },
    },
    residentModels: { [GATE_MODEL]: 5_000_000_000, [FLEET_MODEL]: 1_500_000_000 },
  });
}

export async function classify(run: LocalRun, count: number, conditions?: Conditions, signal?: AbortSignal) {
  reset(run, conditions);
  const lines: string[] = [];
  const verdicts = await run.classifier.classify(chunks(count), BOOK, {
    signal,
    onProgress: (_, line) => lines.push(line),
  });
  return { kept: verdicts.map(({ id }) => id), lines, chats: chatRequests(run.server) };
}

export async function extract(run: LocalRun, count: number, conditions?: Conditions, signal?: AbortSignal) {
  reset(run, conditions);
  const lines: string[] = [];
  const reported: string[] = [];
  const out = await run.extractor.extract(extractionChunks(count), BOOK, RICH_KNOWN, RICH_PRIOR, {
    signal,
    onProgress: (_, line) => lines.push(line),
    onChunkExtracted: ({ id }) => reported.push(id),
  });
  const first = out.find(({ id }) => id === 'chunk-1');
  return { out, first, lines, reported, chats: chatRequests(run.server) };
}

/** Cancels `job` while the given chat is in flight, and answers the name of the error that it ends with. */
export function cancelledAtChat(
  chat: number,
  job: (conditions: Conditions, signal: AbortSignal) => Promise<unknown>,
): Promise<string> {
  const cancel = new AbortController();
  const answer: Script['answer'] = (_, number) => {
    if (number === chat) cancel.abort();
    return VERDICT;
  };
  return job({ answer }, cancel.signal).then(
    () => '',
    (failure) => (failure instanceof Error ? failure.name : ''),
  );
}

export const extractionSystem = (known = RICH_KNOWN, prior?: typeof RICH_PRIOR): string =>
  renderSystemBlocks(BOOK, known, prior)
    .map(({ text }) => text)
    .join('\n\n');

export const describeExtractions = (out: readonly ChunkExtraction[]): string[] =>
  out.map(({ id, confidence, items, failed }) => `${id}:${confidence}:${items.length}${failed ? ':failed' : ''}`);

/** The lines that hold every one of the phrases. */
export const linesWith = (lines: readonly string[], ...phrases: string[]): string[] =>
  lines.filter((line) => phrases.every((phrase) => line.includes(phrase)));

export const said = (lines: readonly string[], ...phrases: string[]): boolean =>
  linesWith(lines, ...phrases).length > 0;

/** A local model needs no key, so a sentence that speaks of one sends the author the wrong way. */
export const mentionsKey = (message: string): boolean => /key/i.test(message);
