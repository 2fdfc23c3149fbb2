/** Reads time out of the prose: dates, rates of travel and durations, and which date a scene itself stands on. */

export { formatTimeAnchor } from '../timeAnchors';
export { classifyDateClue, pickEventDate, pickEventDateFirstInScene } from './classify';
export { scanClues, scanRateClues } from './scan';
