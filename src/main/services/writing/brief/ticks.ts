import { type BriefSelectionRef, selectedRefsOfKind } from '../../../../shared/records/briefSelection';
import type { ListKind } from '../../../../shared/records/knowledgeSidebar';
import type { BriefCollected, BriefOptions, BriefSelectionNotice } from '../../../../shared/types/writing/brief';

export interface NarrowedRefs {
  narrowed: boolean;
  refs: string[];
  derivedCount: number;
  droppedFromDerived: number;
  beyondDerived: number;
}

/** The ticks of a kind take the place of what was derived for it; ticks of other kinds change nothing. */
export function narrowRefsOfKind(
  derived: readonly string[],
  selection: readonly BriefSelectionRef[],
  kind: ListKind,
): NarrowedRefs {
  const refs = selectedRefsOfKind(selection, kind);
  if (refs.length === 0) {
    return { narrowed: false, refs: [...derived], derivedCount: 0, droppedFromDerived: 0, beyondDerived: 0 };
  }
  const isDerived = new Set(derived);
  const shared = refs.filter((ref) => isDerived.has(ref)).length;
  return {
    narrowed: true,
    refs,
    derivedCount: derived.length,
    droppedFromDerived: derived.length - shared,
    beyondDerived: refs.length - shared,
  };
}

export interface TickedRefs {
  carried: string[];
  /** Null where the kind has no tick. */
  notice: BriefSelectionNotice | null;
}

/** What the brief carries of a kind. A tick without a record isn't carried, and the notice names it. */
export function applyTicks(
  kind: ListKind,
  derived: readonly string[],
  { selection, explicitOnly }: Pick<BriefOptions, 'selection' | 'explicitOnly'>,
  records: ReadonlyMap<string, unknown>,
): TickedRefs {
  const { narrowed, refs, ...counts } = narrowRefsOfKind(derived, selection, kind);
  if (!narrowed) return { carried: explicitOnly ? [] : refs, notice: null };
  return {
    carried: refs.filter((ref) => records.has(ref)),
    notice: {
      kind,
      chosen: refs.length,
      derived: counts.derivedCount,
      excluded: counts.droppedFromDerived,
      beyondDerived: counts.beyondDerived,
      unresolved: refs.filter((ref) => !records.has(ref)),
    },
  };
}

/** The lists from which the author ticks. */
export function collectedLists(
  derived: readonly string[],
  { carried, notice }: TickedRefs,
  labelOf: (ref: string) => string = (ref) => ref,
): Pick<BriefCollected, 'derived' | 'final' | 'replaced'> {
  const itemOf = (ref: string) => ({ ref, label: labelOf(ref) });
  const isCarried = new Set(carried);
  return {
    derived: derived.map(itemOf),
    final: carried.map((ref) => ({ ...itemOf(ref), ticked: notice !== null })),
    replaced: derived.filter((ref) => !isCarried.has(ref)).map(itemOf),
  };
}
