import { and, eq } from 'drizzle-orm';
import type { LocationContainment } from '../../../../shared/types/records/records';
import { getDatabase, schema } from '../../database';

const { locationContainments } = schema;
const { childRef, parentRef, status } = locationContainments;
const select = () => getDatabase().select({ childRef, parentRef, status }).from(locationContainments);

export function upsertLocationContainment(containment: LocationContainment): void {
  const values = { status: containment.status || 'within', updatedAt: new Date().toISOString() };
  getDatabase()
    .insert(locationContainments)
    .values({ ...containment, ...values })
    .onConflictDoUpdate({ target: [childRef, parentRef], set: values })
    .run();
}

export const getLocationContainment = (child: string, parent: string): LocationContainment | null =>
  select()
    .where(and(eq(childRef, child), eq(parentRef, parent)))
    .get() ?? null;

export const listLocationContainments = (): LocationContainment[] => select().all();

export function deleteAllLocationContainments(): void {
  getDatabase().delete(locationContainments).run();
}
