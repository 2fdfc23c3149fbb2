/** How the date of an event is known: the prose states it, it is told from other events, or it was worked out. */
export const ANCHOR_KINDS = ['absolute_date', 'relative_label', 'solved_date'] as const;
export type AnchorKind = (typeof ANCHOR_KINDS)[number];

export const PARTICIPANT_KINDS = ['character', 'location', 'item'] as const;
export type ParticipantKind = (typeof PARTICIPANT_KINDS)[number];
