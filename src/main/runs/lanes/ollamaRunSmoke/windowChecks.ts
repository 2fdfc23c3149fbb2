import { asList, asRecord } from '../../../../shared/common/unknownValues';
import { CHARACTER_FIELDS } from '../../../../shared/facts/bibleFields';
import { FULL_CHUNK_CHARS } from '../../../../shared/ingestion/chunkSize';
import { EXTRACT_TOOL } from '../../../services/ai/extractionPrompt';
import { extractionContextFloor, nextStandardWindow } from '../../../services/ai/ollama/ollamaContext';
import type { LaneTool } from '../../../services/ai/structuredOutput';
import { RESOLVE_TOOL } from '../../../services/lanes/consolidationResolver';
import { inferenceTool } from '../../../services/lanes/inference';
import { RELATIONS_TOOL } from '../../../services/lanes/mapRelationExtractor';
import { ALIGNMENTS_TOOL } from '../../../services/lanes/placeNameAligner';
import { thrownBy } from '../../kit/failures';
import { addressesAsked } from '../../kit/providerState';
import { pairs } from '../../kit/selfCheck';
import type { StandIn } from '../../kit/standIn';
import {
  ALIGN_JSON,
  BIBLE_NAMES,
  BOOK,
  bigCluster,
  DETECTIVE,
  DOCTOR,
  dossier,
  EXTRACTION_JSON,
  IMPORT_NAMES,
  INFER_JSON,
  places,
  RELATIONS_JSON,
  RESOLVE_JSON,
  RICH_PRIOR,
  SURNAME,
} from '../fixtures';
import { type Chat, chatNumber, chatRequests, floorOf, longestUserChars, releases } from '../wire';
import { extract, extractionSystem, inTurn, type LocalRun, mentionsKey, reset, said } from './localRun';

/** The lanes whose prompt grows with the bible: their windows, and what becomes of an answer that was cut off. */

/** The sizes of input that the table of floors guesses. A window made for them is too small for these fixtures. */
const CENSUS_CLUSTER_INPUT_CHARS = 700 * 6;
const CENSUS_PLACES_INPUT_CHARS = 120 * 40;
const CENSUS_ALIGN_INPUT_CHARS = 30 * 120;

const windowFor = (floor: number): number => nextStandardWindow(floor) ?? 0;

async function warningsOf(job: () => Promise<unknown>): Promise<string[]> {
  const warnings: string[] = [];
  const { warn } = console;
  console.warn = (...parts) => warnings.push(parts.join(' '));
  try {
    await job();
    return warnings;
  } finally {
    console.warn = warn;
  }
}

/** Whether all chats had one window, which holds the longest of them and is larger than the guess would make it. */
function judgeWindow(server: StandIn, tool: LaneTool, outputTokens: number, guessedChars: number) {
  const chats = chatRequests(server);
  const { system, numCtx } = chatNumber(1, server);
  const ctxs = chats.map((chat) => chat.numCtx);
  const realFloor = floorOf(tool, system, longestUserChars(chats), outputTokens);
  const censusWindow = windowFor(floorOf(tool, system, guessedChars, outputTokens));
  return {
    isSized: new Set(ctxs).size === 1 && numCtx >= realFloor && numCtx > censusWindow,
    ctxs,
    realFloor,
    censusWindow,
  };
}

export async function checkExtractionWindow(run: LocalRun): Promise<void> {
  await extract(run, 2);
  const { system, numCtx } = chatNumber(1, run.server);
  const coldSystem = extractionSystem([]).length;
  const coldFloor = extractionContextFloor(BOOK);
  const realFloor = floorOf(EXTRACT_TOOL, system, FULL_CHUNK_CHARS, 4096);
  run.ok(
    '13. ★★ the seam sizes its window from the prompt it SENDS, not from the door’s cold-start floor',
    system.length > coldSystem && realFloor > coldFloor && numCtx >= realFloor && numCtx > windowFor(coldFloor),
    pairs({ sentSystem: system.length, coldSystem, realFloor, coldFloor, sentCtx: numCtx }),
  );
  run.ok(
    '13b. ★ the bible prior actually reached the wire — the blocks the door’s floor omits',
    [BOOK, ...RICH_PRIOR.entries].every(({ title }) => system.includes(title)),
    pairs({ len: system.length }),
  );
}

export async function checkPayloads(run: LocalRun): Promise<void> {
  const itemsWith = async (payload: object | string) =>
    (await extract(run, 1, { answer: inTurn({ json: EXTRACTION_JSON('high', payload) }) })).first?.items ?? [];
  const asObject = await itemsWith({ name: SURNAME });
  const asText = await itemsWith(JSON.stringify({ name: SURNAME }));
  run.ok(
    '17. ★★ a free-form payload survives as an OBJECT and as a JSON STRING — identical items either way',
    JSON.stringify(asObject) === JSON.stringify(asText) && asObject[0]?.payload.name === SURNAME,
    pairs({ obj: asObject[0]?.payload, str: asText[0]?.payload }),
  );

  const warnings = await warningsOf(() => itemsWith({}));
  run.ok(
    '17b. ★★ every payload empty is COUNTED and warned — the shape that hid on Gemini for ten phases',
    said(warnings, 'EMPTY payload', 'EVERY payload is empty'),
    pairs({ warnings }).slice(0, 200),
  );
}

export async function checkConsolidation(run: LocalRun): Promise<void> {
  const { ok, server, resolver } = run;
  const merged = { json: RESOLVE_JSON() };
  reset(run, { answer: inTurn(merged) });
  const both = await resolver.resolve([bigCluster('cluster-small', 3), bigCluster('cluster-big')], BOOK);
  const { isSized, ...window } = judgeWindow(server, RESOLVE_TOOL, 8192, CENSUS_CLUSTER_INPUT_CHARS);
  const users = chatRequests(server).map(({ user }) => user.length);
  ok(
    '24. ★★ consolidation sizes ONE window from the clusters it RENDERS — never from the census guess',
    both.length === 2 && users.length === 2 && isSized,
    pairs({ ...window, users }),
  );

  reset(run, { answer: inTurn({ ...merged, cutOff: true }, merged) });
  const resolutions = await resolver.resolve([bigCluster('cluster-cut', 3), bigCluster('cluster-clean', 3)], BOOK);
  const out = Object.fromEntries(resolutions.map(({ clusterId, groups }) => [clusterId, groups.length]));
  ok(
    '25. ★★ done_reason:"length" DISCARDS that cluster’s resolution — and the other cluster still resolves',
    resolutions.length === 2 && out['cluster-cut'] === 0 && out['cluster-clean'] === 1,
    pairs({ out }),
  );

  reset(run, { answer: inTurn({ json: RESOLVE_JSON({}) }) });
  const warnings = await warningsOf(() => resolver.resolve([bigCluster('cluster-empty', 3)], BOOK));
  ok(
    '26. ★★ an all-empty merged payload is COUNTED and warned — erasure, not thinness',
    said(warnings, 'EMPTY merged payload', 'EVERY payload is empty', 'superseded'),
    pairs({ warnings }).slice(0, 240),
  );
}

const FIELD_LIST_PATH = ['format', 'properties', 'fields', 'items', 'properties', 'field', 'enum'];
const fieldsOffered = ({ body }: Chat): number =>
  asList(FIELD_LIST_PATH.reduce<unknown>((value, name) => asRecord(value)[name], body)).length;

export async function checkInference(run: LocalRun): Promise<void> {
  const { ok, server, inference } = run;
  const concluded = { json: INFER_JSON };
  const small = dossier(DOCTOR, 3, 2);
  const large = dossier(DETECTIVE, 200, CHARACTER_FIELDS.length);
  reset(run, { answer: inTurn(concluded) });
  const both = await inference.infer([small, large], BOOK);
  const { system, user, numCtx } = chatNumber(1, server);
  const smallFloor = floorOf(inferenceTool(small), system, user.length, 8192);
  const realFloor = Math.max(
    smallFloor,
    floorOf(inferenceTool(large), system, chatNumber(2, server).user.length, 8192),
  );
  const smallWindow = windowFor(smallFloor);
  const ctxs = chatRequests(server).map((chat) => chat.numCtx);
  const enums = chatRequests(server).map(fieldsOffered).join('/');
  ok(
    '27. ★★ inference sends ONE num_ctx sized to the LARGEST dossier, and each request its OWN field enum',
    both.length === 2 &&
      new Set(ctxs).size === 1 &&
      numCtx >= realFloor &&
      numCtx > smallWindow &&
      enums === `2/${CHARACTER_FIELDS.length}`,
    pairs({ ctxs, realFloor, smallFloor, smallWindow, enums }),
  );

  reset(run, { answer: inTurn({ ...concluded, cutOff: true }, concluded) });
  const proposals = await inference.infer([small, dossier(DETECTIVE, 8, 2)], BOOK);
  const out = Object.fromEntries(proposals.map(({ subjectRef, fields }) => [subjectRef, fields.length]));
  ok(
    '28. ★★ a cut-off proposal is DISCARDED whole — the other subject still proposes',
    proposals.length === 2 && out[DOCTOR] === 0 && out[DETECTIVE] === 1,
    pairs({ out }),
  );
}

export async function checkPlaceLanes(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  function judgeOnlyRequest(tool: LaneTool, guessedChars: number) {
    const { isSized, ctxs, realFloor, censusWindow } = judgeWindow(server, tool, 4096, guessedChars);
    const holds = isSized && ctxs.length === 1 && releases(server).length === 1;
    return { holds, figures: { ctx: ctxs, real: realFloor, census: censusWindow } };
  }

  reset(run, { answer: inTurn({ json: RELATIONS_JSON }) });
  const hints = await run.relations.extract(places(200));
  const related = judgeOnlyRequest(RELATIONS_TOOL, CENSUS_PLACES_INPUT_CHARS);
  ok(
    '29. ★★ map-relations issues ONE request sized to the real place list, drops the dangling ref, and releases',
    related.holds && hints.length === 1 && hints[0]?.toRef === 'Place 001',
    pairs({ ...related.figures, hints }),
  );

  reset(run, { answer: inTurn({ json: ALIGN_JSON }) });
  const props = await run.aligner.align(IMPORT_NAMES, BIBLE_NAMES);
  const aligned = judgeOnlyRequest(ALIGNMENTS_TOOL, CENSUS_ALIGN_INPUT_CHARS);
  ok(
    '29b. ★★ place-align issues ONE request sized to BOTH real lists, sanitises the unknown name, and releases',
    aligned.holds && props.length === 1 && props[0]?.importName === IMPORT_NAMES[0],
    pairs({ ...aligned.figures, props }),
  );
}

/** Null for a refusal that speaks of the window. */
function faultOfRefusal(message: string): string | null {
  if (!message) return 'did not refuse';
  if (mentionsKey(message)) return `mentions a key: ${message.slice(0, 80)}`;
  return /won't start|cut off|can only hold/.test(message) ? null : `unhelpful refusal: ${message.slice(0, 80)}`;
}

export async function checkNothingSent(run: LocalRun): Promise<void> {
  const { ok, server, resolver, inference, relations, aligner } = run;
  const lanes = {
    consolidation: () => resolver.resolve([bigCluster('c', 3)], BOOK),
    inference: () => inference.infer([dossier(DETECTIVE, 3, 2)], BOOK),
    'map-relations': () => relations.extract(places(4)),
    'place-align': () => aligner.align(IMPORT_NAMES, BIBLE_NAMES),
  };
  const refused: string[] = [];
  const leaked: string[] = [];
  reset(run, { ceiling: 128 });
  for (const [lane, call] of Object.entries(lanes)) {
    const fault = faultOfRefusal(await thrownBy(call));
    if (fault) leaked.push(`${lane}=${fault}`);
    else refused.push(lane);
  }
  const chats = chatRequests(server).length;
  ok(
    '30. ★★ all four new lanes REFUSE on a ceiling below their floor, before any generation, without naming a key',
    refused.length === 4 && chats === 0,
    pairs({ refused, leaked, chats }),
  );

  reset(run);
  const empties = [
    await resolver.resolve([], BOOK),
    await inference.infer([], BOOK),
    await relations.extract(places(1)),
    await aligner.align([], BIBLE_NAMES),
    await aligner.align(IMPORT_NAMES, []),
  ].map(({ length }) => length);
  const requests = addressesAsked(server);
  ok(
    '31. ★★ every empty-input guard returns before the probe — no chat, no manifest read, nothing loaded',
    empties.every((length) => length === 0) && requests.length === 0,
    pairs({ empties, requests }),
  );
}
