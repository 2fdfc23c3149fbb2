import type { ReactNode } from 'react';

const SAMPLES = {
  place: <circle cx="8" cy="8" r="4" fill="var(--map-place)" />,
  provisional: <circle cx="8" cy="8" r="4" fill="none" stroke="var(--map-place)" strokeDasharray="3 2" />,
  relation: <path d="M0 8h16" stroke="var(--map-relation)" />,
  'nested map': <path d="M8 3l5 5-5 5-5-5z" fill="none" stroke="var(--map-child)" />,
  'character or item': <path d="M8 3l5 5-5 5-5-5z" fill="var(--map-mover)" />,
  'group or vessel': (
    <path d="M8 2l5.2 3v6L8 14l-5.2-3V5z" fill="var(--map-carrier)" stroke="var(--map-carrier-edge)" />
  ),
};

/** What the signs of a map mean, and after them whatever else its page has to say. */
export const MapLegend = ({ signs, children }: { signs: (keyof typeof SAMPLES)[]; children?: ReactNode }) => (
  <div className="flex flex-wrap items-center gap-x-4 gap-y-0.5 px-4 py-1.5 text-xs text-muted">
    {signs.map((sign) => (
      <span key={sign} className="flex items-center gap-1">
        <svg aria-hidden="true" viewBox="0 0 16 16" className="size-4">
          {SAMPLES[sign]}
        </svg>
        {sign}
      </span>
    ))}
    {children}
  </div>
);
