import { coerceSweepAxis, coerceTextScale, coerceTheme } from '../../../shared/app/appearance';
import { coercePanelWidth, PANEL_IDS, type PanelId, type PanelWidths } from '../../../shared/app/panelWidths';
import type { Appearance, AppearanceChanges } from '../../../shared/types/ipc/settings';
import { storedSetting } from '../../db/queries/app/settings';
import { inRegistryTransaction } from '../../db/registry';

export const textScaleMetaKey = (): string => 'appearance_text_scale';
export const themeMetaKey = (): string => 'appearance_theme';
export const sweepAxisMetaKey = (): string => 'appearance_sweep_axis';
export const panelWidthMetaKey = (panel: PanelId): string => `appearance_panel_width_${panel}`;

const { resolve: resolveTextScale, set: setTextScale } = storedSetting(textScaleMetaKey(), coerceTextScale);
export const { resolve: resolveTheme, set: setTheme } = storedSetting(themeMetaKey(), coerceTheme);
export const { resolve: resolveSweepAxis, set: setSweepAxis } = storedSetting(sweepAxisMetaKey(), coerceSweepAxis);

const panelWidth = (panel: PanelId) => storedSetting(panelWidthMetaKey(panel), (raw) => coercePanelWidth(raw, panel));

export const resolvePanelWidths = (): PanelWidths =>
  Object.fromEntries(PANEL_IDS.map((panel) => [panel, panelWidth(panel).resolve()])) as PanelWidths;

export const setPanelWidth = (panel: PanelId, rem: unknown): number => panelWidth(panel).set(rem);

function setPanelWidths(patch: Partial<Record<PanelId, unknown>>): PanelWidths {
  for (const panel of PANEL_IDS) if (patch[panel] !== undefined) setPanelWidth(panel, patch[panel]);
  return resolvePanelWidths();
}

export const getAppearance = (): Appearance => ({
  textScale: resolveTextScale(),
  theme: resolveTheme(),
  panelWidths: resolvePanelWidths(),
  sweepAxis: resolveSweepAxis(),
});

export function setAppearance({ textScale, theme, panelWidths, sweepAxis }: AppearanceChanges): Appearance {
  inRegistryTransaction(() => {
    if (textScale !== undefined) setTextScale(textScale);
    if (theme !== undefined) setTheme(theme);
    if (panelWidths !== undefined) setPanelWidths(panelWidths);
    if (sweepAxis !== undefined) setSweepAxis(sweepAxis);
  });
  return getAppearance();
}
