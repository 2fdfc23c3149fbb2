/** Reads the legs of a voyage: their distance, up to three readings of their rate, and what follows from those. */

export { chooseRate, legFindings, solveLegTime, summarise } from './conclusions';
export { legsFromWaypoints, pickStatedRate, readLeg } from './readLeg';
