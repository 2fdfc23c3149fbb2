/** The story clock: how much story time passes over a stretch of the story, and how far through it a mover is. */

export { parseAnchor } from '../timeAnchors';
export { AUDIT_ANCHOR_KINDS, buildStoryClock, orderingConflicts, sweepSpanOf } from './clockPoints';
export { crossReadingFor, voyageSpansFrom } from './crossReading';
export { type Glide, glideBetween, resolveGlide, seqAtStoryTime } from './glide';
export { rateReadingPhrase, readingClassOf, readingWordOf } from './readingClasses';
