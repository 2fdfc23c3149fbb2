import { auditPassages } from '../../../shared/audits/traversalAudit';
import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import type { TraversalAuditResult } from '../../../shared/types/audits/audit';
import { listTraversalEdges } from '../../db/queries/map/traversalEdges';
import { presencesIn, readBook } from '../map/movement/movementGraph';
import { finishInSlices } from '../tasks/inSlices';
import { loadVariantAxes } from './variantAxes';

function* ofPassages(
  book = readBook(),
  passages = listTraversalEdges('location'),
  axes = loadVariantAxes(),
): Steps<TraversalAuditResult> {
  const { presences } = yield* presencesIn(book);
  return yield* auditPassages(presences, passages, axes);
}

export const assembleTraversalAudit = (): TraversalAuditResult => finishAtOnce(ofPassages());
export const assembleTraversalAuditInSlices = (): Promise<TraversalAuditResult> => finishInSlices(ofPassages());
