import { auditPassages } from '../../../shared/audits/traversalAudit';
import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import type { TraversalAuditResult } from '../../../shared/types/audits/audit';
import { listTraversalEdges } from '../../db/queries/map/traversalEdges';
import { mergedLocations, presencesIn, readBook } from '../map/movement/movementGraph';
import { finishInSlices } from '../tasks/inSlices';
import { readEventsInSlices } from '../tasks/readEventsInSlices';
import { loadVariantAxes } from './variantAxes';

/** All at one moment: the series may change while the rest is worked out. */
const readPassages = () => ({
  book: readBook(),
  passages: listTraversalEdges('location'),
  axes: loadVariantAxes(),
  merges: mergedLocations(),
});

function* ofPassages({ book, passages, axes, merges }: ReturnType<typeof readPassages>): Steps<TraversalAuditResult> {
  const { presences } = yield* presencesIn(book);
  return yield* auditPassages(presences, passages, axes, merges);
}

export const assembleTraversalAudit = (): TraversalAuditResult => finishAtOnce(ofPassages(readPassages()));
export const assembleTraversalAuditInSlices = async (): Promise<TraversalAuditResult> =>
  finishInSlices(ofPassages(await readEventsInSlices(readPassages)));
