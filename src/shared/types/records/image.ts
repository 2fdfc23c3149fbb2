interface PictureWords {
  caption: string;
  sourceNote: string;
}

/** What History keeps of a picture. */
export interface SavedImage extends PictureWords {
  fileName: string;
}

/** A picture of a character, a location or a prop; the first in order is its face. */
export interface EntityImage extends SavedImage {
  id: string;
  kind: string;
  ref: string;
  /** Empty where there is none. */
  thumbName: string;
  sortIndex: number;
  addedBy: string;
  createdAt: string;
}

/** The pictures an editor sends with its Save, in their order: kept ones by their id, staged ones by their file. */
export interface ImageEdits {
  items: (PictureWords & ({ id: string } | { fileName: string }))[];
}

/** A picture as a page shows it, with the addresses of its file and of the small copy. */
export interface ImageView extends Omit<EntityImage, 'fileName' | 'thumbName'> {
  url: string;
  thumbUrl: string;
}

/** A picture file that was not taken, and the reason as a sentence. */
export interface RefusedImage {
  name: string;
  why: string;
}

export interface StagedImage {
  fileName: string;
  url: string;
  thumbUrl: string;
}
