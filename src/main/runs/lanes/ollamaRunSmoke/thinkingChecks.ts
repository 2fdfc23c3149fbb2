/*
 * Plays a model that reasons until its budget is gone unless the request forbids it, and checks
 * that the lanes forbid it, report answered chunks as they go, explain lost ones and stop when
 * forbidding does not help. `thinkingDaemon` picks its reply from the request body, while the
 * other scenarios use `inTurn`, which goes by position. `classify` and `extract` reset the shared
 * server on each call; when one of them throws, the counts have to be read from `run.server`. The
 * co-tenancy check uses no lane and follows the server's resident models through `coTenants` to
 * the warning.
 */
import { coTenancyWarning, coTenants, probeResidentModels } from '../../../services/ai/ollama/ollamaContext';
import { thrownBy } from '../../kit/failures';
import { addressesAsked, tiersOf } from '../../kit/providerState';
import { pairs } from '../../kit/selfCheck';
import type { Reply } from '../../kit/standIn';
import { chatRequests, releases } from '../wire';
import {
  type Conditions,
  classify,
  describeExtractions,
  ESCALATION_MODEL,
  extract,
  FLEET_MODEL,
  GATE_HOST,
  GATE_MODEL,
  HIGH,
  inTurn,
  type LocalRun,
  linesWith,
  mentionsKey,
  reset,
  said,
  THINKING_MODEL,
  UNREADABLE,
  VERDICT,
} from './localRun';

/** Models that reason before they answer, what a lane tells of the chunks that it kept and lost, and other tenants. */

const STILL_THINKING: Reply = {
  text: 'Okay, let me work through this step by step. The user wants me to classify a chunk of text. It begins with a chapter heading and goes on in the past tense, so it may well be prose from the book, but before I decide I should consider whether it could also be',
  cutOff: true,
};

/** A model that spends its whole budget on thinking, and gives `quietened` when it is told not to think. */
const thinkingDaemon = (quietened: Reply): Conditions => ({
  tiers: tiersOf(THINKING_MODEL, THINKING_MODEL, ESCALATION_MODEL),
  // Strict comparison: a request that omits `think` gets the endless reasoning, so a usable answer
  // proves that the field was sent as `false`.
  answer: ({ body }) => (body.think === false ? quietened : STILL_THINKING),
});

export async function checkThinkingModels(run: LocalRun): Promise<void> {
  const { ok } = run;
  const { kept, chats } = await classify(run, 3, thinkingDaemon(VERDICT));
  ok(
    '32. ★★ a THINKING model still yields triage verdicts — the capability is read and honoured',
    kept.length === 3,
    `verdicts=${kept.length}/3 chats=${chats.length} — this is the 39/39 drop that ran for 1h17m`,
  );
  const think = chats.map(({ body }) => body.think);
  // `every` holds for an empty list, so the length is tested first.
  ok(
    '32b. ★★ every request to a thinking model carries think:false',
    think.length > 0 && think.every((sent) => sent === false),
    pairs({ think }),
  );

  // Tests for the presence of the key, so even `think: false` would fail here. `reset` lists no
  // capabilities for `GATE_MODEL`.
  const bodies = (await classify(run, 2)).chats.map(({ body }) => 'think' in body);
  ok(
    '32c. ★★ a NON-thinking model receives no think field at all — never a blanket parameter',
    bodies.length === 2 && !bodies.includes(true),
    pairs({ bodies }),
  );

  const { out } = await extract(run, 2, thinkingDaemon(HIGH));
  ok(
    '33. ★★ a THINKING model still yields extractions, with items in them',
    out.length === 2 && out.every(({ items }) => items.length > 0),
    pairs({ out: describeExtractions(out) }),
  );
}

export async function checkBanking(run: LocalRun): Promise<void> {
  const whole = await extract(run, 3, { answer: inTurn(HIGH) });
  // Both lists are joined and compared, so the reports must match the result in order as well as
  // in content.
  const returned = whole.out.map(({ id }) => id);
  run.ok(
    '33b. ★★ 30-09 — every answered chunk is REPORTED as it lands, so a run that dies has banked it',
    returned.length === 3 && whole.reported.join() === returned.join(),
    pairs({ reported: whole.reported, returned }),
  );

  // The first reply is unreadable but not cut off, so no retry mends chunk 1, and it must appear
  // in `failed` and stay out of `reported`.
  const { out, reported } = await extract(run, 3, { answer: inTurn(UNREADABLE, HIGH) });
  const failed = out.filter((extraction) => extraction.failed).map(({ id }) => id);
  run.ok(
    '33c. ★★ 30-09 — a chunk that got NO answer is never reported, so a resume cannot skip it',
    reported.join() === 'chunk-2,chunk-3' && failed.join() === 'chunk-1',
    pairs({ reported, failed }),
  );
}

export async function checkEndlessThinking(run: LocalRun): Promise<void> {
  // The same reply is given with and without `think: false`, so no chunk can succeed. Of six
  // chunks five are asked: the lane gives up before the sixth, and still sends its one release.
  const refusal = await thrownBy(() => classify(run, 6, thinkingDaemon(STILL_THINKING)));
  const sent = { chats: chatRequests(run.server).length, releases: releases(run.server).length };
  run.ok(
    '34. ★★ a model that reasons past its budget even when quietened is REFUSED, naming the model and what was seen',
    refusal.includes(THINKING_MODEL) &&
      /reason|think/i.test(refusal.replace(THINKING_MODEL, '')) &&
      !mentionsKey(refusal) &&
      sent.chats === 5 &&
      sent.releases === 1,
    pairs({ refusal: refusal.slice(0, 160) || '(none — the lane ran to completion dropping every chunk)', ...sent }),
  );
}

export async function checkDropReports(run: LocalRun): Promise<void> {
  // The one reply repeats, so each chunk fails for the same reason and the reports must read 3 of
  // 3 and 2 of 2.
  const answer = inTurn(UNREADABLE);
  const triage = linesWith((await classify(run, 3, { answer })).lines, 'verdict');
  const extraction = linesWith((await extract(run, 2, { answer })).lines, 'NO answer');
  const reason = 'not valid JSON';
  run.ok(
    '37. ★★ a lane that produced NOTHING still reports the count AND the reason to the run log',
    said(triage, 'produced NO verdict', '3 of 3', reason) &&
      said(extraction, 'came back with NO answer', '2 of 2', reason),
    pairs({ triage, extract: extraction }),
  );
}

export async function checkCoTenancy(run: LocalRun): Promise<void> {
  const { ok, server } = run;
  // Needed because no lane call does it here: requests left from the check before would break the
  // demand that each address is `/api/ps`.
  reset(run);
  const resident = await probeResidentModels({ host: GATE_HOST });
  const urls = addressesAsked(server).map((url) => url.replace(GATE_HOST, ''));
  ok(
    '38. ★★ /api/ps is read-only — it reports residents and loads nothing',
    resident.length === 2 && urls.every((url) => url === '/api/ps'),
    pairs({ resident, chats: chatRequests(server).length, urls }),
  );

  // `resident` holds `GATE_MODEL` and `FLEET_MODEL`. Naming two further models that are not loaded
  // must change nothing, so the fleet model alone remains.
  const others = coTenants(resident, [GATE_MODEL, ESCALATION_MODEL, THINKING_MODEL]);
  const alone = coTenants([{ model: GATE_MODEL, vramBytes: 5_000_000_000 }], [GATE_MODEL]);
  // `coTenancyWarning` gives null when there is nobody to warn about; the fallback turns that into
  // a failed check rather than an exception.
  const warning = coTenancyWarning(others) ?? '';
  ok(
    '39. ★★ a model WE loaded is not a co-tenant; one we did not is — and an empty machine warns about nothing',
    others.map(({ model }) => model).join() === FLEET_MODEL &&
      alone.length === 0 &&
      coTenancyWarning(alone) === null &&
      warning.includes(FLEET_MODEL),
    pairs({ others, alone, warn: warning.slice(0, 90) }),
  );
}
