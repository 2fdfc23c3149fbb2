import { useMemo } from 'react';
import type { Theme } from '../shared/app/appearance';
import { currentTheme, token, useThemeValue } from './theme';

const DARK_DATA = {
  /** A character; an event. */
  nodeDefault: '#6aa3ff',
  nodeLit: '#9ec1ff',
  nodeSelected: '#ffcf6a',
  nodeVariant: '#c084fc',
  /** The ring of the first of two characters who are being connected. */
  nodeCanon: '#4ade80',
  /** The dashed ring of an orphan. */
  nodeEdited: '#e0a030',
  nodeLocation: '#5fd0a0',
  nodeStoryArc: '#d8a657',
  nodeSubLocation: '#3f8f6f',
  nodeEscalation: '#b07840',
  nodeProp: '#e879a8',
  nodeCarried: '#bef264',
  /** The playhead. */
  routeAccent: '#ff8c42',
};

/** The colours of the marks that stand for something of the story. */
const DATA: Record<Theme, typeof DARK_DATA> = {
  dark: DARK_DATA,
  light: {
    nodeDefault: '#2563eb',
    nodeLit: '#3b82f6',
    nodeSelected: '#b45309',
    nodeVariant: '#7e22ce',
    nodeCanon: '#15803d',
    nodeEdited: '#a16207',
    nodeLocation: '#047857',
    nodeStoryArc: '#a16207',
    nodeSubLocation: '#065f46',
    nodeEscalation: '#92400e',
    nodeProp: '#be185d',
    nodeCarried: '#365314',
    routeAccent: '#c2410c',
  },
};

export type CanvasPalette = ReturnType<typeof canvasPalette>;

/** The colours of the theme in force, for a drawing that takes them as values. */
const canvasPalette = () => ({
  ...DATA[currentTheme()],
  surface: token('bg'),
  label: token('text'),
  labelStrong: token('text-strong'),
  labelMuted: token('muted'),
  gridLine: token('border'),
  gridLineLit: token('muted'),
  edge: token('muted'),
  edgeDim: token('border'),
  selectionRing: token('text-strong'),
});

/** The same object until the theme changes. */
export function useCanvasPalette(): CanvasPalette {
  const theme = useThemeValue();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the palette is read from the root, which carries the theme
  return useMemo(canvasPalette, [theme]);
}
