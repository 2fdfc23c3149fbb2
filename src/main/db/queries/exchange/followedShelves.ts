/*
 * Lists, finds, adds and removes the shelves that the author follows. Rows that are read pass
 * through toShelf, which takes any kind other than https for a folder.
 */
import { randomUUID } from 'node:crypto';
import { asc, eq } from 'drizzle-orm';
import type { FollowedShelf, ShelfKind } from '../../../../shared/types/exchange/exchange';
import { getTypedRegistry } from '../../registry';
import { followedShelves } from '../../tables/registry';

// A shelf concerns the author and no single book, so the registry keeps it.

const toShelf = (row: typeof followedShelves.$inferSelect): FollowedShelf => ({
  ...row,
  kind: row.kind === 'https' ? 'https' : 'folder',
});

export function listFollowedShelves(): FollowedShelf[] {
  // The dates are ISO strings in UTC, so sorting them as text sorts them by time; the address
  // settles ties.
  const { addedAt, address } = followedShelves;
  return getTypedRegistry().select().from(followedShelves).orderBy(asc(addedAt), asc(address)).all().map(toShelf);
}

function getShelf(id: string): FollowedShelf | null {
  const row = getTypedRegistry().select().from(followedShelves).where(eq(followedShelves.id, id)).get();
  return row ? toShelf(row) : null;
}

/**
 * For callers that cannot go on without the shelf: a missing row becomes an error instead of null.
 */
export function requireShelf(id: string): FollowedShelf {
  const shelf = getShelf(id);
  if (!shelf) throw new Error('That shelf is no longer followed.');
  return shelf;
}

export function insertShelf(kind: ShelfKind, address: string): FollowedShelf {
  const shelf = { id: randomUUID(), address, kind, addedAt: new Date().toISOString() };
  getTypedRegistry().insert(followedShelves).values(shelf).run();
  return shelf;
}

/**
 * An unknown id deletes nothing and raises no error.
 */
export function unfollowShelf(id: string): void {
  getTypedRegistry().delete(followedShelves).where(eq(followedShelves.id, id)).run();
}
