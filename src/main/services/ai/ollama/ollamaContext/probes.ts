import { asList, asRecord, asText } from '../../../../../shared/common/unknownValues';
import type { ModelContextProbe, ResidentModel } from '../../../../../shared/types/ai/localModels';
import { serverWords } from '../../serverWords';
import { withDeadline } from '../deadline';
import { askLocalServer, bodyTextOf, localHost, type ServerOptions, statusOf, withServerWords } from '../localServer';
import { adviceOn } from '../ollamaErrors';
import { rememberHabits } from './habits';

/** Questions to the local server that load no model. None of them throws: a failure is part of the answer. */

const PROBE_TIMEOUT_MS = 4000;

type Probed =
  | { outcome: 'answered'; body: Record<string, unknown> }
  | { outcome: 'refused'; status: string; words: string; advice: string }
  | { outcome: 'timed out' | 'unreachable' };

function probe(url: string, signal?: AbortSignal, body?: object): Promise<Probed> {
  return withDeadline<Probed>(PROBE_TIMEOUT_MS, signal, async (deadline) => {
    try {
      const response = await askLocalServer(url, deadline.signal, body);
      if (response.ok) return { outcome: 'answered', body: asRecord(await response.json()) };
      const words = serverWords(await bodyTextOf(response));
      return { outcome: 'refused', status: statusOf(response), words, advice: adviceOn(response.status, words) };
    } catch {
      return { outcome: deadline.expired() ? 'timed out' : 'unreachable' };
    }
  });
}

const tooSlow = (host: string): string => `${host} did not answer within ${PROBE_TIMEOUT_MS / 1000} seconds.`;

function positiveNumber(value: unknown): number | null {
  const number = typeof value === 'string' ? Number(value) : value;
  return typeof number === 'number' && Number.isFinite(number) && number > 0 ? number : null;
}

/**
 * A figure of a model, whose key begins with the model's family. The shallowest key wins: a model that also sees or
 * hears repeats the figures for those parts of it, one level deeper.
 */
export function readSuffixed(info: unknown, suffix: string): { key: string; value: number } | null {
  const depth = (key: string): number => key.split('.').length;
  let figure: { key: string; value: number } | null = null;
  for (const [key, stated] of Object.entries(asRecord(info))) {
    const value = key.endsWith(suffix) ? positiveNumber(stated) : null;
    if (value !== null && (!figure || depth(key) < depth(figure.key))) figure = { key, value: Math.floor(value) };
  }
  return figure;
}

function readModelfileNumCtx(parameters: unknown): number | null {
  if (typeof parameters !== 'string') return null;
  const stated = parameters.split('\n').map((line) => /^(?:PARAMETER\s+)?num_ctx\s+(\d+)/i.exec(line.trim())?.[1]);
  return stated.map(positiveNumber).find((window) => window !== null) ?? null;
}

const emptyContext = (model: string, host: string, error: string): ModelContextProbe => ({
  model,
  host,
  trainedContext: null,
  modelfileNumCtx: null,
  contextKey: null,
  capabilities: [],
  geometry: { blockCount: null, headCount: null, headCountKv: null, embeddingLength: null },
  error,
});

function readDescription(model: string, host: string, description: Record<string, unknown>): ModelContextProbe {
  const figure = (suffix: string): number | null => readSuffixed(description.model_info, suffix)?.value ?? null;
  const context = readSuffixed(description.model_info, '.context_length');
  return {
    model,
    host,
    trainedContext: context?.value ?? null,
    modelfileNumCtx: readModelfileNumCtx(description.parameters),
    contextKey: context?.key ?? null,
    capabilities: asList(description.capabilities).filter((name) => typeof name === 'string'),
    geometry: {
      blockCount: figure('.block_count'),
      headCount: figure('.attention.head_count'),
      headCountKv: figure('.attention.head_count_kv'),
      embeddingLength: figure('.embedding_length'),
      keyLength: figure('.attention.key_length'),
    },
    error: null,
  };
}

/** What a model can hold. Calls learn from it whether the model thinks, so a lane probes before its first one. */
export async function probeModelContext(model: string, options: ServerOptions = {}): Promise<ModelContextProbe> {
  const host = localHost(options.host);
  const failed = (error: string) => emptyContext(model, host, error);
  if (!model.trim()) return failed('No model was named.');
  const reply = await probe(`${host}/api/show`, options.signal, { model });
  switch (reply.outcome) {
    case 'refused':
      return failed(
        `${withServerWords(`${host} returned ${reply.status} for ${model}`, reply.words)}. ${reply.advice}`,
      );
    case 'timed out':
      return failed(`${tooSlow(host)} Is Ollama running?`);
    case 'unreachable':
      return failed(
        `${host} is not answering. Start Ollama, then try again. (Set OLLAMA_HOST if it listens somewhere else.)`,
      );
    case 'answered': {
      const context = readDescription(model, host, reply.body);
      rememberHabits(model, {
        capabilities: context.capabilities,
        thinkValues: asList(asRecord(reply.body.thinking).values),
        isRemote: Boolean(reply.body.remote_host),
      });
      return context;
    }
  }
}

/** The installed models, each with its size in bytes. */
export async function listModelSizes(
  options: ServerOptions = {},
): Promise<{ sizes: Map<string, number>; error: string | null }> {
  const host = localHost(options.host);
  const sizes = new Map<string, number>();
  const reply = await probe(`${host}/api/tags`, options.signal);
  switch (reply.outcome) {
    case 'refused':
      return { sizes, error: `${host} returned ${reply.status}` };
    case 'timed out':
      return { sizes, error: tooSlow(host) };
    case 'unreachable':
      return { sizes, error: `${host} is not answering.` };
    case 'answered':
      for (const entry of asList(reply.body.models).map(asRecord)) {
        const name = entry.name ?? entry.model;
        const bytes = positiveNumber(entry.size);
        if (typeof name === 'string' && name && bytes) sizes.set(name, bytes);
      }
      return { sizes, error: null };
  }
}

/** What tells one build of a model from the next under the same tag; null when the server doesn't say. */
export async function readDigest(tag: string): Promise<string | null> {
  const probed = await probe(`${localHost()}/api/tags`);
  const models = probed.outcome === 'answered' ? asList(probed.body.models).map(asRecord) : [];
  return asText(models.find(({ name }) => name === tag)?.digest).trim() || null;
}

/** The loaded models; null when the server doesn't say. Every run waits for this, so it has the time limit too. */
export async function readResidentModels(options: ServerOptions = {}): Promise<ResidentModel[] | null> {
  const probed = await probe(`${localHost(options.host)}/api/ps`, options.signal);
  if (probed.outcome !== 'answered') return null;
  return asList(probed.body.models)
    .map(asRecord)
    .flatMap(({ name, size_vram }) =>
      typeof name === 'string' && name ? [{ model: name, vramBytes: positiveNumber(size_vram) ?? 0 }] : [],
    );
}

export const probeResidentModels = async (options?: ServerOptions): Promise<ResidentModel[]> =>
  (await readResidentModels(options)) ?? [];
