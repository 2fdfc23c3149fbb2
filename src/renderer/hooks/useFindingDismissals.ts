import { useMemo } from 'react';
import type { AuditFindingKind, FindingDismissal } from '../../shared/types/audits/findingDismissal';
import { useActionsInTurn } from './useAction';
import { useRequest } from './useRequest';

export interface FindingDismissals {
  /** Newest first. */
  dismissed: FindingDismissal[];
  /** A panel leaves these findings out. */
  dismissedIds: ReadonlySet<string>;
  /** Both answer whether it worked. */
  dismiss(findingId: string, subjectKind?: string, subjectRef?: string, reason?: string): Promise<boolean>;
  restore(findingId: string): Promise<boolean>;
  busy: boolean;
  refresh(): void;
  error: string | null;
}

const NONE: FindingDismissal[] = [];

/** The findings of one audit that the author has set aside. The audit itself goes on finding them. */
export function useFindingDismissals(findingKind: AuditFindingKind): FindingDismissals {
  const list = useRequest(() => taleweft.audit.listDismissedFindings(findingKind), [findingKind]);
  const rulings = useActionsInTurn((write: () => Promise<unknown>) => write().then(list.reload));
  const dismissed = list.data ?? NONE;
  return {
    dismissed,
    dismissedIds: useMemo(() => new Set(dismissed.map(({ findingId }) => findingId)), [dismissed]),
    dismiss: (findingId, subjectKind, subjectRef, reason) =>
      rulings.run(() => taleweft.audit.dismissFinding({ findingKind, findingId, subjectKind, subjectRef, reason })),
    restore: (findingId) => rulings.run(() => taleweft.audit.restoreFinding(findingKind, findingId)),
    busy: rulings.busy || list.loading,
    refresh: list.reload,
    // The error line says that nothing was changed, which isn't so when only the reading after a ruling failed.
    error: rulings.failure ?? (list.data === null ? list.failure : null),
  };
}
