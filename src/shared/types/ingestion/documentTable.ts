/** A table found in a source document, with the author's version beside the captured one. */
export interface DocumentTable {
  id: string;
  documentId: string;
  /** From 0, in the order of the document. */
  ordinal: number;
  /** Code points of the document's content; the span between them is `markdown`. */
  charStart: number;
  charEnd: number;
  /** `markdown`, or `html` when the table was converted at intake. */
  sourceFormat: string;
  /** The headings above it: "Reference > Vehicles". */
  headerPath: string;
  caption: string;
  /** As captured; never changed. */
  markdown: string;
  /** Empty while the author has left the table alone. */
  bodyMarkdown: string;
  createdAt: string;
  updatedAt: string;
}

export type CapturedTable = Omit<DocumentTable, 'id' | 'bodyMarkdown' | 'createdAt' | 'updatedAt'>;

export interface DocumentTableWithSource extends DocumentTable {
  documentTitle: string;
  documentSourcePath: string | null;
  documentContent: string;
}

/** A table as the page gets it: which text is the table's has been decided. */
export interface DocumentTableListing extends Omit<DocumentTableWithSource, 'documentContent' | 'createdAt'> {
  resolved: string;
  edited: boolean;
}
