import { and, eq, getTableColumns, max, type Placeholder, sql } from 'drizzle-orm';
import type { EntityImage, SavedImage } from '../../../../shared/types/records/image';
import { getDatabase, type SeriesDatabase, schema } from '../../database';
import { perConnection } from '../../perConnection';
import { countRows } from '../common/countRows';
import { insertedRow } from '../common/returnedRows';

const { entityImages } = schema;
const { updatedAt, ...columns } = getTableColumns(entityImages);

/** A picture to add; without a place in the order it becomes the record's last. */
type NewEntityImage = Omit<EntityImage, 'id' | 'createdAt' | 'sortIndex'> & { sortIndex?: number };

const isOf = (kind: string | Placeholder, ref: string | Placeholder) =>
  and(eq(entityImages.kind, kind), eq(entityImages.ref, ref));

const imageOf = (stored: EntityImage): EntityImage => ({ ...stored, addedBy: stored.addedBy || 'human' });

/** The order in which a record shows its pictures. */
export const IMAGE_ORDER = [entityImages.sortIndex, entityImages.createdAt, entityImages.id];

const imagesOf = perConnection((series: SeriesDatabase) =>
  series
    .select(columns)
    .from(entityImages)
    .where(isOf(sql.placeholder('kind'), sql.placeholder('ref')))
    .orderBy(...IMAGE_ORDER)
    .prepare(),
);

/** The record's pictures; the first is its face. */
export const listEntityImages = (kind: string, ref: string): EntityImage[] =>
  imagesOf(getDatabase()).all({ kind, ref }).map(imageOf);

export const primaryImageFor = (kind: string, ref: string): EntityImage | null =>
  listEntityImages(kind, ref)[0] ?? null;

export const savedImageOf = ({ fileName, caption, sourceNote }: EntityImage): SavedImage => ({
  fileName,
  caption,
  sourceNote,
});

export const savedImagesOf = (kind: string, ref: string): SavedImage[] => listEntityImages(kind, ref).map(savedImageOf);

export function getEntityImage(id: string): EntityImage | null {
  const row = getDatabase().select(columns).from(entityImages).where(eq(entityImages.id, id)).get();
  return row ? imageOf(row) : null;
}

export function insertEntityImage({ sortIndex, ...image }: NewEntityImage): EntityImage {
  const lastIndex = getDatabase()
    .select({ sortIndex: max(entityImages.sortIndex) })
    .from(entityImages)
    .where(isOf(image.kind, image.ref))
    .get()?.sortIndex;
  const time = new Date().toISOString();
  const place = sortIndex ?? (lastIndex ?? -1) + 1;
  return insertedRow(
    getDatabase()
      .insert(entityImages)
      .values({ ...image, sortIndex: place, createdAt: time, updatedAt: time })
      .returning(columns),
  );
}

/** Changes what is given of a picture's place and words. */
export function updateEntityImage(
  id: string,
  changes: Partial<Pick<EntityImage, 'sortIndex' | 'caption' | 'sourceNote'>>,
): void {
  getDatabase()
    .update(entityImages)
    .set({ ...changes, updatedAt: new Date().toISOString() })
    .where(eq(entityImages.id, id))
    .run();
}

export const setImageOrder = (id: string, sortIndex: number): void => updateEntityImage(id, { sortIndex });
export const updateImageText = (id: string, changes: Partial<Pick<EntityImage, 'caption' | 'sourceNote'>>): void =>
  updateEntityImage(id, changes);

/** Forgets that the record shows the picture. Its file stays: others may show it, and History may bring it back. */
export function deleteEntityImage(id: string): void {
  getDatabase().delete(entityImages).where(eq(entityImages.id, id)).run();
}

export const isImageFileShown = (fileName: string): boolean =>
  countRows(entityImages, eq(entityImages.fileName, fileName)) > 0;
