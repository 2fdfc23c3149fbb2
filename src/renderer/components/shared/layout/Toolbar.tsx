import type { ReactNode } from 'react';

/** Controls in a row that wraps. They stand on one line even when some have a name above them. */
export function Toolbar({ children, end }: { children?: ReactNode /** These keep to the right. */; end?: ReactNode }) {
  return (
    <div className="flex flex-wrap items-end gap-3">
      {children}
      {end && <div className="ml-auto flex flex-wrap items-end gap-3">{end}</div>}
    </div>
  );
}
