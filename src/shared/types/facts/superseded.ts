import type { BibleActor, BibleSubjectKind, FactConfidence, FactOrigin } from './bible';
import type { QuotedPassage } from './facts';

interface SupersededEvidence extends QuotedPassage {
  id: string;
  recordId: string;
  createdAt: string;
}

/** A value that an edit replaced. Without an origin the field had no fact, and nothing is known of the value's source. */
export interface SupersededRecord {
  id: string;
  subjectKind: BibleSubjectKind;
  subjectRef: string;
  field: string;
  supersededValue: string;
  origin: FactOrigin | null;
  confidence: FactConfidence | null;
  reasoning: string | null;
  ratified: boolean | null;
  inCanon: boolean | null;
  sourceFactId: string | null;
  supersededAt: string;
  supersededBy: BibleActor;
  evidence: SupersededEvidence[];
  context: SupersededEvidence[];
  createdAt: string;
}

/** The last record of a page; the next page begins after it. */
interface SupersededCursor {
  supersededAt: string;
  id: string;
}

export interface SupersededFilter {
  query?: string;
  subjectKind?: string;
  subjectRef?: string;
  field?: string;
  cursor?: SupersededCursor | null;
}

/** What the pickers offer: everything that the text search reaches, whatever is picked. */
interface SupersededRosters {
  byKind: Record<string, number>;
  bySubject: Record<string, number>;
  byField: Record<string, number>;
}

export interface SupersededPage extends SupersededRosters {
  records: SupersededRecord[];
  total: number;
  nextCursor: SupersededCursor | null;
}

export interface SupersededForSubject {
  subjectKind: string;
  subjectRef: string;
  records: SupersededRecord[];
  fieldsWithHistory: number;
}

export interface EarlierValuesView extends SupersededForSubject {
  /** The ids of those that the record shows all the same. */
  standing: string[];
}

export interface RetconLedgerFilter extends SupersededFilter {
  /** 200 when absent; 0 counts only, a negative number lists everything. */
  limit?: number;
}

export interface RetconLedgerRow
  extends Pick<
    SupersededRecord,
    'subjectKind' | 'subjectRef' | 'field' | 'supersededValue' | 'supersededAt' | 'supersededBy' | 'origin' | 'inCanon'
  > {
  recordId: string;
  /** What the field holds now; null when there is no such record or field to read. */
  currentValue: string | null;
  /** Whether the value was canon that somebody else wrote; null when its source isn't known. */
  wasImportedCanon: boolean | null;
  evidenceCount: number;
  contextCount: number;
}

export interface RetconLedger extends SupersededRosters {
  rows: RetconLedgerRow[];
  total: number;
  displayed: number;
  nextCursor: SupersededCursor | null;
  filter: RetconLedgerFilter;
}
