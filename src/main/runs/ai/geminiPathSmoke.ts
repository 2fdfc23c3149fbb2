import { AI_PROVIDERS } from '../../../shared/ai/constants';
import { messageOf } from '../../../shared/common/unknownValues';
import type { BatchAccessProbe } from '../../../shared/types/ai/ai';
import { probeGeminiBatchAccess } from '../../services/ai/gemini/batchAccessProbe';
import { geminiBody, generateGeminiContent } from '../../services/ai/gemini/geminiClient';
import { CLOSINGS } from '../kit/closings';
import { type Recorder, selfCheck } from '../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../kit/sourceText';
import { type Script, STAND_IN_KEYS, withStandIn } from '../kit/standIn';

const MODEL = 'gemini-2.5-flash';

/**
 * The name comes back in the detail that check 4 compares, "accepted (batches/probe, cancelled)".
 */
const accepted = (): Response => Response.json({ name: 'batches/probe' });
const refused = (): Response =>
  Response.json(
    { error: { code: 400, message: 'Precondition check failed.', status: 'FAILED_PRECONDITION' } },
    { status: 400, statusText: 'Bad Request' },
  );

/** The first request is answered by `minimalOk`, and every later one, cancels included, by `structuredOk`. */
function probeWith(minimalOk: boolean, structuredOk: boolean): Promise<BatchAccessProbe & { actions: string }> {
  // Counts across the whole probe. With `probeWith(true, false)`, request 1 (the minimal batch) is
  // accepted, request 2 (its cancel) is refused, and request 3 (the structured batch) is refused.
  let requests = 0;
  const fault = () => {
    requests += 1;
    return { response: (requests === 1 ? minimalOk : structuredOk) ? accepted() : refused() };
  };
  // The last part of a path names its action: `batches/probe:cancel` gives `cancel`. The list is
  // read after the awaited probe, when the requests have been recorded.
  return withStandIn({ fault }, async ({ seen }) => ({
    ...(await probeGeminiBatchAccess('k', 'm')),
    actions: seen.map(({ path }) => path.split(':')[1]).join(),
  }));
}

async function checkAccessProbe({ ok }: Recorder): Promise<void> {
  const before = globalThis.fetch;
  const both = await probeWith(true, true);
  ok('1. an account that runs both batches is "ok"', both.verdict === 'ok', both);
  ok(
    '2. each batch of the probe is cancelled as soon as it is accepted',
    both.actions === 'batchGenerateContent,cancel,batchGenerateContent,cancel',
    both.actions,
  );
  // The refused answer also goes to the cancel of the first batch, so this one run serves checks 3
  // and 4.
  const shape = await probeWith(true, false);
  ok('3. a refusal of the structured batch alone is "our-request"', shape.verdict === 'our-request', shape);
  ok(
    '4. a refused cancel leaves the batch accepted',
    shape.minimal.detail === 'accepted (batches/probe, cancelled)',
    shape,
  );
  // The structured batch would be accepted here, so the single action shows that the probe stopped
  // by itself after the first refusal.
  const account = await probeWith(false, true);
  ok(
    '5. a refusal of the minimal batch is "account", and nothing more is sent',
    account.verdict === 'account' &&
      account.actions === 'batchGenerateContent' &&
      account.structured.detail.startsWith('not attempted'),
    account,
  );
  ok(
    '6. a failed precondition names both of its causes, and what Google said',
    ['MAY NOT SUPPORT BATCH', 'BILLING', 'Google said: Precondition check failed.'].every((words) =>
      account.minimal.detail.includes(words),
    ),
    account.minimal.detail,
  );
  ok('7. the fixture has put the real client back', globalThis.fetch === before);
}

/** One call: what was sent, and the sentence that it failed with. */
function callWith(script: Partial<Script>, { key = STAND_IN_KEYS.google, model = MODEL } = {}) {
  const tool = { name: 't', description: '', input_schema: { type: 'object' as const, properties: {} } };
  return withStandIn(script, async ({ seen }) => {
    const body = geminiBody({ system: 'Answer.', user: 'hi', tool, maxTokens: 256 });
    // Success gives an empty string and failure its message, so `failure === ''` means that the
    // call was accepted.
    const failure = await generateGeminiContent(key, model, body).then(() => '', messageOf);
    return { failure, request: seen[0] };
  });
}

async function checkSingleCall({ ok }: Recorder): Promise<void> {
  const { failure, request } = await callWith({});
  ok('8. a structured call is accepted', failure === '', failure);
  // Compared with false and not negated: if nothing was sent, `request` is undefined, and a
  // negation would let that pass.
  ok('9. the key is not in the address', request?.url.includes(STAND_IN_KEYS.google) === false);
  // `callWith` asks for 256 tokens, and 4096 are expected in the body. The text is searched as it
  // was sent, so the check relies on JSON without spaces.
  ok(
    '10. a small budget is raised to leave room for thinking',
    request?.text.includes('"maxOutputTokens":4096') === true,
  );
  const gone = (await callWith({}, { model: 'gemini-0-retired' })).failure;
  ok('11. a model that is gone is named', gone.includes('gemini-0-retired') && !gone.startsWith('Gemini 404'), gone);
  const wrongKey = (await callWith({}, { key: 'wrong' })).failure;
  ok('12. a wrong key is not called a bug', wrongKey.includes('did not accept this key'), wrongKey);
  const offline = (await callWith({ fault: () => ({ connection: 'dropped' }) })).failure;
  ok('13. no network is a sentence', offline.startsWith('Gemini could not be reached.'), offline);
}

function checkSource({ ok }: Recorder): void {
  // A budget is in order if it comes from `geminiOutputBudget(` or if the match is a type, as in
  // `maxOutputTokens: number`. What else follows the colon makes the file a stray.
  const strays = listSourceFiles().filter(
    (file) =>
      file.startsWith('main/services/') &&
      /maxOutputTokens:(?!\s*(geminiOutputBudget\(|number\b))/.test(readSource(file)),
  );
  // Exactly one stray is expected, so the check also fails if the probe's own budget is no longer
  // found.
  ok(
    '14. only the access probe, whose answer nobody reads, sets a budget below the room for thinking',
    strays.length === 1 && strays[0]?.endsWith('/batchAccessProbe.ts') === true,
    strays,
  );
  const funds = findModule('whatItFunds').text;
  // Takes each stretch around the words up to a full stop, middle dot, quote or backtick, and
  // keeps those with a denial in them. If the room isn't mentioned at all, `match` gives null and
  // `denials` is undefined, which fails the check below just as a denial does.
  const denials = funds
    .match(/[^.·'`]*Writer.s Room[^.·'`]*/gi)
    ?.filter((words) => /\b(not|cannot|only|needs)\b|n’t/i.test(words));
  ok(
    '15. Settings says of no provider that the Writer’s Room does not work with it',
    denials?.length === 0 && AI_PROVIDERS.every((provider) => funds.includes(`${provider}:`)),
    denials,
  );
}

export const runGeminiPathSmoke = (): Promise<number> =>
  selfCheck({ name: 'GEMINI_PATH', closing: CLOSINGS.failureList, numbered: true }, async (recorder) => {
    await checkAccessProbe(recorder);
    await checkSingleCall(recorder);
    checkSource(recorder);
  });
