import { asRecord, asText } from '../../../../shared/common/unknownValues';
import type { LibraryCard, LocalModel, Question, Reply, Script } from './script';
import {
  joinTexts,
  jsonLines,
  Refusal,
  recordsOf,
  replyText,
  respond,
  respondJson,
  type Service,
  type ServiceState,
  tokensIn,
  tokensOf,
} from './service';

/** The local server, and the site that its models come from. */

const SERVER_WINDOW = 4096;
const USUAL_MODEL = { bytes: 4_683_087_332, context: 40960, capabilities: ['completion', 'tools'], parameters: '' };
type Installed = Required<Omit<LocalModel, 'thinking' | 'loose'>> & LocalModel;

const withTag = (name: string): string => (name.includes(':') ? name : `${name}:latest`);

function findModel(name: string, { localModels }: Script): Installed {
  const installed = Object.entries(localModels).find(([known]) => withTag(known) === withTag(name));
  if (!installed) throw new Refusal(404, `model '${name}' not found`);
  return { ...USUAL_MODEL, ...installed[1] };
}

const describeModel = ({ context, capabilities, parameters, thinking, loose }: Installed): object => ({
  capabilities,
  ...(thinking && { thinking: { values: thinking } }),
  ...(loose === 'in the cloud' && { remote_host: 'https://ollama.com:443' }),
  parameters,
  model_info: {
    'general.architecture': 'qwen3',
    ...(context === null ? {} : { 'qwen3.context_length': context }),
    'qwen3.block_count': 36,
    'qwen3.attention.head_count': 32,
    'qwen3.attention.head_count_kv': 8,
    'qwen3.embedding_length': 4096,
  },
});

function readQuestion(body: Question['body']): Question {
  const textFrom = (isSystem: boolean): string =>
    joinTexts(
      recordsOf(body.messages).map(({ role, content }) => ((role === 'system') === isSystem ? asText(content) : '')),
    );
  const tools = recordsOf(body.tools).map((tool) => asRecord(tool.function));
  return {
    provider: 'ollama',
    model: asText(body.model),
    system: textFrom(true),
    user: textFrom(false),
    tools: tools.map(({ name }) => asText(name)),
    schema: body.format ?? tools[0]?.parameters,
    body,
  };
}

const THOUGHT = 'Okay, let me think. The author wants a scene, so I should ';
/** What such a model thinks, out of the same budget. */
const THINKING_TOKENS = 2000;

/** The content of an answer, and whether it reached its end. */
function contentOf(reply: Reply, { model, think, format, options }: Question['body'], { thinking = [] }: Installed) {
  const content = replyText(reply);
  const isThoughtAway = Number(asRecord(options).num_predict) <= THINKING_TOKENS;
  const cutOff = reply.cutOff === true;
  const name = asText(model);
  if (name.startsWith('gpt-oss') || (thinking.length > 0 && !thinking.includes(false))) {
    const isMute = (format !== undefined && think === false) || isThoughtAway;
    return isMute ? { content: '', cutOff: isThoughtAway } : { content, cutOff };
  }
  // These think aloud, unless a form keeps them from it.
  if (!/^qwen3:(4b|30b)$/.test(name) || format) return { content, cutOff };
  return isThoughtAway ? { content: THOUGHT, cutOff: true } : { content: `${THOUGHT}\n</think>\n\n${content}`, cutOff };
}

async function chat(body: Question['body'], state: ServiceState): Promise<object> {
  const question = readQuestion(body);
  const { model } = question;
  const installed = findModel(model, state.script);
  const { capabilities, context } = installed;
  const finished = { model, created_at: new Date().toISOString(), done: true };
  if (recordsOf(body.messages).length === 0) {
    const done_reason = body.keep_alive === 0 ? 'unload' : 'load';
    return { ...finished, message: { role: 'assistant', content: '' }, done_reason };
  }
  for (const [needed, asked] of Object.entries({ thinking: body.think, tools: question.tools.length })) {
    if (asked && !capabilities.includes(needed)) throw new Refusal(400, `"${model}" does not support ${needed}`);
  }
  const window = Math.min(Number(asRecord(body.options).num_ctx ?? SERVER_WINDOW), context ?? Number.POSITIVE_INFINITY);
  const isTooLong = tokensIn(question.system + question.user) > window;
  if (isTooLong && body.truncate === false) throw new Refusal(400, 'the input length exceeds the context length');
  const reply = await state.ask(question);
  if (reply.raw) return reply.raw;
  const { input, output } = tokensOf(question, reply);
  const isLoose = installed.loose && body.format && !question.system.includes(JSON.stringify(body.format));
  const { content, cutOff } = contentOf(isLoose ? { text: 'Mara is a pilot.' } : reply, body, installed);
  const tool_calls = reply.toolCalls?.map(({ name, input: given }) => ({ function: { name, arguments: given } }));
  return {
    ...finished,
    message: { role: 'assistant', content, tool_calls },
    done_reason: cutOff ? 'length' : 'stop',
    // An overlong prompt is cut to half the window, and nothing says so.
    prompt_eval_count: isTooLong ? Math.floor(window / 2) : input,
    eval_count: output,
  };
}

function bytesInLibrary(model: string, { library }: Script): number | undefined {
  const [name, size = ''] = model.split(':');
  return library.find((card) => card.name === name)?.sizes[size];
}

/** The lines of a download that succeeds. */
export const downloadLines = (total: number): object[] => [
  ...[0, Math.floor(total / 2), total].map((completed) => ({
    status: 'pulling abc123',
    digest: 'sha256:abc123',
    total,
    completed,
  })),
  { status: 'verifying sha256 digest' },
  { status: 'writing manifest' },
  { status: 'success' },
];

/** A download that fails still has the status 200: its last line says what happened. */
async function* download(model: string, script: Script): AsyncGenerator<Uint8Array> {
  const bytes = bytesInLibrary(model, script);
  const usual = bytes ? downloadLines(bytes) : [{ error: 'pull model manifest: file does not exist' }];
  yield Buffer.from(jsonLines([{ status: 'pulling manifest' }]));
  for await (const line of script.download?.(model) ?? usual) {
    if (asRecord(line).status === 'success') script.localModels[model] = { bytes: bytes ?? USUAL_MODEL.bytes };
    yield Buffer.from(jsonLines([line]));
  }
}

export function libraryPage(cards: LibraryCard[]): string {
  const links = cards.map(({ name, capabilities, sizes, pulls }) => {
    const chips = [...capabilities, ...Object.keys(sizes), pulls].map((chip) => `<span class="chip"> ${chip} </span>`);
    return `<li><a href="/library/${name}"><h2>${name}</h2>${chips.join('\n')}<span>Pulls</span></a></li>`;
  });
  return `<html><body><ul>${links.join('\n')}</ul></body></html>`;
}

function manifest(path: string, script: Script): object {
  const [, name, size] = /^\/v2\/library\/(.+)\/manifests\/(.+)$/.exec(path) ?? [];
  const bytes = bytesInLibrary(`${name}:${size}`, script);
  if (!bytes) throw new Refusal(404);
  return { schemaVersion: 2, config: { size: 0 }, layers: [{ size: bytes }] };
}

export const ollama: Service = {
  errorBody: ({ message }) => ({ error: message }),
  async serve({ path, body }, state) {
    const { script } = state;
    // Clients of earlier versions say `name`.
    const model = asText(body.model ?? body.name);
    switch (path) {
      case '/api/chat':
        return respondJson(await chat(body, state));
      case '/api/show':
        return respondJson(describeModel(findModel(model, script)));
      case '/api/tags': {
        const names = Object.keys(script.localModels).map(withTag);
        return respondJson({
          models: names.map((name) => ({ name, model: name, size: findModel(name, script).bytes })),
        });
      }
      case '/api/ps': {
        const loaded = Object.entries(script.residentModels);
        return respondJson({ models: loaded.map(([name, size_vram]) => ({ name, model: name, size_vram })) });
      }
      case '/api/pull':
        return respond(download(model, script), 'application/x-ndjson');
      case '/library':
        return respond(libraryPage(script.library), 'text/html');
      default:
        return respondJson(manifest(path, script));
    }
  },
};
