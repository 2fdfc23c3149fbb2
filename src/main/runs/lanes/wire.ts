import { asList, asRecord, asText } from '../../../shared/common/unknownValues';
import { requiredContext } from '../../services/ai/ollama/ollamaContext';
import type { LaneTool } from '../../services/ai/structuredOutput';
import type { SeenRequest } from '../kit/standIn';

/** What the local server was sent, read from the stand-in's log. */

interface Log {
  seen: SeenRequest[];
}

export interface Chat {
  model: string;
  system: string;
  user: string;
  numCtx: number;
  numPredict: number;
  numGpu: unknown;
  body: SeenRequest['body'];
}

export const requestsTo = (path: string, { seen }: Log): SeenRequest[] =>
  seen.filter((request) => request.path === path);

export const isRelease = ({ body }: SeenRequest): boolean => asList(body.messages).length === 0;

/** Empty for a request that was never sent, so that its check fails and the others still run. */
export function readChat(body: SeenRequest['body'] = {}): Chat {
  const messages = asList(body.messages).map(asRecord);
  const textFrom = (sender: string): string => asText(messages.find(({ role }) => role === sender)?.content);
  const { num_ctx = 0, num_predict = 0, num_gpu } = asRecord(body.options);
  return {
    model: asText(body.model),
    system: textFrom('system'),
    user: textFrom('user'),
    numCtx: Number(num_ctx),
    numPredict: Number(num_predict),
    numGpu: num_gpu,
    body,
  };
}

export const chatRequests = (log: Log): Chat[] =>
  requestsTo('/api/chat', log)
    .filter((request) => !isRelease(request))
    .map(({ body }) => readChat(body));

/** Counting from 1, as the stand-in does. */
export const chatNumber = (number: number, log: Log): Chat => chatRequests(log)[number - 1] ?? readChat();

export const releases = (log: Log): SeenRequest[] => requestsTo('/api/chat', log).filter(isRelease);

export const longestUserChars = (chats: readonly Chat[]): number =>
  Math.max(0, ...chats.map(({ user }) => user.length));

export const floorOf = (tool: LaneTool, system: string, inputChars: number, outputTokens: number): number =>
  requiredContext({
    schemaChars: JSON.stringify(tool.input_schema).length,
    systemChars: system.length,
    inputChars,
    outputTokens,
  });
