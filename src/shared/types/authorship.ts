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
