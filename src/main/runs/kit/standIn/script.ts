import type { AiProvider } from '../../../../shared/ai/constants';

/** A request as it arrived. `body` is empty when there was none, or no JSON object. */
export interface SeenRequest {
  provider: AiProvider;
  method: string;
  url: string;
  path: string;
  headers: Headers;
  text: string;
  body: Record<string, unknown>;
}

/** What a model is asked, in the same form for all three providers, alone or as a row of a batch. */
export interface Question {
  provider: AiProvider;
  model: string;
  system: string;
  /** The texts of the conversation, joined by blank lines. */
  user: string;
  /** The names of the tools on offer. */
  tools: string[];
  /** The form that the answer is to have: the first tool's, the response schema or the format. */
  schema: unknown;
  /** The caller's name for a row of a batch. */
  id?: string;
  /** The request in the provider's own form. */
  body: Record<string, unknown>;
}

interface ToolCall {
  name: string;
  input: unknown;
}

/** What the model says; each provider puts it into its own form. */
export interface Reply {
  /** A structured answer: Claude's call of its first tool, the others' JSON text. */
  json?: unknown;
  text?: string;
  toolCalls?: ToolCall[];
  /** It stopped at the output budget. What it had written by then is `json`, `text` or the last call's input. */
  cutOff?: boolean;
  /** The service declines, for this reason. Half a `text` may stand before it. Not for Ollama, which only answers. */
  declined?: string;
  /** This one request, or row of a batch, fails on the server. */
  error?: string;
  /** Otherwise a token is four characters. `cached` tokens are part of `input`. */
  tokens?: { input: number; output: number; cached?: number };
  /** The whole answer in the provider's own form, in place of all the above. */
  raw?: object;
}

/** What goes wrong with one request, after `delayMs` if that is given. */
export interface Fault {
  delayMs?: number;
  /** A failure in the provider's own form, like 429 or 503. */
  status?: number;
  /** With a 429: in how many seconds the service can be asked again, if that is today. */
  retryAfter?: number | 'tomorrow';
  /** In place of the provider's answer. */
  response?: Response;
  /** With 'offline' the request finds no server. With 'dropped afterwards' the work is done and only the answer is lost; with 'cut' half of it arrives. */
  connection?: 'offline' | 'dropped' | 'dropped afterwards' | 'cut' | 'hangs';
}

export interface LocalModel {
  bytes?: number;
  /** Its trained context; null for a model that reports none. */
  context?: number | null;
  capabilities?: string[];
  /** What it takes for `think`, as newer servers list it. */
  thinking?: (string | boolean)[];
  /** It goes by the wanted form only where the prompt describes that as well. Of one in the cloud the server says so. */
  loose?: 'here' | 'in the cloud';
  /** The text of its Modelfile's parameters. */
  parameters?: string;
}

export interface LibraryCard {
  name: string;
  capabilities: string[];
  /** The bytes of each size tag. */
  sizes: Record<string, number>;
  pulls: string;
}

/** What the three services hold and do. It may be changed between requests. */
export interface Script {
  /** `number` counts the questions from 1. */
  answer(question: Question, number: number): Reply | Promise<Reply>;
  fault(request: SeenRequest): Fault | undefined;
  /** A request that has begun is answered even when its caller cancels. */
  ignoresCancel: boolean;

  keys: Record<'anthropic' | 'google', string>;
  claudeModels: string[];
  geminiModels: string[];
  /** So many polls find a batch still running. */
  pollsWhileRunning: number;
  /** Where a finished Gemini batch holds its rows. */
  geminiResults: 'response' | 'metadata' | 'file' | 'nowhere';
  /** How a Gemini batch ends that nobody cancelled. */
  geminiEnding: 'SUCCEEDED' | 'FAILED' | 'EXPIRED';

  /** The installed models; a download adds to them. */
  localModels: Record<string, LocalModel>;
  /** The loaded models, with the graphics memory that each holds. */
  residentModels: Record<string, number>;
  library: LibraryCard[];
  /** The lines of a download after its first, in place of those that `library` gives. */
  download?(model: string): Iterable<object> | AsyncIterable<object>;
}

export const STAND_IN_KEYS = { anthropic: 'sk-ant-stand-in-key', google: 'AIza-stand-in-key' };

export const defaultScript = (): Script => ({
  answer: ({ schema }) => (schema ? { json: {} } : { text: 'OK' }),
  fault: () => undefined,
  ignoresCancel: false,
  keys: { ...STAND_IN_KEYS },
  claudeModels: ['claude-opus-5-5', 'claude-opus-4-8', 'claude-sonnet-4-6', 'claude-haiku-4-5-20251001'],
  geminiModels: ['gemini-2.5-pro', 'gemini-2.5-flash', 'gemini-2.5-flash-lite'],
  pollsWhileRunning: 0,
  geminiResults: 'response',
  geminiEnding: 'SUCCEEDED',
  localModels: {
    'qwen2.5:3b': {},
    'qwen2.5:7b': {},
    'qwen3:8b': { capabilities: ['completion', 'tools', 'thinking'] },
  },
  residentModels: {},
  library: [
    { name: 'llama3.2', capabilities: ['tools'], sizes: { '1b': 1_321_098_329, '3b': 2_019_393_189 }, pulls: '48.1M' },
  ],
});
