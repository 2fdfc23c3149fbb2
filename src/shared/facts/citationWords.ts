import { counted } from '../common/counted';
import type { RescanOutcome, RescanPreview } from '../types/ai/lanes';
import type { DispositionOutcome, MissDescription, SpanAcceptance, WordDifference } from '../types/facts/citation';
import type { CitationVerdict } from './citationReview';

export const VERDICT_ACTIONS: Record<CitationVerdict, { label: string; hint: string }> = {
  accepted: {
    label: 'Accept quote as-is',
    hint: 'Keep this claim as it stands. The fact remains; the wording stays the model’s and is never shown as a quotation from the book. Nothing is deleted.',
  },
  accepted_inaccurate: {
    label: 'Accept — partly inaccurate',
    hint: 'Keep the claim, and record that its wording does not match the book. This is the only count in the app that a person made rather than a machine.',
  },
  rescan_requested: {
    label: 'Inaccurate — rescan with another model',
    hint: 'Ask a different model what this passage actually says. Requests are collected and run together in one batch, not one call at a time.',
  },
  set_aside: {
    label: 'Not useful — set aside',
    hint: 'Take this off the list for good. The fact stays in the bible, clearly marked as unsupported — you can read it again later, when you know the book better. Nothing is deleted.',
  },
  set_aside_wrong: {
    label: 'Egregiously wrong — withdraw support',
    hint: 'For a claim that is not merely unsupported but wrong. The fact stops being supported by it, and a fact left with nothing else behind it is no longer treated as established. Still nothing is deleted.',
  },
};

export const withdrawalForecast = (claims: number): string =>
  `${counted(claims, 'claim')} will support no fact any more, and a fact with nothing else behind it no longer counts as established. There is no way back.`;

export const STATE_LABEL: Record<string, string> = {
  open: 'Not looked at',
  reviewed: 'Reviewed — left as it is',
  resolved: 'Resolved — a passage was chosen',
  recovered: 'Found by the tool — the book’s own words, rearranged',
};

function differenceWords({ book, quote }: WordDifference): string {
  if (book && quote) return `the book says “${book}”, the quote “${quote}”`;
  return book ? `the quote leaves out “${book}”` : `the quote adds “${quote}”`;
}

function elisionSentence({ found, absent, repeated }: NonNullable<MissDescription['fragments']>): string {
  const clauses = [
    `${found} of ${found + absent + repeated} pieces joined by “…” are in this passage`,
    absent > 0 && `${absent} ${absent === 1 ? 'is' : 'are'} not`,
    repeated > 0 && `${repeated} ${repeated === 1 ? 'appears' : 'appear'} more than once`,
  ];
  return `${clauses.filter(Boolean).join('; ')}.`;
}

/** Why a claim was not found in the book; empty when there is nothing useful to say. */
export function missSentence({ kind, differences, fragments }: MissDescription): string {
  switch (kind) {
    case 'one-word':
      return `One word differs: ${differences.map(differenceWords).join('; ')}.`;
    case 'two-words':
      return `Two words differ: ${differences.map(differenceWords).join('; ')}.`;
    case 'speech-tag':
    case 'words-dropped': {
      const leftOut = differences.flatMap(({ book, quote }) => (book && !quote ? [book] : []));
      return `The book’s words, with “${leftOut.join(' ')}” left out.`;
    }
    case 'reworded':
      return 'Reworded: the book says this in other words.';
    case 'summary':
      return 'The model summarised; no line in the book says this.';
    case 'elided':
      return fragments ? elisionSentence(fragments) : '';
    case 'elsewhere':
      return 'These words are in the book, but not in this passage.';
    default:
      return '';
  }
}

export const DETACHED_CLAIM =
  'No fact rests on this claim: a later reading or an edit replaced it, or the fact was never written. There is nothing to cite a passage for, not after a re-scan either. A verdict takes it off this list and changes no fact.';

export function verdictNotice(
  verdict: CitationVerdict,
  { moved, skippedSettled, detached }: DispositionOutcome,
): string {
  const withoutFact = detached
    ? ` For ${detached.toLocaleString()}, that changed no fact: none rests on the claim.`
    : '';
  const skipped =
    skippedSettled > 0
      ? ` ${skippedSettled.toLocaleString()} left alone — already decided, and a later click does not overwrite that.`
      : '';
  return `${moved.toLocaleString()} recorded as “${VERDICT_ACTIONS[verdict].label}”.${withoutFact}${skipped} Nothing was deleted — the claims are all still here.`;
}

export function citationNotice(answer: SpanAcceptance, passages: number): string {
  if (!answer.ok) return `Not accepted: ${answer.reason}.${answer.reason === 'no-fact' ? ` ${DETACHED_CLAIM}` : ''}`;
  return passages === 1
    ? 'Citation written from the book’s own text.'
    : `${passages} citations written from the book’s own text — one for each passage.`;
}

export const alreadyScannedNote = ({ alreadyScanned, eligible }: RescanPreview): string =>
  `${alreadyScanned.toLocaleString()} already read by this model — ${eligible > 0 ? 'they will be skipped' : 'nothing left for it to read'}. Choose a different model in Settings to read them again.`;

export const rescanHint = ({ model, provider, reason }: RescanPreview): string =>
  model
    ? `Ask ${model} (${provider}) what these passages actually say. Nothing is cited automatically — every answer waits for you to confirm a passage.`
    : (reason ?? 'No model is configured.');

export function rescanNotice(outcome: RescanOutcome, model = 'this model'): string {
  const { reason, answered, asked, placed, ambiguous, unplaceable, declined, skipped } = outcome;
  switch (reason) {
    case 'cancelled':
      return 'Stopped at the door. No model was asked and no claim was changed.';
    case 'nothing-unanswered':
      return `Every claim waiting for a re-scan has already been read by ${model}. Nothing was asked and nothing was spent — choose a different model in Settings to scan them again.`;
    case 'nothing-requested':
      return 'Nothing has been marked for a re-scan. Nothing was asked and nothing was spent.';
    default: {
      const unreadable = skipped > 0 ? ` ${skipped} had no readable passage to ask about.` : '';
      return `${answered} of ${asked} passage(s) came back: ${placed} placed in the book, ${ambiguous} found more than once, ${unplaceable} still not in the book, ${declined} said nothing about it.${unreadable} Nothing was cited: every passage waits for you to confirm it.`;
    }
  }
}
