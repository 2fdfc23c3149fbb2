import type { ReactNode } from 'react';

/** Controls in a row that wraps. They stand on one line even when some have a name above them. */
export function Toolbar({
  field,
  children,
  end,
}: {
  /** Stands first, and takes the room that the others leave. */
  field?: ReactNode;
  children?: ReactNode;
  /** These keep to the right. */
  end?: ReactNode;
}) {
  return (
    <div className="flex flex-wrap items-end gap-3">
      {field && <div className="min-w-0 grow basis-64">{field}</div>}
      {children}
      {end && <div className="ml-auto flex flex-wrap items-end gap-3">{end}</div>}
    </div>
  );
}
