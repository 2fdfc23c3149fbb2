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

const isSame = (one: PictureEntry, other?: PictureEntry): boolean =>
  one.key === other?.key && one.caption === other.caption && one.sourceNote === other.sourceNote;

/** What a Save sends of the pictures: nothing when they are as they were stored. One that is left out is deleted. */
export function imageEditsOf(shown: readonly PictureEntry[], stored: readonly PictureEntry[]): ImageEdits | undefined {
  if (shown.length === stored.length && shown.every((entry, at) => isSame(entry, stored[at]))) return undefined;
  return {
    items: shown.map(({ id, fileName = '', caption, sourceNote }) =>
      id === undefined ? { fileName, caption, sourceNote } : { id, caption, sourceNote },
    ),
  };
}
