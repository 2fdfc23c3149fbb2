import { and, eq, getTableColumns, max, type SQL } from 'drizzle-orm';
import type { EntityImage, SavedImage } from '../../../shared/types/image';
import { getDatabase, schema } from '../database';
import { countRows } from './countRows';

const { entityImages } = schema;
const { updatedAt, ...columns } = getTableColumns(entityImages);

/** A picture to add; without a place in the order it becomes the record's last. */
export type NewEntityImage = Omit<EntityImage, 'id' | 'createdAt' | 'sortIndex'> & { sortIndex?: number };

const isOf = (kind: string, ref: string) => and(eq(entityImages.kind, kind), eq(entityImages.ref, ref));

const imageOf = (stored: EntityImage): EntityImage => ({ ...stored, addedBy: stored.addedBy || 'human' });

/** Pictures in the order in which each record shows its own. */
const imagesWhere = (where?: SQL): EntityImage[] =>
  getDatabase()
    .select(columns)
    .from(entityImages)
    .where(where)
    .orderBy(entityImages.sortIndex, entityImages.createdAt, entityImages.id)
    .all()
    .map(imageOf);

/** The record's pictures; the first is its face. */
export const listEntityImages = (kind: string, ref: string): EntityImage[] => imagesWhere(isOf(kind, ref));
export const listImagesOfKind = (kind: string): EntityImage[] => imagesWhere(eq(entityImages.kind, kind));

export const primaryImageFor = (kind: string, ref: string): EntityImage | null =>
  listEntityImages(kind, ref)[0] ?? null;

export const savedImageOf = ({ fileName, caption, sourceNote }: EntityImage): SavedImage => ({
  fileName,
  caption,
  sourceNote,
});

export const savedImagesOf = (kind: string, ref: string): SavedImage[] => listEntityImages(kind, ref).map(savedImageOf);

export function getEntityImage(id: string): EntityImage | null {
  const stored = getDatabase().select(columns).from(entityImages).where(eq(entityImages.id, id)).get();
  return stored ? imageOf(stored) : null;
}

export function insertEntityImage({ sortIndex, ...image }: NewEntityImage): EntityImage {
  const last = getDatabase()
    .select({ sortIndex: max(entityImages.sortIndex) })
    .from(entityImages)
    .where(isOf(image.kind, image.ref))
    .get()?.sortIndex;
  const now = new Date().toISOString();
  const place = sortIndex ?? (last ?? -1) + 1;
  return getDatabase()
    .insert(entityImages)
    .values({ ...image, sortIndex: place, createdAt: now, updatedAt: now })
    .returning(columns)
    .get();
}

/** Changes what is given of a picture's place and words. */
export function updateEntityImage(
  id: string,
  given: Partial<Pick<EntityImage, 'sortIndex' | 'caption' | 'sourceNote'>>,
): void {
  getDatabase()
    .update(entityImages)
    .set({ ...given, updatedAt: new Date().toISOString() })
    .where(eq(entityImages.id, id))
    .run();
}

export const setImageOrder = (id: string, sortIndex: number): void => updateEntityImage(id, { sortIndex });
export const updateImageText = (id: string, given: Partial<Pick<EntityImage, 'caption' | 'sourceNote'>>): void =>
  updateEntityImage(id, given);

/** Forgets that the record shows the picture. Its file stays: others may show it, and History may bring it back. */
export function deleteEntityImage(id: string): void {
  getDatabase().delete(entityImages).where(eq(entityImages.id, id)).run();
}

export const isImageFileShown = (fileName: string): boolean =>
  countRows(entityImages, eq(entityImages.fileName, fileName)) > 0;
