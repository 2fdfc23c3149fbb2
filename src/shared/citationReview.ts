/** What a person says of a claim whose quote the manuscript doesn't hold. */
export const CITATION_VERDICTS = [
  'accepted',
  'accepted_inaccurate',
  'rescan_requested',
  'set_aside',
  'set_aside_wrong',
] as const;
export type CitationVerdict = (typeof CITATION_VERDICTS)[number];

/** The channels of the citation review, which can only choose among passages that exist and judge: nothing is ever lost. */
export const CITATION_REVIEW_CHANNELS = [
  'citations:list',
  'citations:count',
  'citations:acceptSpan',
  'citations:acceptSpans',
  'citations:markReviewed',
  'citations:disposition',
  'citations:rescan',
  'citations:rescanPreview',
] as const;

/** No channel above and no operation of the queue's store may carry one of these in its name. */
export const CITATION_REVIEW_FORBIDDEN_VERBS = ['delete', 'remove', 'purge', 'drop', 'clear', 'wipe'] as const;

/** The model of an answer that was kept before answers named theirs. */
export const RESCAN_MODEL_UNRECORDED = '(model not recorded)';

/** A settled claim is never offered again, also not by a new reading. */
export const isSettledReviewState = (state: string): boolean => state !== 'open';

export const isSupportWithdrawn = (verdict: CitationVerdict | null): boolean =>
  verdict === 'set_aside' || verdict === 'set_aside_wrong';

/** Whether a fact that has nothing else behind it stops being established. */
export const withdrawsFactSupport = (verdict: CitationVerdict | null): boolean => verdict === 'set_aside_wrong';

export const isHumanConfirmedDivergence = (verdict: CitationVerdict | null): boolean =>
  verdict === 'accepted_inaccurate';
