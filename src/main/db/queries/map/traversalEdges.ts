import { eq } from 'drizzle-orm';
import type { TraversalSubjectKind } from '../../../../shared/types/map';
import { getDatabase, schema } from '../../database';

const { traversalEdges } = schema;

/** The passages between subjects of one kind; each stands once, for both directions. */
export const listTraversalEdges = (subjectKind: TraversalSubjectKind) =>
  getDatabase()
    .select()
    .from(traversalEdges)
    .where(eq(traversalEdges.subjectKind, subjectKind))
    .orderBy(traversalEdges.refA, traversalEdges.refB)
    .all();
