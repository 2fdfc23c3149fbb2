/** Some editors begin a file with a byte order mark. */
const HEADING = /^\uFEFF?(#{1,6})\s(.*)$/s;

export const isHeadingLine = (line: string): boolean => HEADING.test(line);

/** Follows the Markdown headings of a text from line to line. */
export function createHeadingTrail() {
  let open: { level: number; text: string }[] = [];
  return {
    /** Answers whether the line is a heading. */
    pass(line: string): boolean {
      const [, marks, text] = HEADING.exec(line) ?? [];
      if (marks === undefined || text === undefined) return false;
      open = [...open.filter(({ level }) => level < marks.length), { level: marks.length, text: text.trim() }];
      return true;
    },
    /** The headings above the last line, outermost first. */
    path: (): string => open.map(({ text }) => text).join(' > '),
  };
}
