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
  const chosen = rows.filter((row) => isSelectable(row) && selected.has(row.ref));
  return { refs: chosen.length, scenes: chosen.reduce((sum, { eventCount }) => sum + eventCount, 0), strandedRows };
}
