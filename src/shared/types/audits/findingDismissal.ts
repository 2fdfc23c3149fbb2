export const AUDIT_FINDING_KINDS = [
  'temporal',
  'spatial',
  'traversal',
  'frame-continuity',
  'map',
  'graph',
  'draft',
  'exposure',
  'carrier',
  'carrier-proposal',
  'movement',
] as const;
export type AuditFindingKind = (typeof AUDIT_FINDING_KINDS)[number];

/** One key for both maps: a move that is marked on one is dismissed on the other. */
export const MOVEMENT_FINDING_KIND_BY_MAP = {
  globe: 'movement',
  'local-map': 'movement',
} as const satisfies Record<string, AuditFindingKind>;

/** The reason of a move that the author meant. */
export const INTENDED_REASON = 'intended';

/** The author's ruling that a finding doesn't matter. */
export interface FindingDismissal {
  id: string;
  findingKind: AuditFindingKind;
  findingId: string;
  reason: string;
  dismissedBy: string;
  createdAt: string;
}

export interface DismissalRequest extends Pick<FindingDismissal, 'findingKind' | 'findingId'> {
  reason?: string;
  /** Whom the finding names, so that the ruling follows a rename. */
  subjectKind?: string | null;
  subjectRef?: string | null;
}
