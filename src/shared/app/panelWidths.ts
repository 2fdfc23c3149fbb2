/** The panels that the author can make wider. Widths are in rem, so that a panel grows with the text. */

export const PANEL_IDS = [
  'nav',
  'graphInspector',
  'graphAudit',
  'globePanel',
  'globeTimeline',
  'localPanel',
  'localTimeline',
] as const;
export type PanelId = (typeof PANEL_IDS)[number];
export type PanelWidths = Record<PanelId, number>;

export interface PanelWidthSpec {
  defaultRem: number;
  minRem: number;
  maxRem: number;
  /** What a screen reader calls the panel. */
  label: string;
  cssVar: `--tl-panel-${string}`;
}

export const PANEL_WIDTHS: Record<PanelId, PanelWidthSpec> = {
  nav: { defaultRem: 16, minRem: 10, maxRem: 32, label: 'Main menu', cssVar: '--tl-panel-nav' },
  graphInspector: {
    defaultRem: 20,
    minRem: 12,
    maxRem: 40,
    label: 'Inspector',
    cssVar: '--tl-panel-graph-inspector',
  },
  graphAudit: { defaultRem: 18, minRem: 10, maxRem: 36, label: 'Audit', cssVar: '--tl-panel-graph-audit' },
  globePanel: { defaultRem: 20, minRem: 16, maxRem: 48, label: 'Globe side panel', cssVar: '--tl-panel-globe' },
  globeTimeline: {
    defaultRem: 36,
    minRem: 20,
    maxRem: 90,
    label: 'Globe timeline',
    cssVar: '--tl-panel-globe-timeline',
  },
  localPanel: { defaultRem: 20, minRem: 16, maxRem: 48, label: 'Local map side panel', cssVar: '--tl-panel-local' },
  localTimeline: {
    defaultRem: 36,
    minRem: 20,
    maxRem: 90,
    label: 'Local map timeline',
    cssVar: '--tl-panel-local-timeline',
  },
};

/** The audit panel gets no narrower than this when the author narrows it. */
export const NARROW_FLOOR_REM = 9;
/** What a drag always leaves to the drawing beside the panel. */
export const CANVAS_FLOOR_REM = 20;

const rounded = (rem: number): number => Math.round(rem * 100) / 100;
const between = (low: number, rem: number, high: number): number => rounded(Math.min(Math.max(rem, low), high));

export const specFor = (panel: PanelId): PanelWidthSpec => PANEL_WIDTHS[panel] ?? PANEL_WIDTHS.nav;

/** Any stored or given value as a width that the panel can have. */
export function coercePanelWidth(raw: unknown, panel: PanelId): number {
  const { defaultRem, minRem, maxRem } = specFor(panel);
  const rem = typeof raw === 'string' ? Number.parseFloat(raw) : raw;
  return typeof rem === 'number' && Number.isFinite(rem) ? between(minRem, rem, maxRem) : defaultRem;
}

/** The width that a drag or a key press settles on; `availableRem` is what the window can give the panel. */
export function resolvePanelWidth(desiredRem: number, panel: PanelId, availableRem?: number): number {
  const { defaultRem, minRem, maxRem } = specFor(panel);
  const ceiling = Number.isFinite(availableRem) ? Math.min(maxRem, availableRem as number) : maxRem;
  return between(minRem, Number.isFinite(desiredRem) ? desiredRem : defaultRem, Math.max(minRem, ceiling));
}

/** The audit panel's narrow width for the wide one that is stored. */
export function narrowPanelWidth(storedRem: unknown): number {
  const wide = coercePanelWidth(storedRem, 'graphAudit');
  return rounded(Math.min(wide, Math.max(NARROW_FLOOR_REM, wide / 2)));
}

export const defaultPanelWidths = (): PanelWidths =>
  Object.fromEntries(PANEL_IDS.map((panel) => [panel, PANEL_WIDTHS[panel].defaultRem])) as PanelWidths;

export const isAtDefaultWidths = (widths: Partial<PanelWidths>): boolean =>
  PANEL_IDS.every((panel) => coercePanelWidth(widths[panel], panel) === PANEL_WIDTHS[panel].defaultRem);
