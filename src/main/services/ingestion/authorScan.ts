import { sliceByCodepoint } from '../../../shared/common/codePoints';
import type { AuthorNameHit } from '../../../shared/types/facts/authorship';

const HEAD_CODEPOINTS = 4000;
const MAX_NAME_LENGTH = 120;

/**
 * Finds the author's name at the beginning of a text, as in "by Mara Quill". Reports it only where the text states one; nothing is
 * guessed.
 */
export function scanAuthorName(text: string): AuthorNameHit | null {
  const lines = sliceByCodepoint(text, 0, HEAD_CODEPOINTS).split(/\r\n|\r|\n/);
  return scanFrontmatter(lines) ?? scanGutenberg(lines) ?? scanByline(lines);
}

/** The name without what surrounds it in a line; empty for what can't be one. */
function cleanName(raw: string): string {
  const name = raw
    .replace(/\s+/g, ' ')
    .trim()
    .replace(/[.,;:]+$/, '')
    .trim();
  return name.length <= MAX_NAME_LENGTH && /\p{L}/u.test(name) ? name : '';
}

const authorIn = (line: string): string => /^\s*author\s*:\s*(.+)$/i.exec(line)?.[1] ?? '';

/** The first line in which `nameIn` finds a name. It also gets the line below. */
function firstHit(
  lines: string[],
  pattern: AuthorNameHit['pattern'],
  nameIn: (line: string, next: string) => string,
): AuthorNameHit | null {
  for (const [line, text] of lines.entries()) {
    const name = nameIn(text, lines[line + 1] ?? '');
    if (name) return { name, pattern, line };
  }
  return null;
}

/** Looks between the two lines of "---" that a Markdown file may begin with. */
function scanFrontmatter(lines: string[]): AuthorNameHit | null {
  const isFence = (line: string) => line.trim() === '---';
  const opening = lines.findIndex((line) => line.trim() !== '');
  if (!isFence(lines[opening] ?? '')) return null;
  const linesBelow = lines.slice(opening + 1);
  const closing = linesBelow.findIndex(isFence);
  const hit = firstHit(closing === -1 ? linesBelow : linesBelow.slice(0, closing), 'frontmatter', (line) =>
    cleanName(
      authorIn(line)
        .trim()
        .replace(/^["']|["']$/g, ''),
    ),
  );
  return hit && { ...hit, line: hit.line + opening + 1 };
}

/** The header of a plain-text e-book. */
const scanGutenberg = (lines: string[]): AuthorNameHit | null =>
  firstHit(lines, 'gutenberg', (line) => cleanName(authorIn(line)));

/**
 * A line "by Mara Quill" with nothing below it. A full stop inside marks a sentence that merely begins with "by", and is worth losing a
 * "Dr." for. A small letter marks one that was broken into lines there, and so does a line that goes on.
 */
const scanByline = (lines: string[]): AuthorNameHit | null =>
  firstHit(lines, 'byline', (line, next) => {
    if (next.trim() !== '') return '';
    const name = cleanName(/^\s*by\s+(.+)$/i.exec(line)?.[1] ?? '');
    return /[.!?]|^\p{Ll}/u.test(name) ? '' : name;
  });
