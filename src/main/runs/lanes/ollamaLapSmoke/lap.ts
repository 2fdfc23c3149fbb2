import { messageOf } from '../../../../shared/common/unknownValues';
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import { EXTRACT_TOOL } from '../../../services/ai/extractionPrompt';
import type { LaneTool } from '../../../services/ai/structuredOutput';
import { RESOLVE_TOOL } from '../../../services/lanes/consolidationResolver';
import { inferenceTool } from '../../../services/lanes/inference';
import {
  classifierFor,
  extractorFor,
  inferenceEngineFor,
  placeAlignerFor,
  relationExtractorFor,
  resolverFor,
} from '../../../services/lanes/ingestEngines';
import { RELATIONS_TOOL } from '../../../services/lanes/mapRelationExtractor';
import { ALIGNMENTS_TOOL } from '../../../services/lanes/placeNameAligner';
import { CLASSIFY_TOOL } from '../../../services/lanes/triageClassifier';
import { addressesAsked } from '../../kit/providerState';
import type { StandIn } from '../../kit/standIn';
import {
  ALIGN_JSON,
  BIBLE_NAMES,
  BOOK,
  bigCluster,
  chunks,
  DETECTIVE,
  DOCTOR,
  dossier,
  EXTRACTION_JSON,
  extractionChunks,
  IMPORT_NAMES,
  INFER_JSON,
  places,
  RELATIONS_JSON,
  RESOLVE_JSON,
  RICH_KNOWN,
  VERDICT_JSON,
} from '../fixtures';
import { type Chat, chatNumber, chatRequests, floorOf, longestUserChars, releases, requestsTo } from '../wire';

/** The six reading lanes once each, with engines from the factories, and what each of them sent. */

export const TRIAGE_MODEL = 'gate-qwen:triage';
/**
 * Shared by every lane after triage, which is why a lap reloads it several times.
 */
export const MAIN_MODEL = 'gate-qwen:main';

/**
 * One row per lane: how to run it, what the server replies and what is needed to work out its
 * smallest usable window.
 */
interface Lane {
  lane: string;
  tool: LaneTool;
  /**
   * Room for the answer, counted into the floor. It is written here by hand and not read from the
   * engine, so a changed limit there has to be repeated here.
   */
  outputTokens: number;
  /** What its input grows with. A lane of chunks makes room for a full one. */
  boundedBy: 'chunk' | 'bible';
  /**
   * Served for every chat of the lane, so it has to suit each input that the lane sends.
   */
  answer: object;
  /**
   * Runs the lane and judges the shape of its result. It may reject, which `traceLane` counts as a
   * failure.
   */
  succeeds(): Promise<boolean>;
}

/**
 * Built once because the inference tool is derived from it: the floor must be computed with the
 * tool for the same dossier that the lane sends. Its 200 passages make it the longest input of
 * that lane.
 */
const LARGE_DOSSIER = dossier(DETECTIVE, 200, 6);

/**
 * The order is part of what is tested. With triage first and the five main-model lanes in a row,
 * four lanes follow one with the same model, and the release check expects exactly that number.
 */
const LANES: Lane[] = [
  {
    lane: 'triage',
    tool: CLASSIFY_TOOL,
    outputTokens: 256,
    boundedBy: 'chunk',
    answer: VERDICT_JSON,
    succeeds: async () => (await classifierFor('ollama').classify(chunks(3), BOOK)).length === 3,
  },
  {
    lane: 'extraction',
    tool: EXTRACT_TOOL,
    outputTokens: 4096,
    boundedBy: 'chunk',
    answer: EXTRACTION_JSON('high'),
    async succeeds() {
      const extractions = await extractorFor('ollama').extract(extractionChunks(2), BOOK, RICH_KNOWN);
      return extractions.filter(({ items }) => items.length > 0).length === 2;
    },
  },
  {
    lane: 'consolidation',
    tool: RESOLVE_TOOL,
    outputTokens: 8192,
    boundedBy: 'bible',
    answer: RESOLVE_JSON(),
    // A cluster of 3 and one of 40 both get the same reply, which claims members 0 and 1 and so is
    // valid for either. The large one determines the longest user message.
    async succeeds() {
      const resolutions = await resolverFor('ollama').resolve([bigCluster('c-small', 3), bigCluster('c-big')], BOOK);
      return resolutions.filter(({ groups }) => groups.length > 0).length === 2;
    },
  },
  {
    lane: 'inference',
    tool: inferenceTool(LARGE_DOSSIER),
    outputTokens: 8192,
    boundedBy: 'bible',
    answer: INFER_JSON,
    async succeeds() {
      const proposals = await inferenceEngineFor('ollama').infer([dossier(DOCTOR, 3, 2), LARGE_DOSSIER], BOOK);
      return proposals.some(({ fields }) => fields.length > 0);
    },
  },
  {
    lane: 'map-relations',
    tool: RELATIONS_TOOL,
    outputTokens: 4096,
    boundedBy: 'bible',
    answer: RELATIONS_JSON,
    // The reply contains one relation between listed places and one to an unknown place, so the
    // check asks for some result and not for a fixed number.
    succeeds: async () => (await relationExtractorFor('ollama').extract(places(200))).length > 0,
  },
  {
    lane: 'place-align',
    tool: ALIGNMENTS_TOOL,
    outputTokens: 4096,
    boundedBy: 'bible',
    answer: ALIGN_JSON,
    succeeds: async () => (await placeAlignerFor('ollama').align(IMPORT_NAMES, BIBLE_NAMES)).length > 0,
  },
];

/**
 * A plain record copied off the server, so traces of several laps can be compared after later
 * resets.
 */
export interface LaneTrace extends Pick<Lane, 'lane' | 'boundedBy'> {
  succeeded: boolean;
  /** Of its first chat, like `numCtx`. */
  model: string;
  numCtx: number;
  chats: Chat[];
  releases: number;
  shows: number;
  /**
   * Length of the longest user message among the chats, which is the one that the window has to
   * hold.
   */
  userChars: number;
  /** 0 when it sent no chat. */
  floor: number;
  addresses: string[];
}

async function traceLane(
  { lane, tool, outputTokens, boundedBy, answer, succeeds }: Lane,
  server: StandIn,
  context: number,
): Promise<LaneTrace> {
  // Replaces the reply and the reported contexts, and separates this lane's requests from those of
  // the lane before it.
  server.reset({
    answer: () => ({ json: answer }),
    localModels: { [TRIAGE_MODEL]: { context }, [MAIN_MODEL]: { context } },
  });
  // A failure becomes `false` so that the lap goes on and the other lanes are still measured. In
  // the small lap a refusing lane is an expected outcome. Each `succeeds` is async, so even a
  // factory that throws at once ends up here as a rejection.
  const succeeded = await succeeds().catch((failure) => {
    console.log(`    (${lane} threw: ${messageOf(failure)})`);
    return false;
  });
  const chats = chatRequests(server);
  const { model, system, numCtx } = chatNumber(1, server);
  const userChars = longestUserChars(chats);
  // The sample chunks are single short sentences, so their measured length would understate what a
  // chunk lane must allow for. Bible lanes are given large inputs, and for them the measured
  // length is used.
  const inputChars = boundedBy === 'chunk' ? FULL_CHUNK_CHARS : userChars;
  return {
    lane,
    boundedBy,
    succeeded,
    model,
    numCtx,
    chats,
    releases: releases(server).length,
    shows: requestsTo('/api/show', server).length,
    userChars,
    floor: chats.length > 0 ? floorOf(tool, system, inputChars, outputTokens) : 0,
    addresses: addressesAsked(server),
  };
}

/** `context` is the trained context of both models. */
export async function driveLap(server: StandIn, context: number): Promise<LaneTrace[]> {
  const traces: LaneTrace[] = [];
  // One lane at a time: run in parallel, they would reset each other's server and their requests
  // would be mixed.
  for (const lane of LANES) traces.push(await traceLane(lane, server, context));
  return traces;
}

/**
 * Pads after grouping the digits, so the separators count towards the column width.
 */
const right = (count: number, width: number): string => count.toLocaleString().padStart(width);

/**
 * The widths here match the spacing of the heading in `formatLap`, so a column has to be changed
 * in both places.
 */
const formatTrace = (trace: LaneTrace): string =>
  [
    `  ${trace.lane.padEnd(14)}`,
    trace.model.padEnd(18),
    right(trace.chats.length, 5),
    right(trace.releases, 4),
    right(trace.shows, 4),
    right(trace.numCtx, 10),
    right(trace.floor, 10),
    right(trace.userChars, 11),
  ].join(' ');

export const formatLap = (lap: readonly LaneTrace[]): string =>
  [
    '',
    '  ── the lap, off the wire '.padEnd(78, '─'),
    '  lane           model              chats  rel  show    num_ctx      floor   user chars',
    ...lap.map(formatTrace),
    `  ${'─'.repeat(76)}`,
    '',
  ].join('\n');
