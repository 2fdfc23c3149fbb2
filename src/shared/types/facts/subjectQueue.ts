import type { BibleSubjectKind } from './bible';

export interface SubjectQueueFilter {
  kind?: BibleSubjectKind;
  /** All when absent. */
  canonState?: 'proposal' | 'canon' | 'all';
  /** A part of the name. */
  query?: string;
}

/** A record and its standing, with enough of it to judge by. */
export interface SubjectQueueRow {
  id: string;
  kind: BibleSubjectKind;
  name: string;
  inCanon: boolean;
  canonSetAt: string | null;
  canonSetBy: string | null;
  createdAt: string;
  factCount: number;
  filledFieldCount: number;
  preview: string;
}

/** The counts and ids cover every match; the rows stop at the display cap. */
export interface SubjectQueue {
  filter: SubjectQueueFilter;
  totalMatching: number;
  matchedIds: string[];
  rows: SubjectQueueRow[];
  displayCap: number;
  byKind: Partial<Record<BibleSubjectKind, number>>;
  nonCanonicalCount: number;
  /** Every kind that there is, whatever the filter. */
  kinds: BibleSubjectKind[];
}
