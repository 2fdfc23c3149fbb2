/*
 * Defines the record that the dry run measures and the live run applies, and renders it as a
 * Markdown table for reading. A row joins one place as it was measured to the actions planned for
 * it, and the rendering sets beside them where that place stands in a later snapshot. The ledger
 * is saved as JSON between the two runs, so it has to stay plain data.
 */
import type { MeasuredPlace } from '../../../../../shared/audits/applyDrift';
import { tableRow } from '../../../kit/realSeries';
import { type FranceAnchor, type Position, pointText, type Snapshots } from '../placeSnapshots';

export type Action =
  { kind: 'clear' | 'leave-maps' } | ({ kind: 'retype-on-france' } & Position) | { kind: 'board'; vessel: string };

export interface LedgerRow {
  /**
   * Its id, not its name, is what the writers and the read-back find the place by.
   */
  before: MeasuredPlace;
  actions: Action[];
  ruling: string;
  /** A note to the author. */
  flag?: string;
}

export interface Ledger {
  series: string;
  measuredAt: string;
  franceAnchorBefore: FranceAnchor;
  vessel: string;
  /** One at most for a place. */
  rows: LedgerRow[];
}

export const does = ({ actions }: LedgerRow, kind: Action['kind']): boolean => actions.some((one) => one.kind === kind);

function describe(action: Action): string {
  if (action.kind === 'retype-on-france') return `drop on the France map at ${action.lat}, ${action.lon}`;
  if (action.kind === 'board') return `aboard ${action.vessel}`;
  return { clear: 'Clear position', 'leave-maps': 'leave the France map' }[action.kind] ?? action.kind;
}

/**
 * A derived position has no confirmed state; others read like `manual, provisional`.
 */
const sourceText = ({ positionSource, uncertain }: MeasuredPlace): string =>
  positionSource === 'derived' ? positionSource : `${positionSource}, ${uncertain ? 'provisional' : 'confirmed'}`;

export function ledgerMarkdown(
  { series, measuredAt, franceAnchorBefore: anchor, rows }: Ledger,
  after: Snapshots,
): string {
  function rowLine({ before, actions, flag = '' }: LedgerRow, index: number): string {
    // Undefined when the later snapshot no longer holds the place, which the table shows as
    // (gone).
    const now = after.get(before.id);
    return tableRow([
      ...[index + 1, before.name, pointText(before), sourceText(before), before.overlay ? 'yes' : ''],
      ...[actions.map(describe).join(' → '), now ? `${pointText(now)} · ${now.positionSource}` : '(gone)', flag],
    ]);
  }
  return [
    `# 68-03 ledger — ${series}, measured ${measuredAt}`,
    '',
    `France anchor before: tx ${anchor.anchorTx} · ty ${anchor.anchorTy} · scale ${anchor.anchorScale} · rot ${anchor.anchorRotationDeg}°`,
    '',
    '| # | on screen | before | source | overlay | does | after (measured on a copy) | flag |',
    '|---:|---|---|---|---|---|---|---|',
    ...rows.map(rowLine),
    '',
  ].join('\n');
}
