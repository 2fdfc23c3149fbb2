import { type IndexedText, sliceByCodepoint } from '../common/codePoints';

interface TableSource {
  bodyMarkdown: string;
  documentContent?: string | IndexedText | null;
  charStart?: number | null;
  charEnd?: number | null;
}

export const hasAuthoredTable = (bodyMarkdown: string): boolean => bodyMarkdown.trim() !== '';

/** The text of a table: the author's version when there is one, else its span of the document. */
export function tableBody({ bodyMarkdown, documentContent, charStart, charEnd }: TableSource): string {
  if (hasAuthoredTable(bodyMarkdown)) return bodyMarkdown;
  if (!documentContent || typeof charStart !== 'number' || typeof charEnd !== 'number') return '';
  return sliceByCodepoint(documentContent, charStart, charEnd);
}
