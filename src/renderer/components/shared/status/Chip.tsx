import { X } from 'lucide-react';
import type { ReactNode } from 'react';
import { TONE_TEXT, type Tone } from '../tones';
import { Tooltip } from './Tooltip';

/** A word or two on the state or origin of what it stands beside. */
export function Badge({
  tone = 'muted',
  hint,
  dashed = false,
  bare = false,
  children,
}: {
  tone?: Tone;
  hint?: string;
  /** For what must not be taken for the badges beside it. */
  dashed?: boolean;
  /** Without a frame: for a measure that is always there, beside those that tell of trouble. */
  bare?: boolean;
  children: ReactNode;
}) {
  const badge = (
    <span
      tabIndex={hint ? 0 : undefined}
      className={`inline-flex max-w-full shrink-0 items-center gap-1 rounded-sm font-sans text-xs leading-4.5 ${bare ? '' : 'border px-1.5 font-medium'} ${dashed ? 'border-dashed border-current/70' : 'border-current/30'} ${TONE_TEXT[tone]}`}
    >
      {children}
    </span>
  );
  return hint ? <Tooltip text={hint}>{badge}</Tooltip> : badge;
}

/** One value among several: an alias, a tag, a name that leads to its record. */
export function Chip({
  tone,
  onOpen,
  onRemove,
  children,
}: {
  tone?: Tone;
  onOpen?(): void;
  onRemove?(): void;
  children: string;
}) {
  const words = 'min-w-0 py-0.5 text-left wrap-anywhere';
  return (
    <span
      className={`inline-flex max-w-full items-center gap-1 rounded-xl border border-current/20 bg-current/6 pl-2.5 text-sm ${onRemove ? 'pr-0.5' : 'pr-2.5'} ${tone ? TONE_TEXT[tone] : 'text-text-strong'}`}
    >
      {onOpen ? (
        <button type="button" onClick={onOpen} className={`${words} underline-offset-2 hover:underline`}>
          {children}
        </button>
      ) : (
        <span className={words}>{children}</span>
      )}
      {onRemove && (
        <button
          type="button"
          aria-label={`Remove “${children}”`}
          onClick={onRemove}
          className="grid size-6 shrink-0 place-items-center rounded-full text-xs hover:bg-current/15"
        >
          <X />
        </button>
      )}
    </span>
  );
}
