import type { ListKind } from './knowledgeSidebar';

/** One record ticked for the brief: by its name, a draft by its file name, an event by its id. */
export interface BriefSelectionRef {
  kind: ListKind;
  ref: string;
}

type Selection = readonly BriefSelectionRef[];

/** Ticks that stay keep their place and new ones follow. Where nothing changes, the answer is the very same list. */
export function withKindSelected(selection: Selection, kind: ListKind, refs: Iterable<string>): Selection {
  const toAdd = new Set(refs);
  const ticks = selection.filter((tick) => tick.kind !== kind || toAdd.delete(tick.ref));
  if (ticks.length === selection.length && toAdd.size === 0) return selection;
  return [...ticks, ...[...toAdd].map((ref) => ({ kind, ref }))];
}

/** Ticks are kept by name, so they follow a rename or a merge; with no name to go to they end with their record. */
export function withTicksMoved(
  selection: Selection,
  kind: ListKind,
  from: readonly string[],
  to: string | null,
): Selection {
  const isLeaving = (tick: BriefSelectionRef) => tick.kind === kind && tick.ref !== to && from.includes(tick.ref);
  const firstTick = selection.find(isLeaving);
  if (!firstTick) return selection;
  const staysTicked = to !== null && !selection.some((tick) => tick.kind === kind && tick.ref === to);
  return selection.flatMap((tick) => {
    if (!isLeaving(tick)) return [tick];
    return tick === firstTick && staysTicked ? [{ kind, ref: to }] : [];
  });
}

/** Each once, in the order in which they were ticked. */
export const selectedRefsOfKind = (selection: Selection, kind: ListKind): string[] => [
  ...new Set(selection.filter((tick) => tick.kind === kind).map(({ ref }) => ref)),
];
