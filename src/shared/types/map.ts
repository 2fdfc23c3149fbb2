/** What a place is. Which map it lies on and what ground it stands on are said elsewhere. */
export const PLACE_KINDS = [
  'unknown',
  'region',
  'settlement',
  'landmark',
  'feature',
  'interior',
  'exterior',
  'other',
] as const;
export type PlaceKind = (typeof PLACE_KINDS)[number];

/** Where a place's position on the globe came from. */
export const POSITION_SOURCES = ['derived', 'anchored', 'manual', 'imported', 'registered'] as const;
export type PositionSource = (typeof POSITION_SOURCES)[number];

/** The axes along which one can pass from one thing to another. */
export const TRAVERSAL_SUBJECT_KINDS = ['location', 'reality', 'time'] as const;
export type TraversalSubjectKind = (typeof TRAVERSAL_SUBJECT_KINDS)[number];

/** What a local map shows. A vessel moves with everything that is placed on it. */
export const FRAME_KINDS = ['region', 'town', 'battlemap', 'vessel', 'group', 'wardrobe'] as const;
export type FrameKind = (typeof FRAME_KINDS)[number];
