import { afterEach, expect, test } from 'vitest';
import { closeRegistry, getRegistry, initRegistry } from '../../../../src/main/db/registry';
import { getAppearance, setAppearance } from '../../../../src/main/services/app/appearance';
import {
  coercePanelWidth,
  defaultPanelWidths,
  isAtDefaultWidths,
  PANEL_IDS,
} from '../../../../src/shared/app/panelWidths';

afterEach(closeRegistry);

const store = (key: string, value: string) =>
  getRegistry().prepare('INSERT OR REPLACE INTO registry_meta VALUES (?, ?)').run(key, value);

test('the look of the window: kept as chosen, forced into what can be had, and never in the way', () => {
  const fresh = { textScale: 100, theme: 'dark', panelWidths: defaultPanelWidths(), sweepAxis: 'scene-order' };
  expect(getAppearance()).toEqual(fresh); // no registry is open
  initRegistry(':memory:');
  expect(getAppearance()).toEqual(fresh);

  setAppearance({ theme: ' Light ', textScale: 120 });
  const chosen = setAppearance({ panelWidths: { nav: 24, graphAudit: 9999 } });
  expect(chosen).toEqual({
    ...fresh,
    theme: 'light',
    textScale: 115,
    panelWidths: { ...fresh.panelWidths, nav: 24, graphAudit: 36 },
  });
  expect(isAtDefaultWidths(chosen.panelWidths)).toBe(false);

  store('appearance_theme', 'sepia');
  store('appearance_text_scale', '107.5');
  store('appearance_sweep_axis', 'wall-clock');
  for (const panel of PANEL_IDS) store(`appearance_panel_width_${panel}`, 'not-a-width');
  expect(getAppearance()).toEqual(fresh);
});

test.each([
  { raw: '12abc', rem: 12 },
  { raw: -5, rem: 10 },
  { raw: 9999, rem: 32 },
  { raw: '', rem: 16 },
  { raw: [12], rem: 16 },
  { raw: Number.NaN, rem: 16 },
  { raw: 17.456, rem: 17.46 },
])('a main menu of $raw is $rem rem wide', ({ raw, rem }) => {
  expect(coercePanelWidth(raw, 'nav')).toBe(rem);
});
