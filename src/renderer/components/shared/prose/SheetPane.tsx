import { PanelLeftClose, PanelLeftOpen } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { IconButton } from '../buttons/Button';
import { ErrorBoundary } from '../status/ErrorBoundary';

/**
 * A list beside a `Sheet`; it fills the height it is given. Unlike a `SplitPane` it gives the prose its full column
 * first: where both don't fit, the list folds into a strip, and opens over the sheet until the author returns there.
 */
export function SheetPane({ label, side, children }: { label: string; side: ReactNode; children: ReactNode }) {
  const [isOpen, setOpen] = useState(false);
  const fold = (): void => setOpen(false);
  return (
    <div className="@container h-full">
      <div className="relative flex h-full">
        <div className="border-r border-border px-1 py-2 @4xl:hidden">
          <IconButton
            icon={isOpen ? PanelLeftClose : PanelLeftOpen}
            label={label}
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          />
        </div>
        <aside
          aria-label={label}
          className={`flex w-[17rem] shrink-0 flex-col border-r border-border bg-bg @max-4xl:absolute @max-4xl:inset-y-0 @max-4xl:left-11 @max-4xl:z-raised @max-4xl:shadow-raised ${isOpen ? '' : '@max-4xl:hidden'}`}
        >
          <ErrorBoundary name="This list">{side}</ErrorBoundary>
        </aside>
        <div className="min-w-0 grow" onFocusCapture={fold} onPointerDownCapture={fold}>
          {children}
        </div>
      </div>
    </div>
  );
}

/** What stands in the side of a `SheetPane`: a list that scrolls between its heading and its buttons. */
export function SheetSide({
  title,
  actions,
  foot,
  children,
}: {
  title: string;
  actions: ReactNode;
  foot: ReactNode;
  children: ReactNode;
}) {
  return (
    <>
      <header className="box-content flex min-h-9 items-center gap-1 border-b border-border py-2 pr-2 pl-5">
        <h2 className="grow font-semibold text-text-strong">{title}</h2>
        {actions}
      </header>
      <div className="min-h-0 grow overflow-y-auto p-2">{children}</div>
      <footer className="flex justify-between border-t border-border p-2">{foot}</footer>
    </>
  );
}
