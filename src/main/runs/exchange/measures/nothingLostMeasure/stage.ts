import type { LiveSeries, Transcript } from '../../../kit/realSeries';

interface StageContext {
  series: LiveSeries[];
  /** The stage's own, in the temporary folder. */
  folder: string;
  say: Transcript['say'];
}

/** Prints what it finds, and answers its entry of the census. */
export type Stage = (context: StageContext) => Promise<object>;

export const PLAN = '92-01';
export const APP_VERSION = `measure-${PLAN}`;
