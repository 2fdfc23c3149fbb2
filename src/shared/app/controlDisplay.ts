/** The widest that a lone value may stand in a row of controls, and the widest a drop-down beside it. */
export const CONTROL_MAX_REM = 16;
export const NARROW_CONTROL_MAX_REM = 14;
/** The widest that a character is taken to be. */
const REM_PER_CHAR_UPPER = 0.5;

export interface ControlDisplay {
  /** Null for no limit. */
  maxRem: number | null;
  /** The value may be wider than its cap. */
  mayExpand: boolean;
  full: string;
}

/** How a value stands under a cap of width, judged by its length alone: nothing has to be drawn and measured. */
export function controlDisplay(value: unknown, baseRem: number, expanded: boolean): ControlDisplay {
  const full = typeof value === 'string' ? value : '';
  const cap = Number.isFinite(baseRem) && baseRem > 0 ? baseRem : null;
  return { maxRem: expanded ? null : cap, mayExpand: cap !== null && full.length > cap / REM_PER_CHAR_UPPER, full };
}
