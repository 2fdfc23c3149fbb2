import { APIError } from '@anthropic-ai/sdk';
import { asText, messageOf, valueAt } from '../../../../shared/common/unknownValues';
import { missingKeyMessage } from '../apiKey';

function sentenceFor({ status, error }: APIError): string {
  if (status === undefined) return 'Claude could not be reached. Check your connection, then try again.';
  if (status === 401) return 'Anthropic did not accept this key. Open Settings and check it, or save a new one.';
  const said = asText(valueAt(error, 'error', 'message'));
  const detail = said ? `${status}: ${said}` : status;
  if (status === 429)
    return `Anthropic is rate-limiting this key right now (${detail}). Wait a little, then try again.`;
  if (status >= 500) return `Claude is not available right now (${detail}). Wait a little, then try again.`;
  return `Anthropic refused this request (${detail}).`;
}

/** The client words a failure as a status and a JSON body. This is the same failure as a sentence, with its `status`. */
export function explainClaudeFailure(failure: unknown): unknown {
  if (messageOf(failure).startsWith('Could not resolve authentication'))
    return new Error(missingKeyMessage('anthropic'));
  // A model that is gone has been given its sentence on the way in.
  if (!(failure instanceof APIError) || valueAt(failure.error, 'message')) return failure;
  return Object.assign(new Error(sentenceFor(failure)), { status: failure.status });
}
