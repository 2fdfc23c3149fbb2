import { type KeyboardEvent, type ReactNode, useId } from 'react';

/** A box for text with its name above and, where there is something to say, a note beneath. */
export function Field({
  label,
  value,
  onChange,
  note,
  placeholder,
  lines = 1,
  onEnter,
  focusFirst,
  readOnly,
}: {
  label: ReactNode;
  value: string;
  onChange(value: string): void;
  note?: ReactNode;
  placeholder?: string;
  lines?: number;
  /** Only a box of one line has it: in a taller one Enter begins a new line. */
  onEnter?(): void;
  /** Has the focus when its dialog opens. */
  focusFirst?: boolean;
  readOnly?: boolean;
}) {
  const id = useId();
  const box = {
    id,
    value,
    placeholder,
    readOnly,
    'aria-describedby': note ? `${id}-note` : undefined,
    'data-focus-first': focusFirst,
    onChange: (event: { target: { value: string } }) => onChange(event.target.value),
    className:
      'block w-full rounded-sm border border-edge bg-bg px-3 py-2 text-base text-text-strong placeholder:text-muted',
  };
  // An Enter that ends the composing of a character isn't meant for the dialog.
  const enter = (event: KeyboardEvent): void => {
    if (event.key === 'Enter' && !event.nativeEvent.isComposing) onEnter?.();
  };
  return (
    <div className="space-y-1.5">
      <label htmlFor={id} className="block text-sm font-medium">
        {label}
      </label>
      {lines > 1 ? (
        <textarea {...box} rows={lines} className={`${box.className} resize-none`} />
      ) : (
        <input type="text" {...box} onKeyDown={enter} />
      )}
      {note && (
        <div id={`${id}-note`} className="text-sm text-muted">
          {note}
        </div>
      )}
    </div>
  );
}
