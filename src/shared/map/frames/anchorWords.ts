import type { ChildAnchorSummary, RegistrationForecast } from '../../types/map/frames';

/** What the author reads about how a local map is fitted into its parent. */

/** A town inside a country is measured in degrees, and four decimals would show its scale as zero. */
export const scaleText = (scale: number): string => (Math.abs(scale) < 0.001 ? scale.toPrecision(2) : scale.toFixed(4));

export function manualAnchorRefusal(scale: number, rotationDeg: number): string | null {
  if (!Number.isFinite(scale) || scale === 0) {
    return `scale must be a non-zero finite number (got ${scale}) — a zero-scale anchor cannot be inverted.`;
  }
  return Number.isFinite(rotationDeg) ? null : `rotation must be a finite number (got ${rotationDeg}).`;
}

export function fanOutForecast({ willPlace, willRefresh, lockedCount }: RegistrationForecast): string {
  const locked = lockedCount > 0 ? `, ${lockedCount} locked (ratified)` : '';
  return `Globe fan-out: ${willPlace} to place, ${willRefresh} to refresh${locked}.`;
}

export function anchorSetSentence(summary: ChildAnchorSummary): string {
  const { kind, anchor, placed, refreshed, lockedSkipped, warnings } = summary;
  const locked = lockedSkipped > 0 ? `, ${lockedSkipped} locked` : '';
  const warned = warnings.length > 0 ? ` — ${warnings.join('; ')}` : '';
  return `Anchor set (${kind}): scale ${scaleText(anchor.scale)}, rotation ${anchor.rotationDeg.toFixed(1)}°. Globe fan-out: ${placed} placed, ${refreshed} refreshed${locked}.${warned}`;
}
