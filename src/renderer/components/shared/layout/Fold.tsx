import { type ReactNode, useId, useState } from 'react';

/** A heading that opens. Its body is made, and reads what it needs, when it is first opened; then it stays. */
export function Fold({
  title,
  count,
  defaultOpen = false,
  onOpen,
  children,
}: {
  title: string;
  /** How many it holds. */
  count?: number;
  defaultOpen?: boolean;
  onOpen?(): void;
  children: ReactNode;
}) {
  const id = useId();
  const [state, setState] = useState<'unopened' | 'open' | 'closed'>(defaultOpen ? 'open' : 'unopened');
  const open = state === 'open';
  function toggle(): void {
    setState(open ? 'closed' : 'open');
    if (!open) onOpen?.();
  }
  return (
    <div>
      <button
        type="button"
        aria-expanded={open}
        aria-controls={id}
        onClick={toggle}
        className="flex w-full items-baseline gap-2 rounded-sm py-1 text-left font-medium hover:text-text-strong"
      >
        <span aria-hidden="true" className="w-3 shrink-0 text-xs text-muted">
          {open ? '▾' : '▸'}
        </span>
        {title}
        {count !== undefined && (
          <span className="text-sm font-normal text-muted tabular-nums">{` ${count.toLocaleString()}`}</span>
        )}
      </button>
      <div id={id} hidden={!open} className="space-y-3 pt-2 pl-5">
        {state !== 'unopened' && children}
      </div>
    </div>
  );
}
