import { and, eq, or, type SQL } from 'drizzle-orm';
import type { Connection, TraversalEdge, TraversalSubjectKind } from '../../../../shared/types/map/map';
import { getDatabase, schema } from '../../database';
import { insertedRow } from '../common/returnedRows';

/** The passages between subjects of one kind. Each stands once, for both directions: pairs come in their order. */

const { traversalEdges: edges } = schema;

const isPair = (refA: string, refB: string) => and(eq(edges.refA, refA), eq(edges.refB, refB));
const isOf = (subjectKind: TraversalSubjectKind, more?: SQL) => and(eq(edges.subjectKind, subjectKind), more);

const listWhere = (where: SQL | undefined): TraversalEdge[] =>
  getDatabase().select().from(edges).where(where).orderBy(edges.refA, edges.refB).all();

export const listTraversalEdges = (kind: TraversalSubjectKind): TraversalEdge[] => listWhere(isOf(kind));

export const listTraversalEdgesFor = (kind: TraversalSubjectKind, ref: string): TraversalEdge[] =>
  listWhere(isOf(kind, or(eq(edges.refA, ref), eq(edges.refB, ref))));

export const getTraversalEdge = (kind: TraversalSubjectKind, refA: string, refB: string): TraversalEdge | null =>
  listWhere(isOf(kind, isPair(refA, refB)))[0] ?? null;

export const upsertTraversalEdge = ({
  subjectKind,
  refA,
  refB,
  connectionKind,
  note,
}: Required<Connection>): TraversalEdge =>
  insertedRow(
    getDatabase()
      .insert(edges)
      .values({ subjectKind, refA, refB, connectionKind, note })
      .onConflictDoUpdate({
        target: [edges.subjectKind, edges.refA, edges.refB],
        set: { connectionKind, note, updatedAt: new Date().toISOString() },
      })
      .returning(),
  );

export const deleteTraversalEdge = (kind: TraversalSubjectKind, refA: string, refB: string): boolean =>
  getDatabase()
    .delete(edges)
    .where(isOf(kind, isPair(refA, refB)))
    .run().changes > 0;
