import type { ReactNode } from 'react';
import { Button } from '../buttons/Button';
import type { Ticks } from './useTicks';

/** Stands above a list with ticks. Its children are the buttons that act on `ticks.rows`. */
export function TickBar<Row>({
  ticks,
  hiddenBy = 'by the search',
  children,
}: {
  ticks: Ticks<Row>;
  /** Follows "ticked but hidden". */
  hiddenBy?: string;
  children?: ReactNode;
}) {
  const { rows, shownCount, hiddenCount, toggleShown } = ticks;
  const isAllTicked = shownCount > 0 && rows.length === shownCount;
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2 text-sm">
      <Button small disabled={shownCount === 0} onClick={toggleShown}>
        {isAllTicked ? 'Clear these' : `Select all ${shownCount.toLocaleString()} shown`}
      </Button>
      <p role="status" className="min-w-0 grow basis-32 text-muted">
        {rows.length > 0 && `${rows.length.toLocaleString()} selected`}
        {rows.length > 0 && hiddenCount > 0 && ' · '}
        {hiddenCount > 0 && (
          <span className="text-warning-text">
            {`${hiddenCount.toLocaleString()} ticked but hidden ${hiddenBy} — not included`}
          </span>
        )}
      </p>
      <div className="flex flex-wrap gap-2">{children}</div>
    </div>
  );
}
