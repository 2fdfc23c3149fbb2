/**
 * A text without what stands in brackets. One that is never closed stays, and no other is looked for in it: from each of a
 * long row, the rest would be read again.
 */
export const withoutBrackets = (text: string): string =>
  text.replace(/\([^)]*(?:\)|$)/g, (found) => (found.endsWith(')') ? ' ' : found));
