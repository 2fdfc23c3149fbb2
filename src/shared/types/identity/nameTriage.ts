import type { MergeSubjectKind } from './identity';

/** The names that the author still has to sort out. A shape ranks a name and decides nothing. */

export const TRIAGE_KINDS = ['character', 'location'] as const satisfies readonly MergeSubjectKind[];
export type TriageKind = (typeof TRIAGE_KINDS)[number];

/** "Ada (Mara)", "Ada (as narrator)" and "Ada, Mara, Tom". */
export const NAME_SHAPES = ['parenthetical', 'qualified', 'comma-list'] as const;
type NameShape = (typeof NAME_SHAPES)[number];

/** A name that story events use and that has no record. */
export interface UnrowedRef {
  ref: string;
  /** How many events name it. */
  stamps: number;
  shape: NameShape | null;
  /** What stands in the final parentheses, and whether a record of the same kind has that name. */
  inner: string;
  innerIsKnown: boolean;
}

/** A record whose name may not be one person or place. */
export interface SuspectName extends UnrowedRef {
  shape: NameShape;
  /** How many columns of the record say something. */
  filled: number;
}

export type TriageEntry =
  ({ population: 'unrowed'; filled: number } & UnrowedRef) | ({ population: 'row' } & SuspectName);

export type TriageCounts = Record<TriageKind, number>;
