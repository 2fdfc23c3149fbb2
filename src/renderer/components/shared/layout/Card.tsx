import { type ReactNode, useId } from 'react';
import { TONE_TEXT, type Tone } from '../tones';

/** A slip that holds what belongs together: a group of settings, one finding. Cards never stand inside cards. */
export function Card({
  title,
  actions,
  tone,
  bare = false,
  children,
}: {
  title?: ReactNode;
  /** They stand beside the title. */
  actions?: ReactNode;
  /** Colours its left edge. */
  tone?: Tone;
  /** Only the group, without the slip: for a form that is the page. */
  bare?: boolean;
  children: ReactNode;
}) {
  const id = useId();
  const groupProps = title ? { role: 'group', 'aria-labelledby': id } : {};
  return (
    <div {...groupProps} className={bare ? '' : 'relative rounded-md border border-border bg-surface-raised p-5'}>
      {tone && <span className={`absolute -inset-y-px -left-px w-1 rounded-l-md bg-current ${TONE_TEXT[tone]}`} />}
      <div className="space-y-5">
        {(title || actions) && (
          <div className="mb-3 flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
            <div id={id} className="min-w-0 font-semibold wrap-anywhere text-text-strong">
              {title}
            </div>
            <div className="flex flex-wrap items-center gap-2">{actions}</div>
          </div>
        )}
        {children}
      </div>
    </div>
  );
}
