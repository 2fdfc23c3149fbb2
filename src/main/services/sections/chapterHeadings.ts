import { parseRoman } from '../../../shared/common/romanNumerals';

const PREFIX = /^ch(?:apter|\.)?\s+(?=\S)/i;
const NUMBERED = /^([IVXLCDM]+|[0-9]{1,4})(?:(\s*[.:–—-]\s*)|\s+|$)/;

/** The chapter number that a line prints: "CHAPTER 3", "IV. The Ford". Without "chapter" it needs a mark after it. */
export function leadingNumeral(line: string): number | null {
  const trimmed = line.trim();
  const examined = trimmed.replace(PREFIX, '');
  const [, numeral, mark] = NUMBERED.exec(examined) ?? [];
  if (!numeral || (examined === trimmed && !mark)) return null;
  return /^\d/.test(numeral) ? Number(numeral) || null : parseRoman(numeral);
}

export const firstNonBlankLine = (body: string): string => /\S[^\n]*/.exec(body)?.[0].trimEnd() ?? '';

export function echoesTitle(title: string, body: string): boolean {
  const opening = title.trim().toLowerCase().slice(0, 24);
  return opening !== '' && firstNonBlankLine(body).toLowerCase().includes(opening);
}

/** The heading that a chapter's own prose opens with, so that none is printed above it. */
export function ownHeadingLine(title: string, body: string): string | null {
  const line = firstNonBlankLine(body);
  if (line === '' || line.length > 120) return null;
  return echoesTitle(title, body) || leadingNumeral(line) !== null ? line : null;
}
