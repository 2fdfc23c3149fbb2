import { withoutTypography } from '../facts/quotes/quoteFolding';

/**
 * Which titles and which lines are the same: an editor sets other quotation marks and dashes than the author. Only what
 * these functions answer is compared; the book keeps what she wrote.
 */

/** A row of asterisks is all typography, and stands for itself. */
export const lineForm = (line: string): string => withoutTypography(line).trim() || line.trim();

/** Headings may be set in capitals, where "Straße" is "STRASSE". */
export const titleForm = (title: string): string => lineForm(title).toUpperCase();

export const isSameTitle = (one: string, other: string): boolean => titleForm(one) === titleForm(other);
