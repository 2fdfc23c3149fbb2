/*
 * Checks the rescanner of each provider, the cleaning of model answers, the tool schema, the
 * channels and the question about cost. Part of this runs the real functions, and part searches
 * source text for facts that can't be called from here. Such searches can pass for want of text,
 * so they are paired with checks that the expected text was found. The groups run offline and
 * share one list of attempted requests.
 */
import { AI_PROVIDERS, type AiProvider, providerBillsMoney } from '../../../../../shared/ai/constants';
import { CITATION_REVIEW_CHANNELS } from '../../../../../shared/types/ipc/citations';
import { setModelTiers } from '../../../../services/ai/apiKey';
import { rescanSpendQuestion } from '../../../../services/ai/runAuthorisation';
import {
  ClaudeCitationRescanner,
  GeminiCitationRescanner,
  OllamaCitationRescanner,
  RESCAN_TOOL,
  sanitizeAnswers,
} from '../../../../services/lanes/citationRescanner';
import { rescannerFor } from '../../../../services/lanes/ingestEngines';
import { blankTexts } from '../../../kit/codeText';
import { thrownBy } from '../../../kit/failures';
import { tiersOf } from '../../../kit/providerState';
import type { Recorder } from '../../../kit/selfCheck';
import { findModule, hasSourceTree } from '../../../kit/sourceText';
import { soundsDestructive } from './fixture';
import { withOfflineProviders } from './rescanRig';

/**
 * `satisfies` makes a missing provider a type error while the exact class and model of each entry
 * stay known.
 */
const TRANSPORTS = {
  anthropic: { kind: ClaudeCitationRescanner, model: 'gate-claude-4-6' },
  google: { kind: GeminiCitationRescanner, model: 'gate-gemini-2-5' },
  ollama: { kind: OllamaCitationRescanner, model: 'gate-local-7b-v2' },
} satisfies Record<AiProvider, unknown>;

/** Outside a checkout there is none, and the assertions that rest on it fail. */
const sourceOf = (module: string): string => (hasSourceTree() ? findModule(module).text : '');

async function checkTransports({ ok }: Recorder): Promise<void> {
  // The plain name goes into the middle tier, and the two others get a suffix:
  // `gate-claude-4-6-t`, `gate-claude-4-6`, `gate-claude-4-6-e`. 9c can thus tell which tier the
  // rescanner picked. The tiers are stored before the rescanner is made.
  const made = AI_PROVIDERS.map((provider) => {
    const { kind, model } = TRANSPORTS[provider];
    setModelTiers(provider, tiersOf(`${model}-t`, model, `${model}-e`));
    return { rescanner: rescannerFor(provider), kind, model };
  });
  // The count of distinct classes guards the table itself: if two providers shared a class, the
  // `instanceof` tests could still pass.
  ok(
    '9a. ★★ each provider has a rescanner of its own',
    made.every(({ rescanner, kind }) => rescanner instanceof kind) && new Set(made.map(({ kind }) => kind)).size === 3,
    made.map(({ rescanner }) => rescanner.constructor.name),
  );
  // The list of questions is empty, so the refusal has to come from comparing the providers and
  // not from any answer.
  const refusal = await thrownBy(() => rescannerFor('anthropic').rescan([], 'ollama'));
  ok(
    '9b. ★★ it refuses a run that was authorised for another, and names both',
    [/anthropic/, /ollama/, /mismatch/i].every((word) => word.test(refusal)),
    refusal,
  );
  ok(
    '9c. ★★★ it names its model before it runs: the one that extracts',
    made.every(({ rescanner, model }) => rescanner.model === model),
    made.map(({ rescanner }) => rescanner.model),
  );
}

function checkSanitiser({ ok }: Recorder): void {
  // Seven entries go in and four must come out: the first `a`, then `b` and `c` with null quotes,
  // and the unknown row. The second `a`, the string and the null are dropped.
  const answers = sanitizeAnswers([
    { row_id: 'a', quote: 'the real words' },
    { row_id: 'a', quote: 'a second bite at the same question' },
    { row_id: 'b', quote: 42 },
    { row_id: 'c', quote: null },
    { row_id: 'never-asked-about', quote: 'x' },
    'not an object',
    null,
  ]);
  ok(
    '9d. ★★★ an answer about an unknown row reaches the run, which counts it',
    answers.some(({ rowId }) => rowId === 'never-asked-about'),
    answers,
  );
  // Yields undefined for a missing row, which differs from the null that 9d1 expects, so a dropped
  // `b` or `c` fails.
  const quoteOf = (id: string) => answers.find(({ rowId }) => rowId === id)?.quote;
  ok(
    '9d1. ★ the first answer for a row counts, a quote that is no text is none, and junk is dropped',
    answers.length === 4 && quoteOf('a') === 'the real words' && quoteOf('b') === null && quoteOf('c') === null,
    answers,
  );
}

function checkNoPlaceIsAsked({ ok }: Recorder): void {
  const schema = JSON.stringify(RESCAN_TOOL.input_schema);
  // The required names and the minimum length show that a real schema was searched; an empty one
  // would hold no place either.
  ok(
    '9e. ★★★ the tool has no room for a place in the book',
    schema.length > 100 &&
      schema.includes('row_id') &&
      schema.includes('quote') &&
      !/char_?start|char_?end|offset|position|index|span/i.test(schema),
    schema,
  );
  const source = sourceOf('citationRescanner');
  ok(
    '9e1. CONTROL ★ the source of the transport was read',
    source.length > 2000 && source.includes('class OllamaCitationRescanner'),
    `${source.length} characters`,
  );
  // The prompt itself speaks of an offset, which the pattern would match. The search for places
  // therefore runs on the text from `blankTexts`, while 9e3 reads the prompt in the untouched
  // source.
  const code = blankTexts(source);
  const place = /char_?start|char_?end|\boffset\b|passage_index|\.(indexOf|lastIndexOf|search)\(/i.exec(code);
  // Runs of blanks are collapsed before the length is measured, so that blanked text doesn't count
  // as code.
  ok('9e2. ★★★ its code works out no place either', code.replace(/\s+/g, ' ').length > 1000 && !place, place?.[0]);
  ok(
    '9e3. ★★ and the prompt asks for words alone',
    /never report a location, an offset or a position/i.test(source) && /copied exactly/i.test(source),
    'the prompt no longer says so',
  );
}

function checkChannels({ ok }: Recorder): void {
  const channels = CITATION_REVIEW_CHANNELS;
  ok(
    '9g. ★★ the re-scan and its preview are channels of the review, and none deletes',
    channels.includes('citations:rescan') &&
      channels.includes('citations:rescanPreview') &&
      !channels.some(soundsDestructive),
    channels,
  );
  // The frame admits one handler for each row of the contract and none beside them; what it can't see is the backfill.
  const handlers = sourceOf('ipc-handlers');
  // Collects the names of handlers that are wrapped in `filled(`. The comparison is by joined
  // text, so the handlers must also stand in the same order as the channels.
  const registered = [...handlers.matchAll(/handle\(\s*'(citations:\w+)',\s*filled\(/g)].map(([, name]) => name);
  ok(
    '9g1. CONTROL ★ each of them, and no other, is answered after the queue was filled',
    registered.join() === channels.join(),
    registered,
  );
  // Cuts the function out of the source, from its name to the first closing brace at the start of
  // a line. If it isn't found, the empty text fails on `notScannedBy`.
  const preview = /function previewCitationRescan\(.*?\n\}/s.exec(sourceOf('citationRescanTask'))?.[0] ?? '';
  ok(
    '9h. ★★★ the preview picks its rows as the run does, and never asks about spending',
    /'citations:rescanPreview',\s*filled\(.*\.previewCitationRescan\(/.test(handlers) &&
      preview.includes('notScannedBy') &&
      !/authoriseRun|runCitationRescan/.test(preview),
    preview,
  );
}

function checkSpendQuestion({ ok }: Recorder): void {
  const paid = AI_PROVIDERS.filter(providerBillsMoney);
  const free = AI_PROVIDERS.filter((provider) => !providerBillsMoney(provider));
  const questionsOf = (providers: AiProvider[], count: number) =>
    providers.map((provider) => rescanSpendQuestion(provider, 'gate-model-1', count));
  // Three rows are more than an empty batch, so a null here can't be put down to the count, as it
  // is in 9k.
  const asked = questionsOf(paid, 3);
  ok(
    '9i. ★★★ a paid re-scan says which model is billed',
    paid.length > 0 && asked.every((question) => question?.includes('gate-model-1') && /billed/i.test(question)),
    asked,
  );
  // Finds a currency sign, the words cent or dollar, or an amount such as 3.50. A model name like
  // `gate-model-1` doesn't match.
  ok('9i1. ★★ it names no price', !/[$£€]|\b(cent|dollar)s?\b|\d\.\d\d(?!\d)/i.test(asked.join('\n')), asked);
  // Two separate reasons for a null: a provider that bills nothing with three rows, and a paid one
  // with none. The length test keeps an empty list of providers from passing.
  for (const [label, questions] of [
    ['9j. ★★ a free provider has no such question', questionsOf(free, 3)],
    ['9k. ★★ nor has an empty batch', questionsOf(paid, 0)],
  ] as const) {
    ok(label, questions.length > 0 && questions.every((question) => question === null), questions);
  }
  // A dialog can't be opened here, so three source texts are checked for the links between the
  // handler, the asks and the window.
  ok(
    '9k1. ★ the window puts the question in a real dialog',
    /askSpend:.*confirmSpend\(/.test(sourceOf('runDoors')) &&
      sourceOf('runDoors').includes('window.ask(') &&
      sourceOf('ipc-handlers/citations').includes('windowAsks('),
    'the re-scan no longer gets its asks from the window',
  );
}

/**
 * The transport group stores tiers for all providers, which is why this too runs inside
 * `withOfflineProviders`.
 */
export function runRescanTransportAssertions(recorder: Recorder): Promise<void> {
  console.log('  ── §9 the re-scan transport (30-10) ──');
  return withOfflineProviders(async (requests) => {
    await checkTransports(recorder);
    checkSanitiser(recorder);
    checkNoPlaceIsAsked(recorder);
    checkChannels(recorder);
    checkSpendQuestion(recorder);
    recorder.ok('9f. ★ nothing reached the network', requests.length === 0, requests);
  });
}
