import { type CSSProperties, useSyncExternalStore } from 'react';
import { coerceTextScale, TEXT_SCALE_BASE_PX, type TextScale } from '../shared/app/appearance';
import {
  coercePanelWidth,
  isAtDefaultWidths,
  PANEL_IDS,
  type PanelId,
  type PanelWidths,
  specFor,
} from '../shared/app/panelWidths';

/** What is in force stands in the root's custom properties and nowhere else. */
const root = document.documentElement;
const TEXT_SCALE = '--tl-text-scale';

function readPositive(property: string, otherwise: number): number {
  const value = Number.parseFloat(getComputedStyle(root).getPropertyValue(property));
  return Number.isFinite(value) && value > 0 ? value : otherwise;
}

export function applyTextScale(scale: unknown): TextScale {
  const applied = coerceTextScale(scale);
  root.style.setProperty(TEXT_SCALE, String(applied / 100));
  return applied;
}

/** The factor in force: 1 at 100 per cent. */
const readTextScale = (): number => readPositive(TEXT_SCALE, 1);
export const pxPerRem = (): number => TEXT_SCALE_BASE_PX * readTextScale();

/** How to bring something into view: so that the eye can follow, unless the author's system asks for less motion. */
export const scrollBehaviour = (): 'smooth' | 'instant' =>
  matchMedia('(prefers-reduced-motion: reduce)').matches ? 'instant' : 'smooth';

/** Tells of every change of the author's look: the root carries all of it. */
export function followRoot(onChange: () => void): () => void {
  const observer = new MutationObserver(onChange);
  observer.observe(root, { attributeFilter: ['style', 'data-theme'] });
  return () => observer.disconnect();
}

/** For drawings that set their own text: the factor in force, followed as it changes. */
export const useCanvasTextScale = (): number => useSyncExternalStore(followRoot, readTextScale);

export function applyPanelWidth(panel: PanelId, rem: unknown): number {
  const applied = coercePanelWidth(rem, panel);
  root.style.setProperty(specFor(panel).cssVar, `${applied}rem`);
  return applied;
}

export const applyPanelWidths = (widths: Partial<PanelWidths>): PanelWidths =>
  Object.fromEntries(PANEL_IDS.map((panel) => [panel, applyPanelWidth(panel, widths[panel])])) as PanelWidths;

export const readPanelWidth = (panel: PanelId): number =>
  readPositive(specFor(panel).cssVar, specFor(panel).defaultRem);

/** Whether every panel has the width it came with, followed as they change. */
export const usePanelsAtDefault = (): boolean =>
  useSyncExternalStore(followRoot, () =>
    isAtDefaultWidths(Object.fromEntries(PANEL_IDS.map((panel) => [panel, readPanelWidth(panel)]))),
  );

/** Right even before anything was applied: the default stands behind the custom property. */
export const panelWidthStyle = (panel: PanelId): CSSProperties => ({
  width: `var(${specFor(panel).cssVar}, ${specFor(panel).defaultRem}rem)`,
});

/** A width that can't be stored still holds until the window is closed. */
export const keepWidthOf = (panel: PanelId) => (rem: number) => {
  taleweft.appearance.set({ panelWidths: { [panel]: applyPanelWidth(panel, rem) } }).catch(() => undefined);
};
