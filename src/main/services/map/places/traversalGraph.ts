import { orderedPair } from '../../../../shared/records/variantGroups';
import type { Connection, TraversalEdge, TraversalSubjectKind } from '../../../../shared/types/map/map';
import { deleteTraversalEdge, getTraversalEdge, upsertTraversalEdge } from '../../../db/queries/map/traversalEdges';

/** That one can get from here to there directly. What the passage is like, one-way or locked, the author says in words. */

export {
  listTraversalEdges as listConnections,
  listTraversalEdgesFor as listConnectionsFor,
} from '../../../db/queries/map/traversalEdges';

const canonicalTraversalPair = (a: string, b: string) => orderedPair(a.trim(), b.trim());

export function connect({ subjectKind, connectionKind = '', note = '', ...ends }: Connection): TraversalEdge {
  const [refA, refB] = canonicalTraversalPair(ends.refA, ends.refB);
  if (refA === '') throw new Error('traversal: both endpoints are required');
  if (refA === refB) throw new Error('traversal: a subject cannot connect to itself');
  return upsertTraversalEdge({ subjectKind, refA, refB, connectionKind: connectionKind.trim(), note: note.trim() });
}

export const disconnect = (kind: TraversalSubjectKind, refA: string, refB: string): boolean =>
  deleteTraversalEdge(kind, ...canonicalTraversalPair(refA, refB));

export const getConnection = (kind: TraversalSubjectKind, refA: string, refB: string): TraversalEdge | null =>
  getTraversalEdge(kind, ...canonicalTraversalPair(refA, refB));
