/*
 * Gives `useTimeline` an absolutely positioned, vertically scrolling div to draw in. React renders
 * that div empty, so whatever the hook appends is never reconciled away.
 */
import { useRef } from 'react';
import { type TimelineOptions, useTimeline } from './useTimeline';

export const TIMELINE_GESTURES = 'Scroll to move · Ctrl+scroll to zoom · drag to pan';

/** Fills the nearest `relative` element. */
export function TimelineDrawing(options: TimelineOptions) {
  const container = useRef<HTMLDivElement>(null);
  useTimeline(container, options);
  return <div ref={container} className="absolute inset-0 overflow-x-hidden overflow-y-auto [overflow-anchor:none]" />;
}
