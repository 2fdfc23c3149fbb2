/** A source text that the series has read in, stored once however often it arrives. */
export interface StoredDocument {
  id: string;
  title: string;
  /** Null for pasted text. */
  sourcePath: string | null;
  /** How it arrived, and later what material it is: `file`, `paste`, `prose`, `notes` … */
  kind: string;
  content: string;
  /** SHA-256 of the content. */
  contentHash: string;
  byteSize: number;
  codepointLength: number;
  /** Nothing in it holds in the official world, unless its reading says otherwise. */
  nonCanonical: boolean;
  /** Who wrote it: `author`, `person`, `llm` or `unknown`; null while nobody was asked. */
  who: string | null;
  /** The person's or the model's name. */
  whoName: string | null;
  /** Set while the book shows a later draft in the place of this text. */
  replacedBy: string | null;
  createdAt: string;
}

export type DocumentInput = Pick<StoredDocument, 'title' | 'content' | 'contentHash' | 'byteSize' | 'codepointLength'> &
  Partial<Pick<StoredDocument, 'sourcePath' | 'kind'>>;

export interface DocumentWho {
  who: string;
  whoName?: string | null;
}
