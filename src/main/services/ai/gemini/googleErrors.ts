import { parseJson, valueAt } from '../../../../shared/common/unknownValues';
import { modelGoneAtCallMessage } from '../modelLinks/modelGone';

const EXPLANATIONS = new Map<unknown, string>([
  [
    'FAILED_PRECONDITION',
    [
      'Google refused this batch before running any of it, and its message does not say which of two reasons applies.',
      '1. THE MODEL MAY NOT SUPPORT BATCH READING. Not every Gemini model does, and the one this stage used may not be among them. Open Settings and re-check your key — the model list is rebuilt from what your key reports, and only models that can do batch reading are offered. If the model you picked disappears from that list, this was the reason. Pick another and retry.',
      '2. BILLING MAY NOT BE ENABLED on the Google Cloud project behind the key. Batch reading is a paid-tier feature. If you enable it, CREATE A NEW API KEY afterwards — a key issued before billing was switched on can keep its free-tier limits.',
      'Either way your key itself is valid; it passed the free check.',
    ].join('\n\n'),
  ],
  [
    'PERMISSION_DENIED',
    'Google accepted the key but refused this operation. Check that the key is not restricted to a narrower set of APIs, and that the Generative Language API is enabled on its project.',
  ],
  [
    'RESOURCE_EXHAUSTED',
    'Google is rate-limiting or quota-limiting this key right now. Nothing is wrong with your setup — wait and try again, or check your quota in Google Cloud Console.',
  ],
  [
    'INVALID_ARGUMENT',
    'Google rejected the SHAPE of our request, which is a bug in Taleweft rather than a problem with your key or your account. Please report this message.',
  ],
  [
    'NOT_FOUND',
    'Google does not recognise the model this run asked for, or that model cannot do batch reading. Open Settings and choose a different model for this job.',
  ],
]);

/** Google answers a wrong or expired key with INVALID_ARGUMENT too, and that is no bug of ours. */
export const WRONG_KEY = /API key (not valid|expired)|API_KEY_INVALID/;
const WRONG_KEY_EXPLANATION = 'Google did not accept this key. Open Settings and check it, or save a new one.';

function readError(body: string): { status: unknown; said: string } {
  const error = valueAt(parseJson(body), 'error');
  const message = valueAt(error, 'message');
  return { status: valueAt(error, 'status'), said: typeof message === 'string' ? message : body.slice(0, 600) };
}

function decoded(name: string): string {
  try {
    return decodeURIComponent(name);
  } catch {
    return name;
  }
}

export function modelNotFoundOnPath(path: string, body: string): string | null {
  const model = /\/models\/([^/:?]+):/.exec(path)?.[1];
  const { status, said } = readError(body);
  return model && status === 'NOT_FOUND' ? modelGoneAtCallMessage('google', decoded(model), said) : null;
}

export function explainGoogleError(status: number, statusText: string, body: string): string {
  const head = `Gemini ${status} ${statusText}`;
  const error = readError(body);
  const explanation = WRONG_KEY.test(body) ? WRONG_KEY_EXPLANATION : EXPLANATIONS.get(error.status);
  if (explanation) return `${head} — ${explanation}\n\nGoogle said: ${error.said}`;
  return error.said ? `${head} — ${error.said}` : head;
}
