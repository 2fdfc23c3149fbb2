/** Markdown pipe tables, as intake finds them and the author edits them. */

export interface GfmTable {
  header: string[];
  /** A row may have more or fewer cells than the header. */
  rows: string[][];
}

export function isTableRowLine(line: string): boolean {
  const row = line.trim();
  return row.length > 1 && row.startsWith('|') && row.endsWith('|');
}

/** The cells of a row, untrimmed. A pipe after a backslash belongs to its cell. */
const splitRow = (line: string): string[] =>
  line
    .trim()
    .replace(/^\|/, '')
    .replace(/\|$/, '')
    .split(/(?<!\\)\|/)
    .map((cell) => cell.replaceAll('\\|', '|'));

const cellsOf = (line: string): string[] => splitRow(line).map((cell) => cell.trim());

export const isTableDelimiterLine = (line: string): boolean =>
  isTableRowLine(line) && cellsOf(line).every((cell) => /^:?-+:?$/.test(cell));

/** Null when the text doesn't open with a table. */
export function parseGfmTable(markdown: string): GfmTable | null {
  const [header = '', delimiter = '', ...lines] = markdown.split('\n').filter((line) => line.trim() !== '');
  if (!isTableRowLine(header) || !isTableDelimiterLine(delimiter)) return null;
  return { header: cellsOf(header), rows: lines.filter(isTableRowLine).map(cellsOf) };
}

const writeCell = (cell: string): string =>
  cell
    .replaceAll('|', '\\|')
    .replace(/\s+/g, (blanks) => (/[\r\n]/.test(blanks) ? ' ' : blanks))
    .trim();

/** Every line gets as many cells as the header has. */
export function serializeGfmTable({ header, rows }: GfmTable): string {
  const writeRow = (cells: string[]) => `| ${header.map((_, column) => writeCell(cells[column] ?? '')).join(' | ')} |`;
  return [header, header.map(() => '---'), ...rows].map(writeRow).join('\n');
}
