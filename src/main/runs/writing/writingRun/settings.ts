import type { BriefCastDepth } from '../../../../shared/types/writing/brief';
import type { WritingUnit } from '../../../../shared/types/writing/writingRun';
import { WRITING_UNIT_ORDER } from '../../../services/writing/runs/writingLane';

/** The window of every call: the default model's trained ceiling. */
export const MODEL_CEILING = 32768;
/** Both were measured once, and are only shown beside what a run finds. */
export const MEASURED_RESIDENT_GIB = 7.65;
export const PLAN_TIME_CHARS_PER_TOKEN = 4.1923;
/** The same for every call, so that runs can be compared. */
export const INSTRUCTION =
  'Write the next chapter. Continue directly from where the previous chapter ended, keep the established voice, let the consequences of what just happened drive the scene rather than restating it.';

export const RULE = '═'.repeat(78);
export const fmt = (count: number | null): string => (count ?? 0).toLocaleString('en-US');
export const print = (...lines: string[]): void => console.log(lines.join('\n'));

export function readSettings() {
  const { env } = process;
  const text = (value?: string): string => value?.trim() ?? '';
  return {
    reportOf: text(env.KELMO_WRITING_RUN_REPORT),
    importOf: text(env.KELMO_WRITING_SIZES_IMPORT),
    model: text(env.KELMO_WRITING_RUN_MODEL) || 'qwen2.5:latest',
    probeRefused: env.KELMO_WRITING_RUN_PROBE_REFUSED === '1',
    noDraft: env.KELMO_WRITING_RUN_NO_DRAFT === '1',
    unitOnly: text(env.KELMO_WRITING_RUN_MATRIX) === 'unit',
    dryRun: env.KELMO_WRITING_RUN_DRYRUN === '1',
    database: text(env.KELMO_WRITING_RUN_DB),
    book: text(env.KELMO_WRITING_RUN_BOOK) || 'Book 1',
    series: text(env.KELMO_WRITING_RUN_SERIES),
  };
}

export type Settings = ReturnType<typeof readSettings>;

export interface MatrixRow {
  depth: BriefCastDepth;
  unit: WritingUnit;
  rep: number;
}

/** The shallowest brief three times, since one request doesn't give one length; then each deeper brief once. */
export function matrix(unitOnly: boolean): MatrixRow[] {
  const repeated = WRITING_UNIT_ORDER.flatMap((unit) =>
    [1, 2, 3].map((rep): MatrixRow => ({ depth: 'last', unit, rep })),
  );
  if (unitOnly) return repeated;
  const recent = WRITING_UNIT_ORDER.map((unit): MatrixRow => ({ depth: 'recent3', unit, rep: 1 }));
  return [...repeated, ...recent, { depth: 'book', unit: 'scene', rep: 1 }];
}

export const rowTag = ({ depth, unit, rep }: MatrixRow): string => `${depth}/${unit}#${rep}`.padEnd(20);
