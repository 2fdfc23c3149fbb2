import { type ReactNode, useId } from 'react';

/** What every control with a name takes. */
export interface LabelledProps {
  label: ReactNode;
  /** Only a screen reader gets the name: for a control whose place says what it is. */
  hideLabel?: boolean;
  /** Stands beneath it. */
  note?: ReactNode;
  /** What is wrong with the value. */
  error?: string | null;
  disabled?: boolean;
}

/** What ties a control to its name, its note and its error. */
export interface ControlProps {
  id: string;
  disabled?: boolean;
  'aria-labelledby': string;
  'aria-describedby'?: string;
  'aria-invalid'?: true;
}

/** The look of whatever the author types in or drops down. */
export const CONTROL_BOX =
  'min-h-9 rounded-sm border border-edge bg-bg px-3 py-1 text-base text-text-strong placeholder:text-muted focus-visible:-outline-offset-1 [&::-webkit-search-cancel-button]:hidden disabled:opacity-50 aria-invalid:border-danger-text';

/** The name above a control, and its error and note beneath. */
export function Labelled({
  label,
  hideLabel,
  note,
  error,
  disabled,
  children,
}: LabelledProps & { children(control: ControlProps): ReactNode }) {
  const id = useId();
  const hasRemarks = Boolean(note || error);
  return (
    <div className="relative flex max-w-full min-w-0 flex-col gap-1.5">
      <label id={`${id}-label`} htmlFor={id} className={hideLabel ? 'sr-only' : 'text-sm font-medium'}>
        {label}
      </label>
      {children({
        id,
        disabled,
        'aria-labelledby': `${id}-label`,
        'aria-describedby': hasRemarks ? `${id}-remarks` : undefined,
        'aria-invalid': error ? true : undefined,
      })}
      {hasRemarks && (
        <div id={`${id}-remarks`} className="space-y-1 text-sm text-muted">
          {error && (
            <p role="alert" className="text-danger-text">
              {error}
            </p>
          )}
          {note && <div>{note}</div>}
        </div>
      )}
    </div>
  );
}
