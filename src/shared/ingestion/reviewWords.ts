import { capitalise } from '../common/capitalise';
import { counted } from '../common/counted';
import type { CandidateAttribution } from '../facts/candidateAttribution';
import type { TriageCounts } from '../types/identity/nameTriage';
import type { CandidateStatus, Grade } from '../types/ingestion/ingestion';
import type { PromotePreflight } from '../types/ingestion/promotion';

/** The words of the page on which candidates are reviewed. */

export const STATUS_FILTERS = [
  'all',
  'pending',
  'approved',
  'rejected',
  'likely-unrelated',
  'blocked',
  'superseded',
] as const;

const GRADE_TONES = { high: 'success', medium: 'warning', low: 'warning', unrelated: 'muted' } as const;
export const gradeChipClass = (grade: Grade) => GRADE_TONES[grade] ?? 'muted';

const STATUS_TONES = {
  pending: 'info',
  approved: 'success',
  rejected: 'danger',
  'likely-unrelated': 'muted',
  superseded: 'nonCanon',
  // Nothing is wrong with what it says: no record takes it yet.
  blocked: 'warning',
} as const;
export const statusChipClass = (status: CandidateStatus) => STATUS_TONES[status];

/** Nothing is left to be done about it, neither a ruling nor a promotion. */
export const isFinished = ({ status, promotedAt }: { status: CandidateStatus; promotedAt: string | null }): boolean =>
  promotedAt !== null || status === 'rejected' || status === 'likely-unrelated' || status === 'superseded';

const RETURN_TO_PENDING_TITLE =
  'Re-open the review decision: the candidate goes back to Pending. This is NOT an undo — any bible rows a previous promotion already wrote are left untouched, and the candidate is not promoted a second time. To take back a written value, use the retcon archive.';

/** What the author can make of a candidate, and by which key. The other statuses are given by runs. */
export const RULINGS: { status: CandidateStatus; label: string; key: string; hint?: string }[] = [
  { status: 'approved', label: 'Approve', key: 'A' },
  { status: 'rejected', label: 'Reject', key: 'R' },
  { status: 'likely-unrelated', label: 'Unrelated', key: 'U' },
  { status: 'pending', label: 'Return to pending', key: 'P', hint: RETURN_TO_PENDING_TITLE },
];

/** "story_arc", "speechStyle" and "likely-unrelated" as words. */
export function inWords(name: string): string {
  const words = name.replace(/[_-]|(?<=[a-z])(?=[A-Z])/g, ' ').toLowerCase();
  return capitalise(words);
}

export const titleOf = ({ title }: { title: string }): string => title || 'untitled';

/** Which reading produced a candidate, line by line. */
export function readingLines(attribution: CandidateAttribution): { label: string; value: string }[] {
  const { unknownReason, runId, ordinal, ordinalOf, startedAt, state, provider, providerLabel, models } = attribution;
  if (unknownReason) {
    const value =
      unknownReason === 'run-not-found'
        ? `not found — this candidate names run ${runId}, which is not in this series' run history.`
        : 'not recorded — this candidate was created before its run was tracked, so nothing can say which AI produced it.';
    return [{ label: 'reading:', value }];
  }
  const started = startedAt && `started ${new Date(startedAt).toLocaleString()}`;
  return [
    { label: 'reading:', value: [`${ordinal} of ${ordinalOf}`, started, state].filter(Boolean).join(' · ') },
    { label: 'read by:', value: providerLabel ?? provider ?? 'not recorded' },
    { label: 'models:', value: models.join(' · ') || 'none recorded' },
    { label: 'run:', value: runId ?? '' },
  ];
}

/** What a run did to the names that are still to sort out. */
export function identityDelta(countsBefore: TriageCounts | null, countsAfter: TriageCounts | null): string {
  if (!countsAfter) return 'Identity counts unavailable — the count channel did not answer.';
  const standing = `${counted(countsAfter.character, 'character')} and ${counted(countsAfter.location, 'place')} still to sort out.`;
  if (!countsBefore) return `Names to sort out: ${standing}`;
  const change = (by: number, noun: string) =>
    by === 0 ? [] : [`${counted(Math.abs(by), noun)} ${by > 0 ? 'more' : 'fewer'} than before the run`];
  const changes = [
    ...change(countsAfter.character - countsBefore.character, 'character'),
    ...change(countsAfter.location - countsBefore.location, 'place'),
  ];
  return changes.length === 0
    ? `This run changed nothing here — ${standing}`
    : `This run left ${changes.join(' and ')}. ${standing}`;
}

export function promoteDialogText(preflight: PromotePreflight | null): string {
  if (!preflight) {
    return 'The pre-flight could not be read, so this run cannot be priced before it starts. Nothing has been written.';
  }
  const { batchSize, promotable, reasons } = preflight;
  if (batchSize === 0) {
    return 'No approved candidate is waiting to be promoted. Approve some candidates below first — already-promoted ones are not promoted twice.';
  }
  const head = `${batchSize} approved candidate(s) have not yet been promoted. ${promotable} can be written into the bible.\n\n`;
  const unpromotable = Object.entries(preflight.unpromotable);
  if (unpromotable.length === 0) {
    return `${head}Every candidate in this batch has a writer. This is free and calls no model.`;
  }
  const total = unpromotable.reduce((sum, [, count]) => sum + count, 0);
  return [
    `${head}${total} can NEVER be promoted, and will still be ${total} after this run:`,
    ...unpromotable.map(([type, count]) => `• ${type} (${count}) — ${reasons[type] ?? 'no writer is registered'}`),
    '',
    'That is an honest outcome, not a failure — those types have no writer by design. This run is free and calls no model.',
  ].join('\n');
}
