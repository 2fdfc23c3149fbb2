import { type ReactNode, useId, useState } from 'react';
import { Tooltip } from '../status/Tooltip';
import { MadeReady } from './MadeReady';

/** A heading that opens. Its body is made, and reads what it needs, when it is first opened; then it stays. */
export function Fold({
  title,
  count,
  hint,
  defaultOpen = false,
  onOpen,
  heldBy,
  madeReady = false,
  disabled,
  actions,
  flush = false,
  children,
}: {
  title: string;
  /** How many it holds, or "3 of 40". */
  count?: number | string;
  /** Shown under the pointer and at the focus. */
  hint?: string;
  defaultOpen?: boolean;
  onOpen?(): void;
  /** For one that something else opens too, as a search does. Its body then ends when it closes. */
  heldBy?: [open: boolean, setOpen: (open: boolean) => void];
  /** With `heldBy`: its body is made before it is opened. */
  madeReady?: boolean;
  /** It can't be opened or closed by hand at present. */
  disabled?: boolean;
  /** They stand beside the heading. */
  actions?: ReactNode;
  /** Its body doesn't stand in: for a narrow pane. */
  flush?: boolean;
  children: ReactNode;
}) {
  const id = useId();
  const [state, setState] = useState<'unopened' | 'open' | 'closed'>(defaultOpen ? 'open' : 'unopened');
  const open = heldBy ? heldBy[0] : state === 'open';
  function toggle(): void {
    if (heldBy) heldBy[1](!open);
    else setState(open ? 'closed' : 'open');
    if (!open) onOpen?.();
  }
  const heading = (
    <button
      type="button"
      aria-expanded={open}
      aria-controls={id}
      disabled={disabled}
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
  );
  return (
    <div>
      <div className="flex items-center gap-2">
        {hint === undefined ? heading : <Tooltip text={hint}>{heading}</Tooltip>}
        {actions}
      </div>
      <div id={id} hidden={!open} className={`space-y-3 pt-2 ${flush ? '' : 'pl-5'}`}>
        {madeReady ? <MadeReady open={open}>{children}</MadeReady> : (heldBy ? open : state !== 'unopened') && children}
      </div>
    </div>
  );
}
