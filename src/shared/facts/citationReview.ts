/** What a person says of a claim whose quote the manuscript doesn't hold. */
export const CITATION_VERDICTS = [
  'accepted',
  'accepted_inaccurate',
  'rescan_requested',
  'set_aside',
  'set_aside_wrong',
] as const;
export type CitationVerdict = (typeof CITATION_VERDICTS)[number];

/** No channel of the review and no operation of its queue may carry one of these in its name: nothing is ever lost. */
export const CITATION_REVIEW_FORBIDDEN_VERBS = ['delete', 'remove', 'purge', 'drop', 'clear', 'wipe'] as const;

/** The model of an answer that was kept before answers named theirs. */
export const RESCAN_MODEL_UNRECORDED = '(model not recorded)';

/** A settled claim is never offered again, also not by a new reading. */
export const isSettledReviewState = (state: string): boolean => state !== 'open';

/** Whether the claim has passages of the book by now: a person chose them, or a later search found them. */
export const isCitedReviewState = (state: string): boolean => state === 'resolved' || state === 'recovered';

export const isSupportWithdrawn = (verdict: CitationVerdict | null): boolean =>
  verdict === 'set_aside' || verdict === 'set_aside_wrong';

/** Whether a fact that has nothing else behind it stops being established. */
export const withdrawsFactSupport = (verdict: CitationVerdict | null): boolean => verdict === 'set_aside_wrong';

export const isHumanConfirmedDivergence = (verdict: CitationVerdict | null): boolean =>
  verdict === 'accepted_inaccurate';
