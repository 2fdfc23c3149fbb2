import { Activity, type ReactNode, useState } from 'react';

/**
 * Content that is made while it is closed, once the page has nothing else to do, so that it opens at once. It reads what
 * it needs only when it is opened, and begins anew each time.
 */
export function MadeReady({ open, children }: { open: boolean; children: ReactNode }) {
  const [last, setLast] = useState({ open, closings: 0 });
  if (last.open !== open) setLast({ open, closings: last.closings + Number(!open) });
  return (
    <Activity key={last.closings} mode={open ? 'visible' : 'hidden'}>
      {children}
    </Activity>
  );
}
