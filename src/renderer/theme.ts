import { useSyncExternalStore } from 'react';
import { coerceTheme, type Theme } from '../shared/app/appearance';
import { followRoot } from './appearance';

const root = document.documentElement;

export function applyTheme(theme: unknown): Theme {
  const applied = coerceTheme(theme);
  root.dataset.theme = applied;
  return applied;
}

export const currentTheme = (): Theme => coerceTheme(root.dataset.theme);

/** For drawings that can't follow the style sheet: a change of theme draws their component again. */
export const useThemeValue = (): Theme => useSyncExternalStore(followRoot, currentTheme);

/**
 * A colour of the theme in force for a canvas. Canvas kits read only the form with commas and draw any other black;
 * a token that is missing shows as magenta, so that it is found.
 */
export function token(name: string): string {
  const channels = getComputedStyle(root).getPropertyValue(`--kiln-${name}`).trim();
  return channels === '' ? 'magenta' : `rgb(${channels.split(/[\s,]+/).join(', ')})`;
}
