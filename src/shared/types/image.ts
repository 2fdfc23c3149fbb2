/** What History keeps of a picture. */
export interface SavedImage {
  fileName: string;
  caption: string;
  sourceNote: string;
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
