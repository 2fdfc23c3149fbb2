import type { StoredDocument } from '../types/ingestion/document';

/** Follows a text's title, which drafts often share. The draft that the book shows needs no word. */
export const earlierDraftNote = (addedAt: string): string => ` (earlier draft, added ${addedAt.slice(0, 10)})`;

export const titleWithDraft = ({
  title,
  replacedBy,
  createdAt,
}: Pick<StoredDocument, 'title' | 'replacedBy' | 'createdAt'>): string =>
  replacedBy === null ? title : title + earlierDraftNote(createdAt);
