import { type IndexedText, sliceByCodepoint } from '../common/codePoints';

/** Where a section's prose may come from: its own text, or a span of the document that it was found in. */
export interface SectionBodyInput {
  bodyText: string;
  documentContent: string | IndexedText | null;
  charStart: number | null;
  charEnd: number | null;
}

/** Blanks count as written: a section that the author has cleared stays cleared. */
export const hasAuthoredBody = (bodyText: string): boolean => bodyText !== '';

function spanOf({ documentContent, charStart, charEnd }: SectionBodyInput): string | null {
  if (documentContent === null || charStart === null || charEnd === null) return null;
  return sliceByCodepoint(documentContent, charStart, charEnd);
}

export const sectionBody = (section: SectionBodyInput): string =>
  hasAuthoredBody(section.bodyText) ? section.bodyText : (spanOf(section) ?? '');

/** An editor opens on the prose that the section already shows. */
export const sectionEditorSeed = sectionBody;

/** Whether the author's text says something else than the document it came from. */
export function hasDriftedFromSource(section: SectionBodyInput): boolean {
  const span = spanOf(section);
  return hasAuthoredBody(section.bodyText) && span !== null && section.bodyText !== span;
}
