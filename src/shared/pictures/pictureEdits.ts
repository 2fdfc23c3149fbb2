import type { ImageEdits } from '../types/records/image';

/** A picture as an editor holds it until its Save. */
export interface PictureEntry {
  /** A stored picture's id, or "staged-" and a number. */
  key: string;
  /** Only a stored picture has one. */
  id?: string;
  /** Only an added picture has one. */
  fileName?: string;
  thumbUrl: string;
  caption: string;
  sourceNote: string;
  addedBy: string;
}

const isSame = (entry: PictureEntry, otherEntry?: PictureEntry): boolean =>
  entry.key === otherEntry?.key && entry.caption === otherEntry.caption && entry.sourceNote === otherEntry.sourceNote;

/** What a Save sends of the pictures: nothing when they are as they were stored. One that is left out is deleted. */
export function imageEditsOf(entries: readonly PictureEntry[], rows: readonly PictureEntry[]): ImageEdits | undefined {
  if (entries.length === rows.length && entries.every((entry, at) => isSame(entry, rows[at]))) return undefined;
  return {
    items: entries.map(({ id, fileName = '', caption, sourceNote }) =>
      id === undefined ? { fileName, caption, sourceNote } : { id, caption, sourceNote },
    ),
  };
}
