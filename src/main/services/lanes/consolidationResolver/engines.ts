import type Anthropic from '@anthropic-ai/sdk';
import { renderBook } from '../../../../shared/ingestion/bookBlock';
import type { BookContext } from '../../../../shared/types/ai/ai';
import { resolveApiKey } from '../../ai/apiKey';
import type { KeyedAsk } from '../../ai/batchRun';
import { logCharsPerToken, type OnResult } from '../../ai/ollama/localLane';
import { claudeClient } from '../../ai/providerClients';
import {
  answerReader,
  askClaudeBatch,
  askGeminiBatch,
  type BatchAnswer,
  type LaneBatch,
  requireSomeAnswer,
} from '../batchRequest';
import { extractionModel, requireGeminiKey } from '../laneRequest';
import { type LocalEngineOptions, listFailures, runLocalPass } from '../localPass';
import { type ClusterResolution, type ConsolidationCluster, toResolution } from './clusters';
import { INSTRUCTIONS, MAX_TOKENS, RESOLVE_TOOL, renderCluster } from './prompt';

/** Splits each cluster into its real entities and merges their payloads. */
export interface EntityResolver {
  /** At most one resolution for a cluster, in any order. Each also goes to `onResult` as it arrives. */
  resolve(
    clusters: readonly ConsolidationCluster[],
    book: BookContext,
    onResult?: OnResult<ClusterResolution>,
  ): Promise<ClusterResolution[]>;
}

const label = 'consolidation';

function asksFor(clusters: readonly ConsolidationCluster[], book: BookContext): KeyedAsk[] {
  const system = [{ text: INSTRUCTIONS }, { text: renderBook(book), cache: true }];
  return clusters.map((cluster) => ({
    key: cluster.id,
    system,
    user: renderCluster(cluster),
    tool: RESOLVE_TOOL,
    maxTokens: MAX_TOKENS,
  }));
}

const unresolved = (clusterId: string): ClusterResolution => ({ clusterId, groups: [] });

/** A group takes the place of its members, so one with half its payload would lose the other half. */
export function readBatchAnswer({ key, answer, cut }: BatchAnswer): ClusterResolution {
  if (!cut) return toResolution(key, answer);
  console.warn(`[consolidate] cluster ${key} hit the output budget — resolution DISCARDED`);
  return unresolved(key);
}

async function resolveInBatch(
  clusters: readonly ConsolidationCluster[],
  book: BookContext,
  onResult: OnResult<ClusterResolution> | undefined,
  send: (batch: Omit<LaneBatch, 'model'>) => Promise<BatchAnswer[]>,
): Promise<ClusterResolution[]> {
  if (clusters.length === 0) return [];
  const { onAnswer, readAll } = answerReader(readBatchAnswer, onResult);
  return readAll(requireSomeAnswer(label, await send({ label, asks: asksFor(clusters, book), onAnswer })));
}

export class SonnetBatchResolver implements EntityResolver {
  readonly model = extractionModel('anthropic');

  constructor(private readonly client: Anthropic = claudeClient()) {}

  resolve(
    clusters: readonly ConsolidationCluster[],
    book: BookContext,
    onResult?: OnResult<ClusterResolution>,
  ): Promise<ClusterResolution[]> {
    const { client, model } = this;
    return resolveInBatch(clusters, book, onResult, (batch) => askClaudeBatch(client, { ...batch, model }));
  }
}

export class GeminiEntityResolver implements EntityResolver {
  constructor(private readonly apiKey = resolveApiKey('google')) {}

  resolve(
    clusters: readonly ConsolidationCluster[],
    book: BookContext,
    onResult?: OnResult<ClusterResolution>,
  ): Promise<ClusterResolution[]> {
    return resolveInBatch(clusters, book, onResult, (batch) =>
      askGeminiBatch(requireGeminiKey(this.apiKey), `consolidate ${book.title}`, {
        ...batch,
        model: extractionModel('google'),
      }),
    );
  }
}

const ALL_EMPTY =
  " — ⚠️ EVERY payload is empty. That is what a grammar unable to fill a free-form object looks like: the model merged nothing, so the canonical candidate holds only the members' own facts when they are superseded";

function logEmptyPayloads(model: string, resolutions: readonly ClusterResolution[]): void {
  const groups = resolutions.flatMap((resolution) => resolution.groups);
  if (groups.length === 0) return;
  const empty = groups.filter(({ payload }) => Object.keys(payload).length === 0).length;
  const line = `[consolidate-local] ${model}: ${groups.length} group(s), ${empty} with an EMPTY merged payload`;
  if (empty === 0) console.log(line);
  else console.warn(empty === groups.length ? line + ALL_EMPTY : line);
}

export class OllamaEntityResolver implements EntityResolver {
  constructor(private readonly opts: LocalEngineOptions = {}) {}

  async resolve(
    clusters: readonly ConsolidationCluster[],
    book: BookContext,
    onResult?: OnResult<ClusterResolution>,
  ): Promise<ClusterResolution[]> {
    if (clusters.length === 0) return [];
    const model = extractionModel('ollama');
    const pass = await runLocalPass({
      ...this.opts,
      model,
      stage: 'consolidate-local',
      label,
      asks: asksFor(clusters, book),
      skipTooWide: true,
      onResult,
      read(answer, { key }, cut) {
        if (!cut) return toResolution(key, answer);
        console.warn(
          `[consolidate-local] cluster ${key} hit the output budget — resolution DISCARDED rather than banked partial`,
        );
        return unresolved(key);
      },
    });
    const { results, failures } = pass;

    if (failures.length > 0) {
      console.warn(
        `[consolidate-local] ${failures.length}/${clusters.length} cluster(s) produced no resolution: ${listFailures(failures)}`,
      );
    }
    logEmptyPayloads(model, results);
    logCharsPerToken('consolidate-local', model, pass);
    return [...results, ...failures.map(({ id }) => unresolved(id))];
  }
}
