import type { DocumentWho } from '../ingestion/document';
import type { BibleActor } from './bible';

/** Through which question the author said whose work the series is. */
export const AUTHORSHIP_SOURCES = ['import-ask', 'edit-ask', 'settings'] as const;
export type AuthorshipSource = (typeof AUTHORSHIP_SOURCES)[number];

export interface AuthorshipDeclaration {
  isOriginalAuthor: boolean;
  declaredBy: BibleActor;
  declaredAt: string;
  /** The name that a scan of an imported file found. */
  scannedAuthorName: string | null;
  source: AuthorshipSource;
  createdAt: string;
}

export interface AuthorshipState {
  /** True also while nobody has said: a series is taken for the author's own. */
  isOriginalAuthor: boolean;
  declared: boolean;
  declaration: AuthorshipDeclaration | null;
}

export interface NewAuthorshipDeclaration {
  isOriginalAuthor: boolean;
  declaredBy: BibleActor;
  source: AuthorshipSource;
  scannedAuthorName?: string | null;
}

/** The author's name at the head of a text, where one of three conventions puts it. */
export interface AuthorNameHit {
  name: string;
  pattern: 'frontmatter' | 'gutenberg' | 'byline';
  /** The line that holds it, counted from 0. */
  line: number;
}

/** A file that was picked to be read, with what the question of authorship needs. */
export interface PreparedImport {
  filePath: string;
  scan: AuthorNameHit | null;
  state: AuthorshipState;
}

export interface SourceWriter {
  /** What the author answered when this text was read before. */
  prior: Required<DocumentWho> | null;
  scannedName: string | null;
}
