/*
 * Gathers the state and the open findings of the globe's audits into one list of sections. Three
 * of them are judged from what `useMapData` has read; the traversal audit is requested here, once
 * the spatial audit has answered or loading has failed. Dismissals come from one board per kind,
 * and they lower the counts of the sections that have a board.
 */
import { AUDIT_LOADING, type AuditFetchState } from '../../../shared/audits/auditFetchState';
import { liveFindings, spatialBoardCounts } from '../../../shared/audits/boardCounts';
import type { AuditSection } from '../../../shared/map/worklists/mapAudit';
import type { TraversalAuditResult } from '../../../shared/types/audits/audit';
import { MOVEMENT_FINDING_KIND_BY_MAP } from '../../../shared/types/audits/findingDismissal';
import { useFindingDismissals } from '../../hooks/useFindingDismissals';
import { type Request, useRequest } from '../../hooks/useRequest';
import type { MapData } from './useMapData';

export type AuditSectionId = 'structure' | 'continuity' | 'traversal' | 'carriers';

/**
 * Loading is tested first, so a retry shows as loading and not as the old failure. No data without
 * a failure, as when the request wasn't due, counts as loading too.
 */
function fetchStateOf<Audit>({ loading, failure, data }: Request<Audit | null>): AuditFetchState<Audit> {
  if (loading) return AUDIT_LOADING;
  if (failure) return { status: 'failed', message: failure };
  return data ? { status: 'ready', audit: data } : AUDIT_LOADING;
}

const onceRead = (model: unknown) => (model ? 'ready' : 'loading');
/**
 * Without a single judged move, zero findings would read as a good result, so the state says
 * 'unjudged' instead.
 */
const onceJudged = (moves: number) => (moves > 0 ? 'ready' : 'unjudged');

/** The four audits of the globe. The column's index, its headline and the tab's badge are all made of `auditSections`. */
export function useAudits({ data, spatialAudit, movement, error }: MapData) {
  const boards = {
    continuity: useFindingDismissals(MOVEMENT_FINDING_KIND_BY_MAP.globe),
    traversal: useFindingDismissals('traversal'),
    carriers: useFindingDismissals('carrier'),
  };
  // It judges the same moves as the spatial audit, and so follows that.
  const isDue = spatialAudit !== null || error !== null;
  // With `spatialAudit` among the dependencies, a new spatial audit asks for this one again.
  const traversal = useRequest(async () => (isDue ? taleweft.map.traversalAudit() : null), [], [spatialAudit, isDue]);
  const traversalAudit: AuditFetchState<TraversalAuditResult> = fetchStateOf(traversal);

  // 3 unpositioned, 2 uncertain and 1 dangling relation give 6. Null until the data is read.
  const gaps = data && data.audit.unpositionedCount + data.audit.uncertainCount + data.audit.danglingRelations.length;
  const continuity = spatialAudit && spatialBoardCounts(spatialAudit, boards.continuity.dismissedIds).counted;
  // Only unreachable moves count in the section. Findings of other kinds still reach the panel
  // through `traversalAudit`.
  const unreachable = liveFindings(traversal.data?.findings, boards.traversal.dismissedIds).filter(
    ({ kind }) => kind === 'unreachable-move',
  );
  const carriers = liveFindings(movement?.carrierFindings, boards.carriers.dismissedIds);
  const onGlobe = spatialAudit ? onceJudged(spatialAudit.legsMeasured) : 'loading';
  // Loading and failed pass through as they are; just a ready audit is asked how many moves it
  // judged.
  const onFoot =
    traversalAudit.status === 'ready' ? onceJudged(traversalAudit.audit.reach.legsJudged) : traversalAudit.status;
  const auditSections: AuditSection<AuditSectionId>[] = [
    { id: 'structure', label: 'Structure', findings: gaps, state: onceRead(data) },
    { id: 'continuity', label: 'Continuity', findings: continuity, state: onGlobe },
    { id: 'traversal', label: 'Traversal', findings: unreachable.length, state: onFoot },
    { id: 'carriers', label: 'Carriers', findings: carriers.length, state: onceRead(movement) },
  ];
  return { auditSections, boards, continuity, traversalAudit, recheckTraversal: traversal.reload };
}
