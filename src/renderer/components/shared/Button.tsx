import type { ComponentProps } from 'react';

const TONES = {
  /** The one thing to do next: set in ink. */
  primary: 'border-transparent bg-text-strong px-4 text-bg hover:bg-text',
  plain: 'border-edge/60 px-4 text-text-strong hover:border-edge hover:bg-border/40',
  danger: 'border-transparent bg-danger-solid px-4 text-on-accent hover:bg-danger-solid/85',
  /** Stands beside a heading or in a row, without a frame. */
  quiet: 'border-transparent px-2 text-muted hover:bg-border/40 hover:text-text-strong',
  quietDanger: 'border-transparent px-2 text-danger-text hover:bg-danger-solid hover:text-on-accent',
};

export interface ButtonProps extends ComponentProps<'button'> {
  tone?: keyof typeof TONES;
  /** What the button reads while its action runs; it can't be pressed then. */
  busy?: string | false;
}

/** A busy button keeps the focus: one that is disabled would drop it, and the next key press would go nowhere. */
export function Button({ tone = 'plain', busy = false, onClick, className = '', children, ...rest }: ButtonProps) {
  return (
    <button
      type="button"
      {...rest}
      aria-disabled={busy !== false || undefined}
      onClick={busy === false ? onClick : undefined}
      className={`inline-flex min-h-9 shrink-0 items-center justify-center gap-2 rounded-sm border py-1.5 text-sm font-medium transition-colors disabled:pointer-events-none disabled:opacity-45 aria-disabled:opacity-70 ${TONES[tone]} ${className}`}
    >
      {busy === false ? children : busy}
    </button>
  );
}
