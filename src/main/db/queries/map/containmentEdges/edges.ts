import { randomUUID } from 'node:crypto';
import { and, eq, type SQL, sql } from 'drizzle-orm';
import type { MergeSubjectKind } from '../../../../../shared/types/identity/identity';
import type { ContainmentEdge, ContainmentPair } from '../../../../../shared/types/map/movement';
import { getDatabase, type SeriesDatabase, schema } from '../../../database';
import { perConnection } from '../../../perConnection';
import { countRows } from '../../common/countRows';
import { insertedRow } from '../../common/returnedRows';

/** What was said to be inside what. No name here has to exist. */

const { containmentEdges: edges, identityMerges } = schema;

export const DEFAULT_RELATION = 'within';
const WHOLE_STORY = { fromEventId: '', toEventId: '' };

/** Answers the edge's id. Saying it again over the same range changes only its relation. */
export const putEdge = (edge: Omit<ContainmentEdge, 'id' | 'createdAt'>): string =>
  insertedRow(
    getDatabase()
      .insert(edges)
      .values({ ...edge, id: `cont:${randomUUID()}` })
      .onConflictDoUpdate({
        target: [
          edges.childKind,
          edges.childRef,
          edges.parentKind,
          edges.parentRef,
          edges.fromEventId,
          edges.toEventId,
        ],
        set: { relation: edge.relation },
      })
      .returning({ id: edges.id }),
  ).id;

export const removeEdges = (where: SQL | undefined): { removed: number } => ({
  removed: getDatabase().delete(edges).where(where).run().changes,
});

/** For the whole story. */
export function assertContainment(input: ContainmentPair & { relation?: string | null; source: string }): void {
  putEdge({ ...input, ...WHOLE_STORY, relation: input.relation ?? DEFAULT_RELATION });
}

/** What was said of the pair for a range of scenes stays. */
export const retractContainment = (pair: ContainmentPair): { removed: number } =>
  removeEdges(
    and(
      eq(edges.childKind, pair.childKind),
      eq(edges.childRef, pair.childRef),
      eq(edges.parentKind, pair.parentKind),
      eq(edges.parentRef, pair.parentRef),
      eq(edges.fromEventId, ''),
      eq(edges.toEventId, ''),
    ),
  );

/** All that was said to hold a location, for whatever range. */
export const retractContainmentsOfLocation = (name: string): { removed: number } =>
  removeEdges(and(eq(edges.childKind, 'location'), eq(edges.childRef, name)));

export const countAssertedContainment = (): number => countRows(edges);

const mergesOfKind = perConnection((series: SeriesDatabase) =>
  series
    .select({
      place: sql<number>`rowid`,
      runId: identityMerges.runId,
      losingRef: identityMerges.losingRef,
      canonicalRef: identityMerges.canonicalRef,
      identityClass: identityMerges.identityClass,
      createdAt: identityMerges.createdAt,
    })
    .from(identityMerges)
    .where(and(eq(identityMerges.subjectKind, sql.placeholder('subjectKind')), eq(identityMerges.verdict, 'merge')))
    .orderBy(sql`rowid`)
    .prepare(),
);

/** Oldest first; `place` also tells the order among the kinds. A reading asks for them at every name. */
export const listMergeCanonicals = (subjectKind: MergeSubjectKind) => mergesOfKind(getDatabase()).all({ subjectKind });
