import type { ReactNode } from 'react';

/** What belongs together in the column beside a map, where the padding of a `Card` would leave too little room. */
export const Inset = ({ children }: { children: ReactNode }) => (
  <div className="space-y-2 rounded-md border border-border bg-surface-raised p-3 text-sm wrap-anywhere">
    {children}
  </div>
);
