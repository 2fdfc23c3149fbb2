/** A measurement reports its figures here; `table.ts` prints those of all of them at the end. */

export interface Figure {
  what: string;
  value: number;
  unit: 'ms' | 'MB' | '';
  /** The most that it may be. */
  goal?: number;
  /** What it is compared with, in the same unit: mostly the bare work. */
  beside?: { name: string; value: number };
  /** The longest that the work kept the main loop from turning. */
  holdMs?: number;
  /** Why it stays so when it is over the limit. */
  holdsBecause?: string;
}

/** What a figure is called, with its goal where it has one. */
export type Label = string | Pick<Figure, 'what' | 'goal'>;

/** The longest that any work may keep requests waiting. */
export const MOST_HOLD_MS = 100;

export const figures: Figure[] = [];

export const within = (goal: number, what: string): Label => ({ what, goal });

export const labelled = (label: Label): Pick<Figure, 'what' | 'goal'> =>
  typeof label === 'string' ? { what: label } : label;

/** Reports something else than a time: memory, or a count. */
export function showAmount(label: Label, value: number, unit: Figure['unit'], beside?: Figure['beside']): void {
  figures.push({ ...labelled(label), value, unit, beside });
}

/** Reports a time, beside what the bare work takes where there is such a thing. */
export function show(label: Label, ms: number, bareMs?: number, bareName = 'bare SQL'): void {
  showAmount(label, ms, 'ms', bareMs === undefined ? undefined : { name: bareName, value: bareMs });
}

/** Adds its longest hold of the main loop to the figure that was reported last. */
export function showHold(holdMs: number, holdsBecause?: string): void {
  Object.assign(figures.at(-1) as Figure, { holdMs, holdsBecause });
}
