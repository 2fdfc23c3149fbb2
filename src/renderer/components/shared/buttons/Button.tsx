import type { LucideIcon } from 'lucide-react';
import { type ComponentProps, type MouseEvent, useState } from 'react';
import { Tooltip } from '../status/Tooltip';

const TONES = {
  /** The one thing to do next: set in ink. */
  primary: 'border-transparent bg-text-strong text-bg hover:bg-text',
  plain: 'border-edge/60 text-text-strong hover:border-edge hover:bg-border/40',
  /** Takes up what the application proposes. */
  accent: 'border-accent/60 text-accent hover:border-accent hover:bg-accent/10',
  /** Costs money, or is hard to take back. */
  warning: 'border-warning-text/60 text-warning-text hover:border-warning-text hover:bg-warning-text/10',
  danger: 'border-transparent bg-danger-solid text-on-accent hover:bg-danger-solid/85',
  /** Stands on what isn't canon. */
  nonCanon: 'border-transparent bg-special-solid text-on-accent hover:bg-special-solid/85',
  /** Stands beside a heading or in a row, without a frame. */
  quiet: 'border-transparent text-muted hover:bg-border/40 hover:text-text-strong',
  quietDanger: 'border-transparent text-danger-text hover:bg-danger-solid hover:text-on-accent',
  /** Stands in a sentence and leads elsewhere. */
  link: 'border-transparent text-text-strong underline decoration-edge underline-offset-2 hover:decoration-accent',
};

export interface ButtonProps extends ComponentProps<'button'> {
  tone?: keyof typeof TONES;
  /** For a row of a list or a card. */
  small?: boolean;
  /** Stands before the words: a drawn icon, or a sign of the type. */
  icon?: LucideIcon | string;
  /** What the button reads while its action runs; it can't be pressed then. */
  busy?: string | false;
  /** Shown under the pointer and at the focus. */
  hint?: string;
}

function sizeOf({ tone, small, children }: ButtonProps): string {
  if (tone === 'link') return 'text-left';
  const height = small ? 'min-h-7 py-0.5 text-sm' : 'min-h-9 py-1.5 text-sm';
  if (children === undefined) return `${height} ${small ? 'min-w-7' : 'min-w-9'}`;
  return `${height} ${small || tone?.startsWith('quiet') ? 'px-2.5' : 'px-4'}`;
}

// Without this, a busy button would still send the form that it stands in.
const ignore = (event: MouseEvent): void => event.preventDefault();

/** It keeps the focus while it can't be pressed: whatever had it instead would be pressed by the next key. */
export function Button(props: ButtonProps) {
  const { tone = 'plain', small, icon: Icon, busy = false, hint, onClick, className = '', children, ...attrs } = props;
  const [hasFocus, setFocus] = useState(false);
  const isBusy = busy !== false;
  const button = (
    <button
      type="button"
      {...attrs}
      onFocusCapture={() => setFocus(true)}
      onBlurCapture={() => setFocus(false)}
      disabled={attrs.disabled && !hasFocus}
      aria-disabled={isBusy || (attrs.disabled && hasFocus) || undefined}
      onClick={isBusy || attrs.disabled ? ignore : onClick}
      className={`inline-flex max-w-full shrink-0 items-center justify-center gap-1.5 rounded-sm border font-medium transition-colors disabled:opacity-45 aria-disabled:opacity-70 ${hint ? '' : 'disabled:pointer-events-none'} ${sizeOf(props)} ${TONES[tone]} ${className}`}
    >
      {Icon &&
        busy === false &&
        (typeof Icon === 'string' ? (
          <span aria-hidden="true" className="text-lg leading-none">
            {Icon}
          </span>
        ) : (
          <Icon />
        ))}
      {busy === false ? children : busy}
    </button>
  );
  return 'hint' in props ? <Tooltip text={hint}>{button}</Tooltip> : button;
}

/** A button that is only a sign. Its label is what a screen reader says, and its hint unless it is given another. */
export function IconButton({
  label,
  ...buttonProps
}: Omit<ButtonProps, 'children' | 'title'> & { icon: LucideIcon | string; label: string }) {
  return <Button tone="quiet" aria-label={label} hint={label} {...buttonProps} />;
}
