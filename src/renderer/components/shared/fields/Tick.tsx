import type { ReactNode } from 'react';

/** A yes or no, with what it means beside it and, where there is something to say, a note beneath. */
export function Tick({
  label,
  named: inSerif = false,
  note,
  checked,
  disabled,
  onChange,
}: {
  label: string;
  /** The label is the author's own words, and stands in the serif. */
  named?: boolean;
  note?: ReactNode;
  checked: boolean;
  disabled?: boolean;
  onChange(checked: boolean): void;
}) {
  return (
    <label className="flex items-start gap-3 py-2 has-disabled:opacity-50">
      <input
        type="checkbox"
        checked={checked}
        disabled={disabled}
        onChange={(event) => onChange(event.target.checked)}
        className="mt-0.5 size-4 shrink-0 accent-accent"
      />
      <span className="text-sm">
        <span className={`block wrap-anywhere ${inSerif ? 'font-serif text-base/5 text-text-strong' : 'font-medium'}`}>
          {label}
        </span>
        {note && <span className="block text-muted">{note}</span>}
      </span>
    </label>
  );
}
