import { asRecord } from '../../../../../shared/common/unknownValues';
import { anchorMetricVerdict, seamStampLine } from '../../../../../shared/disclosure/anchoring/metric';
import { anchorProseDisclosures, DEFAULT_LOOKBACK } from '../../../../services/disclosure/proseAnchors';
import {
  ANCHOR_INSTRUCTIONS,
  ANCHOR_INSTRUCTIONS_CONTROL,
  instructionsFor,
  renderAsk,
} from '../../../../services/lanes/anchorResolver';
import { anchorResolverFor } from '../../../../services/lanes/ingestEngines';
import type { Expectations } from '../../../kit/expectations';
import { withStandIn } from '../../../kit/standIn';
import { passWith } from './fixture';

/** A pass runs with the settings that it was given, says so, and is judged by what it measured. */

export function checkArms({ ok }: Expectations): void {
  // Shared by both renderings, so that the arm is the one thing in which they differ.
  const ask = { revelationName: 'S', authorSentence: 'the purser said it aloud', passage: 'nothing here' };
  const control = renderAsk({ ...ask, eventKind: 'exposed', arm: 'control' });
  const treatment = renderAsk({ ...ask, eventKind: 'exposed', arm: 'treatment' });
  ok(
    'A17. ★★ the CONTROL arm is run 1’s wording, frozen — and the treatment deleted the echo, both halves',
    ANCHOR_INSTRUCTIONS_CONTROL.includes('one sentence the author wrote about when that secret was') &&
      !ANCHOR_INSTRUCTIONS.includes('one sentence the author wrote') &&
      ANCHOR_INSTRUCTIONS.includes('The\npassage is the only text in front of you') &&
      control.includes('THE AUTHOR WROTE: the purser said it aloud') &&
      !treatment.includes('THE AUTHOR WROTE:') &&
      treatment.includes('MOMENT TO FIND: the purser said it aloud') &&
      instructionsFor('control') === ANCHOR_INSTRUCTIONS_CONTROL &&
      instructionsFor('treatment') === ANCHOR_INSTRUCTIONS,
    [control, treatment],
  );
}

export async function checkStamp({ equal }: Expectations): Promise<void> {
  const options = { reader: 'casual', lookback: 0, arm: 'treatment' } as const;
  // An empty answer means "not here", so a pass walks back as far as its lookback lets it. With a
  // lookback of 0 the first pass makes a single ask, which is why one pair of reader and arm is
  // expected.
  const [given, plain, free] = [await passWith('', options), await passWith(''), await passWith()];
  // Built on the stamp of the pass without a model, so fields not named here are checked for being
  // equal across passes; A23 pins their values. The options are spread last in the expected stamp
  // and override the usual ones.
  const usual = { ...free.seam, arm: 'control', reader: 'attentive', lookback: DEFAULT_LOOKBACK, model: 'stub' };
  equal(
    'A22. ★★ 39-06 — the seam stamp reports the options the pass was GIVEN, not the defaults it has',
    [given.seam, given.asks.map(({ reader, arm }) => [reader, arm]), plain.seam, free.seam.model],
    [{ ...usual, ...options }, [['casual', 'treatment']], usual, ''],
  );
  // The default lookback is written out as 3 here, so a change of the constant fails this check
  // although A22 would follow it.
  equal(
    'A23. ★★ the seam REVISION and the recovery flag are pinned — changing either is a decision, not a drift',
    seamStampLine(free.seam),
    'rev 2 · recovery ON · arm control · reader attentive · lookback 3 · model $0 (none) · temp daemon default (unrecorded)',
  );
}

/** The options with which a pass reaches the local server, and what it stamps of them. */
const optionsSentFor = (temperature?: number) =>
  withStandIn({ answer: () => ({ json: { found: false, quote: '' } }) }, async ({ questions }) => {
    // The temperature is fixed when the resolver is built, so the first recorded question is
    // enough to show what is sent.
    const resolver = anchorResolverFor('ollama', { model: 'qwen2.5:7b', host: 'http://127.0.0.1:1', temperature });
    const { seam } = await anchorProseDisclosures('tool', resolver);
    return { sent: asRecord(questions[0]?.body.options), seam };
  });

export async function checkTemperature({ equal }: Expectations): Promise<void> {
  const unset = await optionsSentFor();
  // The type of num_ctx proves that an options object was really captured; without it, an empty
  // record would also lack a temperature and pass. The `in` test tells a missing key from one that
  // is present but undefined.
  equal(
    'A31. ★★★ 39-09 — OFF IS OFF AT THE WIRE: no temperature requested ⇒ no `temperature` key is sent',
    [typeof unset.sent.num_ctx, 'temperature' in unset.sent, unset.seam.temperature],
    ['number', false, null],
  );
  // Zero is falsy, so a truthiness test at any hop would turn it into "unset".
  const zero = await optionsSentFor(0);
  const others = [await optionsSentFor(1), await optionsSentFor(0.7)];
  equal(
    'A32. ★★★ ZERO SURVIVES EVERY HOP — and so do 1 and 0.7, so the claim is about plumbing not about 0',
    [zero, ...others].map(({ sent, seam }) => [sent.temperature, seam.temperature]),
    [0, 1, 0.7].map((temperature) => [temperature, temperature]),
  );
  // The temperature is the last part of the stamp line, which is why the last piece is taken.
  equal(
    'A33. ★★★ THE RUN CANNOT MISREPORT ITS OWN SAMPLING — both directions, because only one is the lie',
    [zero, unset].map(({ seam }) => seamStampLine(seam).split(' · ').at(-1)),
    ['temp 0', 'temp daemon default (unrecorded)'],
  );
}

export function checkVerdicts({ equal }: Expectations): void {
  const verdictOf = (askedResolver: number, skippedNoQuote: number, skippedQuoteAbsent: number) =>
    anchorMetricVerdict({ askedResolver, skippedNoQuote, skippedQuoteAbsent });
  const nothing = { answered: 0, rate: 0, isVoid: false, failed: false };
  // All 71 asks came back without a quote, so 71 - 71 leaves 0 answered and the refusal rate of 0
  // says nothing.
  equal(
    'A34. ★★★ A RUN THAT MEASURED NOTHING IS VOID, NOT A PASS — the 2026-09-09 laps, verbatim',
    verdictOf(71, 71, 0),
    { ...nothing, isVoid: true },
  );
  // The rate divides refusals by values asked, not by values answered: 20 / 71 is about 0.28 and
  // fails, 4 / 71 is about 0.06 and passes, and exactly 0.1 still passes.
  equal(
    'A35. ★★ A MEASURED RUN STILL FAILS ON THE CEILING, AND A MEASURED PASS STILL PASSES',
    [verdictOf(71, 18, 20), verdictOf(71, 18, 4), verdictOf(10, 0, 1)],
    [
      { answered: 53, rate: 20 / 71, isVoid: false, failed: true },
      { answered: 53, rate: 4 / 71, isVoid: false, failed: false },
      { answered: 10, rate: 0.1, isVoid: false, failed: false },
    ],
  );
  // With nothing asked the rate is 0 and not the NaN of 0 / 0, and the run isn't void, so void
  // needs at least one ask.
  equal(
    'A36. 🔴 THE $0 PREFLIGHT ASKS NO MODEL AND IS NOT VOID — nothing asked is not nothing returned',
    verdictOf(0, 0, 0),
    nothing,
  );
}
