import { codePointAt, type IndexedText } from './codePoints';

/** Code-point offsets, the end exclusive. */
export interface Span {
  start: number;
  end: number;
}

/** The text is without its line feed, the span with it: the lines of a text cover it without gaps. */
export interface Line extends Span {
  text: string;
}

export function toLines(content: IndexedText): Line[] {
  const lines: Line[] = [];
  for (let from = 0; from < content.text.length; ) {
    const feed = content.text.indexOf('\n', from);
    const to = feed < 0 ? content.text.length : feed;
    lines.push({
      text: content.text.slice(from, to),
      start: lines.at(-1)?.end ?? 0,
      end: codePointAt(content, to + 1),
    });
    from = to + 1;
  }
  return lines;
}

export const isBlank = ({ text }: Line): boolean => text.trim() === '';
