/*
 * Sends one merge request to Gemini twice, with the same prompt and two forms of the payload's
 * schema, and prints what came back. `runGeminiPayloadProbe` settles the key, the leave to spend
 * and the model before anything is sent. `runVariant` then makes one call, prints the raw answer,
 * the token counts and the keys found in the payload, and ends with a verdict.
 */
import { SPEND_ALLOW_ENV_VAR } from '../../../shared/ai/constants';
import { asRecord, messageOf, valueAt } from '../../../shared/common/unknownValues';
import { getKeyStatus, modelTiers, resolveApiKey } from '../../services/ai/apiKey';
import { finishReasonOf, generateGeminiContent, isCompleteAnswer } from '../../services/ai/gemini/geminiClient';
import {
  coerceJsonObject,
  GEMINI_THINKING_FLOOR,
  readStructuredJson,
  toGeminiSchema,
} from '../../services/ai/structuredOutput';
import { RESOLVE_TOOL_PAYLOAD_SCHEMA } from '../../services/lanes/consolidationResolver';

/**
 * Residence stands in the first record alone and nationality in the second alone, so a full merge
 * has to draw on both. The prompt asks for the fields outright, so an empty payload can't be put
 * down to a request that left them out.
 */
const MERGE_REQUEST = `Merge these two records for the same character into one.

[0] title: Odile Marchbanks · occupation: harbour pilot of the outer reach · residence: 4 Tallow Stairs
[1] title: Marchbanks · occupation: pilot · nationality: Breton

Put EVERY substantive field from both records into \`payload\` — occupation, residence and nationality must all appear there.`;

const print = (line: string): void => console.log(`PAYLOAD_PROBE ${line}`);

function verdictOf(response: unknown, keys: string[]): string {
  // Tested before the keys are counted: an answer cut off before its payload has no keys either
  // and would read as EMPTY.
  if (!isCompleteAnswer(response)) return 'TRUNCATED — the answer was cut off; this says NOTHING about the payload.';
  return keys.length > 0
    ? 'POPULATED — Gemini fills a property-less object.'
    : 'EMPTY — Gemini returned no fields for a property-less object.';
}

async function runVariant(key: string, model: string, label: string, payload: unknown): Promise<void> {
  console.log(`\nPAYLOAD_PROBE ── variant: ${label}`);
  print(`schema sent: ${JSON.stringify(payload)}`);
  // Both properties are listed as required below, so the two variants differ in nothing but the
  // schema of `payload`.
  const properties = { canonical_title: { type: 'string' }, payload };
  const response = await generateGeminiContent(key, model, {
    systemInstruction: {
      parts: [{ text: 'You merge duplicate records for a story-bible tool. Answer in JSON only.' }],
    },
    contents: [{ role: 'user', parts: [{ text: MERGE_REQUEST }] }],
    // Not `structuredConfig`: it would adapt the very schema that is to be tried as it stands.
    generationConfig: {
      maxOutputTokens: GEMINI_THINKING_FLOOR,
      responseMimeType: 'application/json',
      responseSchema: { type: 'object', properties, required: Object.keys(properties) },
    },
  });
  print(`raw: ${JSON.stringify(response)}`);
  // `candidates` reads `usageMetadata.candidatesTokenCount`. A count that isn't in the answer is
  // printed as undefined.
  const tokens = (name: string) => JSON.stringify(valueAt(response, 'usageMetadata', `${name}TokenCount`));
  print(
    `budget: finishReason=${JSON.stringify(finishReasonOf(response))} answer=${tokens('candidates')} thoughts=${tokens('thoughts')} prompt=${tokens('prompt')} total=${tokens('total')}`,
  );
  const parsed = readStructuredJson(response);
  // `Object.keys` throws on null and undefined, so the payload is coerced to an object before its
  // keys are taken.
  const keys = Object.keys(coerceJsonObject(asRecord(parsed).payload));
  print(`parsed: ${JSON.stringify(parsed)}`);
  print(`payload keys (${keys.length}): ${JSON.stringify(keys)}`);
  print(`VERDICT: ${verdictOf(response, keys)}`);
}

/** Asks the real Gemini whether it fills an object without properties, or still needs it sent as a text. */
export async function runGeminiPayloadProbe(): Promise<number> {
  try {
    const key = resolveApiKey('google');
    if (!key) throw new Error('No Google API key — save one in Settings, or set GEMINI_API_KEY.');
    // Exactly `1` gives leave; `true` doesn't. The key is looked for first, so without one that is
    // the message shown.
    if (process.env[SPEND_ALLOW_ENV_VAR] !== '1') {
      throw new Error(`Its two calls are billed. Nothing has been sent; set ${SPEND_ALLOW_ENV_VAR}=1 to allow them.`);
    }
    // `||` and not `??`, so a variable that is set but empty also falls back to the stored
    // extraction model.
    const model = process.env.KELMO_GEMINI_PROBE_MODEL || modelTiers('google').extraction;
    print(`provider: google · model: ${model} · key source: ${getKeyStatus('google').source}`);
    // The variants run in turn, and a failure of the first means that the second is not sent.
    await runVariant(key, model, 'stripped (what the seam sends today)', toGeminiSchema(RESOLVE_TOOL_PAYLOAD_SCHEMA));
    await runVariant(key, model, 'preserved (additionalProperties kept)', RESOLVE_TOOL_PAYLOAD_SCHEMA);
    // 0 says that both calls were answered and reported, whatever the verdicts: an EMPTY or
    // TRUNCATED answer is a result too. A throw on the way gives 1.
    return 0;
  } catch (failure) {
    console.error(`PAYLOAD_PROBE_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
