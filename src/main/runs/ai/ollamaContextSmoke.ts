/*
 * Checks the arithmetic and the messages that decide whether a local Ollama model has a large
 * enough context window and fits in memory. runOllamaContextSmoke builds the census rows, takes
 * the worst floor from them and runs the checks in order inside withStandIn, which serves the
 * model manifests declared here. checkRequests looks at the requests recorded so far, so it has to
 * follow the probes in checkCeilings and checkCalls. The other checks work on fixed figures and
 * need no daemon.
 */
import { isDeepStrictEqual } from 'node:util';
import { DEFAULT_MAX_TOKENS } from '../../../shared/ingestion/chunkSize';
import {
  contextVerdict,
  detectPromptTruncation,
  estimateKvCacheBytes,
  listModelSizes,
  missingModelsMessage,
  OLLAMA_ASSUMED_SERVER_CONTEXT,
  ollamaOptions,
  probeModelContext,
  promptTokens,
  readSuffixed,
  requiredContext,
} from '../../services/ai/ollama/ollamaContext';
import { buildExtraction, shouldEscalate } from '../../services/lanes/extraction';
import { pairs, type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule } from '../kit/sourceText';
import { type Script, type StandIn, withStandIn } from '../kit/standIn';
import {
  buildCensus,
  type CensusRow,
  formatCensus,
  GEOMETRY_8B,
  WEIGHTS_8B_BYTES,
  worstFloorOf,
} from './contextFloors';

/**
 * The .invalid ending is reserved and never resolves, so a request that slipped past withStandIn
 * would fail instead of reaching a real daemon.
 */
const SERVER = { host: 'http://ollama.invalid:11434' };
const GIB = 1024 ** 3;

/**
 * Each model sets up a case: qwen3:8b has a Modelfile num_ctx that differs from its trained
 * context, mystery:latest states no context, and tiny:latest has one below the floor it is tested
 * against.
 */
const localModels: Script['localModels'] = {
  'qwen3:8b': { bytes: WEIGHTS_8B_BYTES, context: 40960, parameters: 'stop "<|im_end|>"\nnum_ctx 8192' },
  'llama3.1:8b': { bytes: 4_900_000_000 },
  'mystery:latest': { context: null, capabilities: ['completion'] },
  'tiny:latest': { context: 4096 },
};

/**
 * The audio block count stands before the base one on purpose. Taking the first key that ends in
 * .block_count would give 12 instead of 42.
 */
const MULTIMODAL = {
  'gemma4.audio.block_count': 12,
  'gemma4.attention.head_count': 8,
  'gemma4.audio.attention.head_count': 8,
  'gemma4.block_count': 42,
  'gemma4.vision.block_count': 16,
  'gemma4.vision.attention.head_count': 12,
  'gemma4.attention.head_count_kv': 2,
  'gemma4.audio.embedding_length': 1024,
  'gemma4.embedding_length': 2560,
  'gemma4.vision.embedding_length': 768,
  'gemma4.attention.key_length': 512,
  'gemma4.context_length': 131072,
};

/**
 * Facts must be worded so that true is the good outcome; one false fact fails the whole check.
 */
const allHold = (facts: Record<string, boolean>): boolean => Object.values(facts).every(Boolean);
/**
 * Matches "key" or "keys" as whole words only. Messages about local models should not send the
 * user looking for an API key.
 */
const speaksOfKeys = (message: string): boolean => /\bkeys?\b/i.test(message);

async function checkCeilings({ ok }: Recorder, floor: number): Promise<void> {
  const {
    trainedContext: trained,
    contextKey: key,
    modelfileNumCtx: modelfile,
    error: err,
  } = await probeModelContext('qwen3:8b', SERVER);
  ok(
    '1. the context ceiling is read from an architecture-prefixed key (qwen3, not llama)',
    trained === 40960 && key === 'qwen3.context_length' && err === null,
    pairs({ trained, key, err }),
  );
  // The error is expected to be null as well: the manifest was read, it just states no context.
  // Looking for "4096" in the message catches a default presented as a fact.
  const mystery = await probeModelContext('mystery:latest', SERVER);
  const { verdict, ceiling, message: msg } = contextVerdict(mystery, floor);
  ok(
    '2. a manifest with no context_length reports UNKNOWN, and never substitutes a default',
    [mystery.error, mystery.trainedContext, mystery.contextKey, ceiling].every((value) => value === null) &&
      verdict === 'unknown' &&
      !msg.includes('4096'),
    pairs({ trained: mystery.trainedContext, verdict, msg }),
  );
  ok(
    '3. a Modelfile num_ctx is reported SEPARATELY from the trained ceiling',
    modelfile === 8192 && trained === 40960,
    pairs({ modelfile, trained, collapsed: modelfile === trained }),
  );
}

/**
 * Takes the prompt off the floor and expects exactly the output budget to remain. With a prompt of
 * 3000 and an output of 4096, a sum gives 7096 and leaves 4096; a floor made with max would be
 * 4096 and leave 1096, which is reported.
 */
function faultsOf(row: CensusRow): string[] {
  const { seam, schemaChars, systemChars, inputChars, outputTokens } = row;
  const floor = requiredContext(row);
  const prompt = promptTokens(schemaChars + systemChars + inputChars);
  if (floor - prompt !== outputTokens)
    return [`${seam}: floor(${floor}) - prompt(${prompt}) = ${floor - prompt} ≠ ${outputTokens}`];
  // The smallest of the three sizes is enough to test, since a zero in any of them would quietly
  // lower the floor while the subtraction above still came out right.
  return Math.min(schemaChars, systemChars, inputChars) > 0
    ? []
    : [`${seam}: a component is zero — a floor missing a term is a floor that lies`];
}

function checkFloors({ ok }: Recorder, rows: CensusRow[]): void {
  const faults = rows.flatMap(faultsOf);
  // Fixes the number, order and output budget of the census rows. Adding a row or changing a
  // budget fails here until this string is changed too.
  const importedIntact = rows.map(({ outputTokens }) => outputTokens).join() === '256,4096,8192,8192,4096,4096';
  ok(
    '4. every seam floor = prompt + the seam’s OWN exported output budget (added, never compared)',
    faults.length === 0 && importedIntact,
    `${faults.join('; ')} ${pairs({ importedIntact, rows: rows.length })}`,
  );

  const item = {
    candidate_type: 'character',
    title: 'X',
    payload: { name: 'X' },
    quality_grade: 'high',
    relevance_grade: 'high',
    rationale: 'r',
  };
  // Reads the same high-confidence answer twice with only the truncated flag changed, so a
  // difference between cut and whole can come from nothing else.
  const read = (truncated: boolean) => buildExtraction('chunk-1', { confidence: 'high', items: [item] }, truncated);
  const [cut, whole] = [read(true), read(false)];
  const facts = {
    forcedLow: cut.confidence === 'low',
    escalates: shouldEscalate(cut),
    itemsKept: cut.items.length === 1,
    controlIntact: whole.confidence === 'high' && !shouldEscalate(whole),
  };
  ok(
    "4b. ★★ a truncated local answer is forced to 'low', KEEPS its parsed items, and escalates; an untruncated one does neither",
    allHold(facts),
    pairs(facts),
  );

  // Takes the extraction rows only; the floor given to checkCeilings is the worst over all rows.
  const floor = worstFloorOf(rows.filter(({ seam }) => seam === 'extraction'));
  ok(
    '5. the extraction floor EXCEEDS the assumed server default — the hazard this plan exists for',
    floor > OLLAMA_ASSUMED_SERVER_CONTEXT,
    pairs({ floor, default: OLLAMA_ASSUMED_SERVER_CONTEXT }),
  );
}

async function checkCalls({ ok }: Recorder): Promise<void> {
  // Deep equality also rejects extra properties, so without cpuOnly the options must have no
  // num_gpu at all.
  const plain = ollamaOptions({ numCtx: 32768, numPredict: 1024 });
  const cpu = ollamaOptions({ numCtx: 8192, numPredict: 256, cpuOnly: true });
  ok(
    '6. ollamaOptions ALWAYS emits an explicit num_ctx; cpuOnly emits num_gpu:0',
    isDeepStrictEqual(plain, { num_ctx: 32768, num_predict: 1024 }) && cpu.num_ctx === 8192 && cpu.num_gpu === 0,
    pairs({ plain, cpu }),
  );

  // Each property name is also the verdict expected for it. 8190 + 2 fills the 8192 window
  // exactly, 3000 + 500 leaves room, and without a prompt count nothing can be concluded.
  const verdicts = {
    truncated: detectPromptTruncation({ prompt_eval_count: 8190, eval_count: 2 }, 8192).verdict,
    clear: detectPromptTruncation({ prompt_eval_count: 3000, eval_count: 500 }, 8192).verdict,
    unknown: detectPromptTruncation({ eval_count: 500 }, 8192).verdict,
  };
  ok(
    '7. truncation detection reports truncated / clear / unknown — absent counts are NEVER clear',
    Object.entries(verdicts).every(([expected, verdict]) => verdict === expected),
    pairs(verdicts),
  );

  // The shortfall is the floor minus the ceiling: 30000 - 4096 = 25904.
  const { verdict, shortfall, message: msg } = contextVerdict(await probeModelContext('tiny:latest', SERVER), 30000);
  // The numbers are formatted with toLocaleString because the message is expected to use the
  // machine's own separators; a fixed "30,000" would fail under some locales.
  const named = ['tiny:latest', (4096).toLocaleString(), (30000).toLocaleString()].every((part) => msg.includes(part));
  ok(
    '8. a ceiling below the floor REFUSES, naming model · ceiling · floor · remedy, and never a key',
    verdict === 'too-small' && shortfall === 25904 && named && /pull/i.test(msg) && !speaksOfKeys(msg),
    pairs({ verdict, shortfall, msg }),
  );
}

function checkCacheEstimate({ ok }: Recorder): void {
  const expected = 1_207_959_552;
  const at8k = estimateKvCacheBytes(GEOMETRY_8B, 8192);
  const at16k = estimateKvCacheBytes(GEOMETRY_8B, 16384);
  // With headCountKv missing the answer must be null, even though headCount is still there and
  // could tempt the estimate into using it.
  const incomplete = estimateKvCacheBytes({ ...GEOMETRY_8B, headCountKv: null }, 8192);
  ok(
    '9. the KV estimate is priced on head_count_kv, scales with num_ctx, and is null when geometry is short',
    at8k === expected && at16k === 2 * expected && incomplete === null,
    pairs({ at8k, expected, at16k, incomplete }),
  );
}

/**
 * Reads the sizes first, which adds one more request to the log, then checks every address seen so
 * far. The length test matters because every() is true for an empty list.
 */
async function checkRequests({ ok }: Recorder, { seen }: StandIn): Promise<void> {
  const { sizes, error } = await listModelSizes(SERVER);
  const readSizes = error === null && sizes.get('qwen3:8b') === WEIGHTS_8B_BYTES;
  const urls = seen.map(({ url }) => url);
  ok(
    '10. every request went to /api/show or /api/tags — nothing that loads a model was reached',
    readSizes && urls.length > 0 && urls.every((url) => /\/api\/(?:show|tags)$/.test(url)),
    pairs({ urls, readSizes }),
  );
}

function checkHeadSize({ ok }: Recorder): void {
  const geometry = { ...GEOMETRY_8B, embeddingLength: 2560 };
  // The results differ by a factor of 1.6, which is the stated head size of 128 against a derived
  // 80. The gap is 1,811,939,328 bytes, or 1.6875 GiB, shown as 1.69.
  const [expectedStated, expectedDerived] = [4_831_838_208, 3_019_898_880];
  const stated = estimateKvCacheBytes({ ...geometry, keyLength: 128 }, 32768);
  const derived = estimateKvCacheBytes(geometry, 32768);
  const short = estimateKvCacheBytes({ ...geometry, keyLength: 128, blockCount: null }, 32768);
  // Only printed with the result, not tested. The zeros let the subtraction go through when an
  // estimate is null.
  const underByGiB = (((stated ?? 0) - (derived ?? 0)) / GIB).toFixed(2);
  ok(
    '11. ★★ the KV estimate reads the STATED head_dim, falls back to the derivation, and the gap is the 1.69 GiB one',
    stated === expectedStated && derived === expectedDerived && short === null,
    pairs({ stated, expectedStated, derived, expectedDerived, short, underByGiB }),
  );
}

function checkBaseTower({ ok }: Recorder): void {
  // The plain key must win over the longer audio and vision keys with the same ending. The cases
  // below add a model name that itself contains a dot, an ending that is absent and gives null,
  // and a zero that is passed over in favour of the 9 under a longer key.
  const base = readSuffixed(MULTIMODAL, '.block_count');
  const read = {
    blocks: `${base?.key}=${base?.value}`,
    heads: readSuffixed(MULTIMODAL, '.attention.head_count')?.key,
    embed: readSuffixed(MULTIMODAL, '.embedding_length')?.key,
    plain: readSuffixed({ 'qwen2.5.block_count': 28 }, '.block_count')?.value,
    absent: readSuffixed(MULTIMODAL, '.rope.dimension_count'),
    zeroed: readSuffixed({ 'x.block_count': 0, 'x.y.block_count': 9 }, '.block_count')?.value,
  };
  const expected = ['gemma4.block_count=42', 'gemma4.attention.head_count', 'gemma4.embedding_length', 28, null, 9];
  // Everything but the block count is held constant, so the gap is the cache of the 30 blocks that
  // would be missed by reading 12 instead of 42.
  const cacheOf = (blockCount: number): number =>
    estimateKvCacheBytes({ blockCount, headCount: 8, headCountKv: 2, embeddingLength: 2560, keyLength: 512 }, 32768) ??
    0;
  const gapGiB = (cacheOf(42) - cacheOf(12)) / GIB;
  ok(
    '11b. ★★ 39-06 — the BASE tower wins on a multimodal manifest, and the audio tower is a 3.7 GB lie',
    isDeepStrictEqual(Object.values(read), expected) && gapGiB > 3.5,
    pairs({ ...read, gapGiB }),
  );
}

function checkMissingModels({ ok }: Recorder): void {
  const tiers = { triage: 'qwen2.5:3b-instruct', extraction: 'qwen2.5:7b-instruct', escalation: 'qwen3:4b-instruct' };
  const only = (model: string) => ({ triage: model, extraction: model, escalation: model });
  // Only the triage model is left out of the installed list, so it is the one the message must
  // name.
  const message = missingModelsMessage([tiers.extraction, tiers.escalation], tiers) ?? '';
  const code = findModule('ollamaContext').text;
  // A bare name and the same name with :latest must count as equal in both directions. For
  // onceOnly three tiers share one missing model, and its name must appear twice: once as the
  // missing model and once in the pull command. The lookbehind in doorCalls skips the function's
  // own declaration, so only a real call satisfies it.
  const facts = {
    namesIt: message.includes(tiers.triage),
    tellsHow: message.includes('ollama pull qwen2.5:3b-instruct'),
    noKeyTalk: !speaksOfKeys(message),
    allPresent: missingModelsMessage(Object.values(tiers), tiers) === null,
    normalised: missingModelsMessage(['qwen3.6:latest'], only('qwen3.6')) === null,
    normalisedBack: missingModelsMessage(['qwen3.6'], only('qwen3.6:latest')) === null,
    onceOnly: missingModelsMessage([], only('solo:1b'))?.match(/solo:1b/g)?.length === 2,
    doorCalls: /(?<!function )missingModelsMessage\(/.test(code),
    doorGuards: code.includes('!installed.error'),
  };
  ok(
    '12. ★★ a model the daemon does not have is named ONCE at the door, with the pull that fixes it',
    allHold(facts),
    pairs({ ...facts, codeLen: code.length }),
  );
}

export const runOllamaContextSmoke = (): Promise<0 | 1> =>
  selfCheck(
    { name: 'OLLAMA_CONTEXT', banner: 'OLLAMA_CONTEXT smoke — the window every later measurement stands on (29-02)' },
    (recorder) =>
      withStandIn({ localModels }, async (standIn) => {
        console.log(
          `  assumed server default (never depended on): ${OLLAMA_ASSUMED_SERVER_CONTEXT} · chunk size from chunker: ${DEFAULT_MAX_TOKENS} tokens`,
        );
        // Built once and shared, so the printed table, the worst floor and checkFloors all speak
        // of the same rows.
        const rows = buildCensus();
        console.log(formatCensus(rows));
        await checkCeilings(recorder, worstFloorOf(rows));
        checkFloors(recorder, rows);
        await checkCalls(recorder);
        checkCacheEstimate(recorder);
        await checkRequests(recorder, standIn);
        checkHeadSize(recorder);
        checkBaseTower(recorder);
        checkMissingModels(recorder);
      }),
  );
