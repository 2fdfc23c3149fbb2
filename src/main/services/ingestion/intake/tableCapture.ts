import { codePointCount, indexCodePoints, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { isBlank, type Line, toLines } from '../../../../shared/common/textLines';
import { isTableDelimiterLine, isTableRowLine } from '../../../../shared/ingestion/gfmTable';
import type { CapturedTable } from '../../../../shared/types/ingestion/documentTable';
import { createHeadingTrail, isHeadingLine } from './headings';

/** A Markdown table where it stands in a text; it ends before the line feed of its last row. */
export type DetectedTable = Omit<CapturedTable, 'documentId' | 'sourceFormat'>;

const CAPTION_REACH = 3;

/** The line above a table is its caption, unless that is a heading or belongs to another table. */
function captionAmong(linesAbove: readonly Line[]): string {
  const nearest = linesAbove.findLast((line) => !isBlank(line))?.text ?? '';
  if (isHeadingLine(nearest) || isTableRowLine(nearest)) return '';
  return nearest
    .trim()
    .replace(/^\*\*|\*\*:?$/g, '')
    .trim();
}

/** Finds the Markdown tables of a text, each with its caption and the headings above it. */
export function detectTables(text: string): DetectedTable[] {
  const content = indexCodePoints(text);
  const lines = toLines(content);
  const textAt = (index: number): string => lines[index]?.text ?? '';
  const headings = createHeadingTrail();
  const tables: DetectedTable[] = [];

  for (let first = 0; first < lines.length; first += 1) {
    if (headings.pass(textAt(first))) continue;
    if (!isTableRowLine(textAt(first)) || !isTableDelimiterLine(textAt(first + 1))) continue;
    let last = first + 1;
    while (isTableRowLine(textAt(last + 1))) last += 1;

    const rows = lines.slice(first, last + 1);
    const ordinal = tables.length;
    const charStart = rows[0]?.start ?? 0;
    const charEnd = (rows.at(-1)?.start ?? 0) + codePointCount(textAt(last));
    const markdown = rows.map((row) => row.text).join('\n');
    if (sliceByCodepoint(content, charStart, charEnd) !== markdown) {
      throw new Error(`table anchor mismatch at ordinal ${ordinal} (${charStart}..${charEnd})`);
    }
    const caption = captionAmong(lines.slice(Math.max(first - CAPTION_REACH, 0), first));
    tables.push({ ordinal, charStart, charEnd, markdown, headerPath: headings.path(), caption });
    first = last;
  }
  return tables;
}
