import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import Anthropic from '@anthropic-ai/sdk';
import { GoogleGenAI, Type } from '@google/genai';
import { Ollama } from 'ollama';
import { afterAll, beforeEach, describe, expect, test } from 'vitest';
import { STAND_IN_KEYS } from '../../../src/main/runs/kit/standIn';
import { startProviders } from '../../window/providers';

/** The makers' own clients judge the stand-in, so that it can't share a misunderstanding with ours. */

const { standIn, host, environment, stop } = await startProviders({
  answer: ({ user, schema }) => (schema ? { json: { heard: user } } : { text: `Heard ${user}` }),
});
beforeEach(() => standIn.reset());
afterAll(stop);

async function collect<T>(items: AsyncIterable<T>): Promise<T[]> {
  const all: T[] = [];
  for await (const item of items) all.push(item);
  return all;
}

describe('Claude', () => {
  const claude = new Anthropic({ baseURL: host, apiKey: STAND_IN_KEYS.anthropic, maxRetries: 0 });
  const request: Anthropic.MessageCreateParamsNonStreaming = {
    model: 'claude-haiku-4-5',
    max_tokens: 64,
    messages: [{ role: 'user', content: 'Mara' }],
    tools: [{ name: 'note', input_schema: { type: 'object' } }],
    tool_choice: { type: 'tool', name: 'note' },
  };
  const call = { type: 'tool_use', name: 'note', input: { heard: 'Mara' } };

  test('lists models and answers a message', async () => {
    expect((await collect(claude.models.list())).map(({ id }) => id)).toEqual(standIn.script.claudeModels);
    expect(await claude.messages.create(request)).toMatchObject({ content: [call], stop_reason: 'tool_use' });
  });

  test('runs a batch whose rows fail alone, and cancels one', async () => {
    standIn.reset({ pollsWhileRunning: 1 });
    const { batches } = claude.messages;
    const requests = [
      { custom_id: 'good', params: request },
      { custom_id: 'refused', params: { ...request, model: 'claude-opus-5-5' } },
    ];
    const { id } = await batches.create({ requests });
    expect(await batches.retrieve(id)).toMatchObject({ processing_status: 'in_progress' });
    expect(await collect(await batches.results(id))).toMatchObject([
      { custom_id: 'good', result: { type: 'succeeded', message: { content: [call] } } },
      { custom_id: 'refused', result: { type: 'errored', error: { error: { type: 'invalid_request_error' } } } },
    ]);
    const second = await batches.create({ requests });
    expect(await batches.cancel(second.id)).toMatchObject({ request_counts: { canceled: 2 } });
    expect(await collect(batches.list())).toMatchObject([{ id: second.id }, { id }]);
  });

  test.each([
    { what: 'a wrong key', apiKey: 'wrong', error: Anthropic.AuthenticationError },
    { what: 'an unknown model', change: { model: 'claude-gone' }, error: Anthropic.NotFoundError },
    { what: 'a temperature', change: { model: 'claude-opus-4-8', temperature: 0.8 }, error: Anthropic.BadRequestError },
    { what: 'a forced tool', change: { model: 'claude-opus-5-5' }, error: Anthropic.BadRequestError },
    { what: 'too many requests', fault: { status: 429 }, error: Anthropic.RateLimitError },
    { what: 'a lost answer', fault: { connection: 'dropped afterwards' }, error: Anthropic.APIConnectionError },
    { what: 'silence', fault: { connection: 'hangs' }, timeout: 50, error: Anthropic.APIConnectionTimeoutError },
  ] as const)('fails on $what', async (row) => {
    const { apiKey, change, fault, timeout } = {
      apiKey: STAND_IN_KEYS.anthropic,
      change: {},
      fault: {},
      timeout: 9000,
      ...row,
    };
    standIn.reset({ fault: () => fault });
    const answer = claude.withOptions({ apiKey, timeout }).messages.create({ ...request, ...change });
    await expect(answer).rejects.toBeInstanceOf(row.error);
  });
});

describe('Gemini', () => {
  const clientWith = (apiKey: string) => new GoogleGenAI({ apiKey, httpOptions: { baseUrl: host } });
  const { models, batches } = clientWith(STAND_IN_KEYS.google);
  const model = 'gemini-2.5-flash';
  const config = { responseMimeType: 'application/json', responseSchema: { type: Type.OBJECT } };

  test('lists models, answers, calls a function and is cut off', async () => {
    expect((await collect(await models.list())).map(({ name }) => name)).toContain(`models/${model}`);
    expect((await models.generateContent({ model, contents: 'Mara', config })).text).toBe('{"heard":"Mara"}');
    standIn.reset({ answer: () => ({ toolCalls: [{ name: 'look', input: { at: 'Mara' } }], cutOff: true }) });
    const answer = await models.generateContent({ model, contents: 'Mara' });
    expect(answer.functionCalls).toMatchObject([{ id: 'call-1', name: 'look', args: { at: 'Mara' } }]);
    expect(answer.candidates?.[0]?.finishReason).toBe('MAX_TOKENS');
  });

  test('runs a batch, and cancels one', async () => {
    standIn.reset({ pollsWhileRunning: 1, geminiResults: 'metadata' });
    const src = [{ contents: 'Mara', config, metadata: { key: 'first' } }];
    const { name = '' } = await batches.create({ model, src });
    expect(await batches.get({ name })).toMatchObject({ state: 'JOB_STATE_RUNNING' });
    const response = { candidates: [{ content: { parts: [{ text: '{"heard":"Mara"}' }] } }] };
    expect(await batches.get({ name })).toMatchObject({
      state: 'JOB_STATE_SUCCEEDED',
      dest: { inlinedResponses: [{ metadata: { key: 'first' }, response }] },
    });
    const { name: second = '' } = await batches.create({ model, src });
    await batches.cancel({ name: second });
    expect(await collect(await batches.list())).toMatchObject([{ state: 'JOB_STATE_CANCELLED' }, { name }]);
  });

  test('refuses a wrong key, an unknown model, a list of types and a batch over 20 MB', async () => {
    await expect(clientWith('wrong').models.list()).rejects.toThrow('API key not valid');
    await expect(models.generateContent({ model: 'gemini-gone', contents: 'Mara' })).rejects.toThrow('NOT_FOUND');
    // The client would mend the list by itself.
    const extraBody = { generationConfig: { responseSchema: { properties: { quote: { type: ['string', 'null'] } } } } };
    const withList = models.generateContent({ model, contents: 'Mara', config: { httpOptions: { extraBody } } });
    await expect(withList).rejects.toThrow('cannot start list');
    await expect(batches.create({ model, src: [{ contents: 'x'.repeat(21 * 2 ** 20) }] })).rejects.toThrow('exceeds');
    expect(standIn.questions).toEqual([]);
  });
});

describe('Ollama', () => {
  const ollama = new Ollama({ host });

  test('downloads a model, which is then listed, described and asked', async () => {
    const model = 'llama3.2:1b';
    const messages = [{ role: 'user', content: 'Mara' }];
    await expect(ollama.chat({ model, messages })).rejects.toThrow(`model '${model}' not found`);
    expect((await collect(await ollama.pull({ model, stream: true }))).at(-1)).toEqual({ status: 'success' });
    expect((await ollama.list()).models).toContainEqual(expect.objectContaining({ name: model, size: 1_321_098_329 }));
    expect((await ollama.show({ model })).capabilities).toContain('tools');
    expect(await ollama.chat({ model, messages })).toMatchObject({ message: { content: 'Heard Mara' }, done: true });
    standIn.script.residentModels[model] = 1000;
    expect((await ollama.ps()).models).toMatchObject([{ name: model, size_vram: 1000 }]);
    await expect(collect(await ollama.pull({ model: 'nothing:1b', stream: true }))).rejects.toThrow('does not exist');
  });

  test('cuts an overlong prompt without a word when nobody forbids it', async () => {
    const messages = [{ role: 'user', content: 'x'.repeat(40_000) }];
    expect(await ollama.chat({ model: 'qwen2.5:7b', messages })).toMatchObject({ prompt_eval_count: 2048 });
  });
});

test('a program that is started for a journey sends its cloud requests to the stand-in', async () => {
  const program = "fetch('https://cloud.invalid/v1/models?limit=1').then(({ status }) => console.log(String(status)))";
  const { stdout } = await promisify(execFile)(process.execPath, ['-e', program], { env: environment });
  expect(stdout.trim()).toBe('401');
  expect(standIn.seen).toMatchObject([{ url: `${host}/v1/models?limit=1` }]);
});
