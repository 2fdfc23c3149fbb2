import { type ReactNode, useId } from 'react';

/** The rows of a list and its add line, under a name that reads like a field's. */
export function FieldGroup({ label, children }: { label: string; children: ReactNode }) {
  const id = useId();
  return (
    <fieldset aria-labelledby={id} className="min-w-0 space-y-1.5">
      <p id={id} className="text-sm font-medium">
        {label}
      </p>
      {children}
    </fieldset>
  );
}
