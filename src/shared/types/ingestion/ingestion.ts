export const GRADES = ['high', 'medium', 'low', 'unrelated'] as const;
export type Grade = (typeof GRADES)[number];

/** What becomes of something a reading proposes, from waiting for the author to having no place in the bible yet. */
export const CANDIDATE_STATUSES = [
  'pending',
  'approved',
  'rejected',
  'likely-unrelated',
  'superseded',
  'blocked',
] as const;
export type CandidateStatus = (typeof CANDIDATE_STATUSES)[number];

export const TRIAGE_TYPES = ['book_prose', 'transcript', 'musing', 'note', 'boilerplate'] as const;
export type TriageType = (typeof TRIAGE_TYPES)[number];

/** Whether a passage deserves a close reading, whatever the book. */
export const TRIAGE_WORTHS = ['high', 'medium', 'low', 'skip'] as const;
export type TriageWorth = (typeof TRIAGE_WORTHS)[number];

/** How far a passage belongs to the book being read, as a classifier grades it. */
export const BOOK_RELEVANCES = ['high', 'medium', 'low', 'unrelated'] as const;
export type BookRelevance = (typeof BOOK_RELEVANCES)[number];
