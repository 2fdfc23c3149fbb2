import type { ReactNode } from 'react';

/** Several controls under one name. */
export const FieldGroup = ({ caption, children }: { caption: string; children: ReactNode }) => (
  <fieldset className="min-w-0 space-y-1.5">
    <legend className="text-sm font-medium">{caption}</legend>
    {children}
  </fieldset>
);
