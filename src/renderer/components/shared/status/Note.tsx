import type { ReactNode } from 'react';
import { TONE_TEXT, type Tone } from '../tones';
import { useArriving } from './useArriving';

/** A sentence or two beside a control, less than a `Callout`. Its line breaks are kept. */
export function Note({
  tone = 'muted',
  role,
  children,
}: {
  tone?: Tone | 'plain';
  /** For one that appears in answer to a press: a screen reader then says it. */
  role?: 'status' | 'alert';
  children: ReactNode;
}) {
  const isArriving = useArriving(role);
  return (
    <p role={role} className={`text-sm wrap-anywhere whitespace-pre-line ${tone === 'plain' ? '' : TONE_TEXT[tone]}`}>
      <span aria-hidden={isArriving}>{children}</span>
    </p>
  );
}

/** What has to be typed exactly so: an id, a command, an address. */
export const Code = ({ children }: { children: ReactNode }) => (
  <code className="font-mono text-[0.875em] wrap-anywhere">{children}</code>
);
