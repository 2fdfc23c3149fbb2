import type { Content, GenerateContentConfig, GenerateContentParameters, Schema } from '@google/genai';
import { Type } from '@google/genai';
import { expect, expectTypeOf, test } from 'vitest';
import { EXTRACT_TOOL } from '../../../../src/main/services/ai/extractionPrompt';
import { type GeminiRequestBody, geminiBody } from '../../../../src/main/services/ai/gemini/geminiClient';
import {
  coerceJsonObject,
  FREE_FORM_NOTE,
  finishedEntries,
  readStructuredJson,
  toGeminiSchema,
  toOllamaFormat,
} from '../../../../src/main/services/ai/structuredOutput';
import { usageFromEntry, usageFromGeminiResponse, ZERO_USAGE } from '../../../../src/main/services/ai/tokenUsage';
import { inferenceTool } from '../../../../src/main/services/lanes/inference';
import { asRecord } from '../../../../src/shared/common/unknownValues';

test.each([
  [
    { type: 'object', description: 'Any.' },
    { type: 'string', description: `Any.\n\n${FREE_FORM_NOTE}` },
  ],
  [
    { type: 'object', properties: {}, additionalProperties: false },
    { type: 'object', properties: {} },
  ],
  [{ items: { type: ['string', 'null'] } }, { items: { type: 'string', nullable: true } }],
])('the form of %j for Gemini', (schema, adapted) => {
  expect(toGeminiSchema(schema)).toEqual(adapted);
});

test('the local server gets a schema as it stands, but none that refers elsewhere', () => {
  expect(toOllamaFormat({ $schema: 'x', ...EXTRACT_TOOL.input_schema })).toEqual(EXTRACT_TOOL.input_schema);
  expect(() => toOllamaFormat({ anyOf: [{ $ref: '#/a' }] })).toThrow('"$ref" is not supported');
});

const SCHEMA_KEYS = [
  'type',
  'description',
  'enum',
  'nullable',
  'properties',
  'required',
  'items',
  'minItems',
  'minimum',
  'maximum',
] satisfies (keyof Schema)[];

function expectGoogleSchema(node: unknown): void {
  const schema = asRecord(node);
  expect(SCHEMA_KEYS).toEqual(expect.arrayContaining(Object.keys(schema)));
  expect(Object.values(Type)).toContain(String(schema.type).toUpperCase());
  for (const child of [schema.items ?? [], Object.values(asRecord(schema.properties))].flat())
    expectGoogleSchema(child);
}

test("our requests to Gemini have the form of Google's own client", () => {
  expectTypeOf<GeminiRequestBody['contents']>().toExtend<GenerateContentParameters['contents']>();
  expectTypeOf<NonNullable<GeminiRequestBody['systemInstruction']>>().toExtend<Content>();
  type Config = NonNullable<GeminiRequestBody['generationConfig']>;
  // The client writes its thinking levels in capitals, the service's documentation doesn't.
  expectTypeOf<Omit<Config, 'thinkingConfig'>>().toExtend<GenerateContentConfig>();
  expectTypeOf<keyof Config>().toExtend<keyof GenerateContentConfig>();

  const inferableFields = [{ field: 'fears', description: '' }];
  for (const tool of [
    EXTRACT_TOOL,
    inferenceTool({ subjectRef: 'Mara', known: {}, dialog: [], passages: [], inferableFields }),
  ]) {
    expectGoogleSchema(geminiBody({ system: '', user: '', tool, maxTokens: 1 }).generationConfig?.responseSchema);
  }
});

test.each([
  ['{"a":1}', { a: 1 }],
  ['[1]', {}],
  ['{"a":', {}],
  [null, {}],
])('%j as a free-form object', (value, object) => {
  expect(coerceJsonObject(value)).toEqual(object);
});

test('a Gemini answer is read across its parts', () => {
  const parts = [{ text: '{"a":' }, { thoughtSignature: 'x' }, { text: '1}' }];
  expect(readStructuredJson({ candidates: [{ content: { parts } }] })).toEqual({ a: 1 });
  expect(readStructuredJson({ candidates: [{ content: {} }] })).toBeNull();
});

test('every token is counted once, and only a real count is', () => {
  const usageMetadata = {
    promptTokenCount: 100,
    cachedContentTokenCount: 60,
    candidatesTokenCount: 10,
    thoughtsTokenCount: 90,
  };
  expect(usageFromGeminiResponse({ usageMetadata })).toEqual({
    ...ZERO_USAGE,
    inputTokens: 40,
    outputTokens: 100,
    cacheReadTokens: 60,
  });
  const message = { usage: { input_tokens: '12', output_tokens: -5, cache_creation_input_tokens: 7 } };
  expect(usageFromEntry({ result: { type: 'succeeded', message } })).toEqual({ ...ZERO_USAGE, cacheWriteTokens: 7 });
  expect(usageFromEntry({ result: { type: 'expired', message } })).toEqual(ZERO_USAGE);
});

const MARA = { title: 'Mara ["the pilot"] \\', payload: '{"age":"30"}', fields: [{ field: 'age' }, { quote: '}]' }] };
const ONE = JSON.stringify(MARA);
const CIRCLES = `{"quote":"${String.raw`\"no\" `.repeat(30_000)}`;
test.each([
  ['within a name', `{"items":[${ONE}, ${ONE},\n{"candidate_ty`, 2],
  ['within a list of the next one', `{"confidence":"high","items": [\n${ONE},{"fields":[{"field":"a"},{"quote":"so`, 1],
  ['within a number', `{"items":[${ONE},{"payload":{"age":3`, 1],
  ['behind a backslash', `{"items":[${ONE},{"title":"To\\`, 1],
  ['between two', `{"items":[${ONE},`, 1],
  ['behind the list', `{"items":[${ONE}],"confid`, 1],
  ['in a second answer', `{"items":[${ONE}],"confidence":"low"}\n{"items":[${ONE},${ONE},{`, 1],
  ['behind words and a fence', `Here is what I found in "One":\n\`\`\`json\n{"items":[${ONE},{"title":`, 1],
  ['in a bare list', `[${ONE},{"title":"Tom"`, 1],
  ['in circles', `{"items":[${ONE},${CIRCLES}`, 1],
  ['before the first was finished', '{"items":[{"title":"Mara"', 0],
  ['before the list', 'Mara is a pilot', 0],
])('of an answer that breaks off %s, what was finished is read', (_, text, finished) => {
  expect(finishedEntries(text)).toEqual(Array(finished).fill(MARA));
});
