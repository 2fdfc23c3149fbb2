import { type ReactNode, useId } from 'react';
import type { AuditFindingKind } from '../../../../shared/types/audits/findingDismissal';
import type { FindingDismissals } from '../../../hooks/useFindingDismissals';
import { DismissedDrawer } from '../../shared/findings/DismissedDrawer';
import { FindingActionsError } from '../../shared/findings/FindingActions';

/** A part of a side column under its heading. It has no padding and doesn't scroll: both are the column's. */
export function PanelSection({ title, aside, children }: { title: string; aside?: ReactNode; children: ReactNode }) {
  const id = useId();
  return (
    <section aria-labelledby={id} className="min-w-0 space-y-3">
      <header className="flex min-h-7 flex-wrap items-center justify-between gap-x-3 gap-y-1">
        <h2 id={id} className="font-semibold text-text-strong">
          {title}
        </h2>
        {aside && <div className="flex flex-wrap items-center gap-x-2 text-sm tabular-nums">{aside}</div>}
      </header>
      {children}
    </section>
  );
}

/** What every audit has around its findings: the heading with the counts, and below, those that were set aside. */
export function AuditFrame({
  title,
  aside,
  board,
  findingKind,
  labelFor,
  children,
}: {
  title: string;
  /** The counts, and what else stands beside the heading. */
  aside?: ReactNode;
  board: FindingDismissals;
  findingKind: AuditFindingKind;
  labelFor?(findingId: string): string | undefined;
  children: ReactNode;
}) {
  return (
    <PanelSection title={title} aside={aside}>
      {children}
      <FindingActionsError error={board.error} />
      <div className="border-t border-border pt-2 text-sm empty:hidden">
        <DismissedDrawer
          findingKind={findingKind}
          dismissed={board.dismissed}
          onRestore={board.restore}
          labelFor={labelFor}
        />
      </div>
    </PanelSection>
  );
}
