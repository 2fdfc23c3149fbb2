/*
 * Renders a row of small icons, each beside its name and coloured from the current canvas palette,
 * followed by the children. The keys of the sample table are both the visible labels and the
 * values that `signs` accepts, so rewording one changes the callers' type too.
 */
import type { ReactNode } from 'react';
import { type CanvasPalette, useCanvasPalette } from '../../../canvasPalette';

/**
 * Drawn as SVG apart from the canvas painters, so a changed shape there has to be repeated here.
 * The reveal triangle, for one, is 10 wide and 8 high in both.
 */
const SAMPLES = {
  appearance: ({ nodeDefault }) => <circle cx="8" cy="8" r="4" fill={nodeDefault} />,
  'movement path': ({ nodeDefault }) => <path d="M0 8h16" stroke={nodeDefault} strokeWidth="1.5" opacity="0.45" />,
  uncertain: ({ nodeDefault }) => (
    <circle cx="8" cy="8" r="5" fill="none" stroke={nodeDefault} strokeWidth="1.5" strokeDasharray="3 2" />
  ),
  'reveal point': ({ nodeVariant }) => <path d="M3 4h10l-5 8z" fill={nodeVariant} />,
  playhead: ({ routeAccent }) => <path d="M8 0v16" stroke={routeAccent} strokeWidth="1.5" strokeDasharray="4 3" />,
  'carried (not named; with its group)': ({ nodeCarried }) => (
    <circle cx="8" cy="8" r="3" fill="none" stroke={nodeCarried} strokeWidth="2" />
  ),
} satisfies Record<string, (palette: CanvasPalette) => ReactNode>;

/** What the signs of the drawing mean, and after them whatever else its host has to say. */
export function TimelineLegend({ signs, children }: { signs: (keyof typeof SAMPLES)[]; children?: ReactNode }) {
  const palette = useCanvasPalette();
  return (
    <div className="flex flex-wrap items-center gap-x-4 gap-y-0.5 text-xs text-muted">
      {signs.map((sign) => (
        <span key={sign} className="flex items-center gap-1.5">
          <svg aria-hidden="true" viewBox="0 0 16 16" className="size-4">
            {SAMPLES[sign](palette)}
          </svg>
          {sign}
        </span>
      ))}
      {children}
    </div>
  );
}
