import { counted } from '../../common/counted';

/** Choosing several of the places that scenes name, to connect them to the map at once. */

export interface LinkableRef {
  ref: string;
  /** How many scenes and events name it. */
  eventCount: number;
  /** The place that it is connected to already. */
  linkedTo?: string | null;
}

export interface RefBatchSummary {
  refs: number;
  scenes: number;
  strandedRows: number;
}

export const isSelectable = ({ linkedTo }: LinkableRef): boolean => linkedTo === null || linkedTo === undefined;

export const selectAllVisible = (rows: readonly LinkableRef[]): Set<string> =>
  new Set(rows.filter(isSelectable).map(({ ref }) => ref));

/** What of a selection can still be acted on in the rows that are shown. */
export const pruneSelection = (selected: ReadonlySet<string>, rows: readonly LinkableRef[]): Set<string> =>
  new Set([...selectAllVisible(rows)].filter((ref) => selected.has(ref)));

export function summariseBatch(
  selected: ReadonlySet<string>,
  rows: readonly LinkableRef[],
  strandedRows: number,
): RefBatchSummary {
  const refs = rows.filter((row) => isSelectable(row) && selected.has(row.ref));
  return { refs: refs.length, scenes: refs.reduce((sum, { eventCount }) => sum + eventCount, 0), strandedRows };
}

/** With Shift, the whole range from the anchor goes the way that the clicked row goes. `rows` are those shown. */
export function toggleRef(
  selected: ReadonlySet<string>,
  rows: readonly LinkableRef[],
  index: number,
  shiftKey: boolean,
  anchorIndex: number | null,
): { selected: Set<string>; anchorIndex: number | null } {
  const next = new Set(selected);
  const clicked = rows[index];
  if (!clicked || !isSelectable(clicked)) return { selected: next, anchorIndex };
  const from = shiftKey ? (anchorIndex ?? index) : index;
  for (const ref of selectAllVisible(rows.slice(Math.min(from, index), Math.max(from, index) + 1))) {
    if (selected.has(clicked.ref)) next.delete(ref);
    else next.add(ref);
  }
  return { selected: next, anchorIndex: index };
}

export const batchHead = (refs: number, placeName: string): string =>
  `Point ${counted(refs, 'sentence')} at “${placeName}”.`;

export function confirmSentence(summary: RefBatchSummary, placeName: string, targetPositioned: boolean): string {
  if (summary.refs === 0) return 'Nothing is selected.';
  const rows = counted(summary.strandedRows, 'row');
  const consequence = targetPositioned
    ? `This clears ${rows} from the Movers list.`
    : `“${placeName}” is not on the map yet, so those ${rows} stay on the Movers list until you place it — then they clear.`;
  return `${batchHead(summary.refs, placeName)} ${consequence}`;
}
