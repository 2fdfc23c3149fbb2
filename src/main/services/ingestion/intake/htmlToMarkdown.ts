import { decodeHTMLStrict as decodeEntities } from 'entities';
import { serializeGfmTable } from '../../../../shared/ingestion/gfmTable';

/** What comes out of here is hashed and stored: after a change, a file that was read before becomes a new document. */

export interface TableCounts {
  tablesConverted: number;
  /** Of those, the ones whose rows differed in width. */
  tablesPadded: number;
  /** Tables without a cell, written as plain text. */
  tablesFellBack: number;
}

export interface HtmlConversion extends TableCounts {
  text: string;
}

export const NO_TABLES: TableCounts = { tablesConverted: 0, tablesPadded: 0, tablesFellBack: 0 };

/** Word keeps its own settings in comments, and an author the passages that she took out. */
const NOT_SHOWN = /<!--.*?-->|<(script|style)\b.*?<\/\1\s*>/gis;
const ANY_TAG = /<[^>]*>/g;
const LINE_BREAK = /<(?:br|hr)(?:\s[^>]*)?\/?>/gi;
const TABLE = /(<table[\s>].*?<\/table>)/is;
const ROW = /<tr[\s>].*?<\/tr>/gis;
const CELL = /<t[hd](?:\s[^>]*)?\/>|<(t[hd])(?:\s[^>]*)?>(.*?)<\/\1>/gis;

/** In this order. */
const TAG_REWRITES: readonly [RegExp, string][] = [
  [/<(strong|b|em|i)(?:\s[^>]*)?>\s*<\/\1>/gi, ''],
  [/<\/?(?:strong|b)(?:\s[^>]*|\/)?>/gi, '**'],
  [/<\/?(?:em|i)(?:\s[^>]*|\/)?>/gi, '*'],
  [LINE_BREAK, '\n'],
  [/<li(?:\s[^>]*)?>/gi, '\n- '],
  [/<\/(?:p|div|li|ul|ol|blockquote|h[1-6]|tr|table)>/gi, '\n'],
  [/<(?:h[1-6]|blockquote|p|div|ul|ol|table|tr)[^>]*>/gi, '\n'],
  [/<img\b[^>]*?\salt="([^"]+)"[^>]*>/gi, '[image: $1]'],
  [/<img\b[^>]*>/gi, '[image]'],
  [ANY_TAG, ''],
];

export const looksLikeHtml = (sample: string): boolean => /<!doctype\s+html|<(?:html|body)[\s>]/i.test(sample);

const collapseBlankLines = (text: string): string => text.replace(/\n{3,}/g, '\n\n');

function withoutUnpaired(line: string, mark: RegExp): string {
  const marks = [...line.matchAll(mark)];
  const unpaired = marks.length % 2 === 1 && marks.at(-1);
  return unpaired ? line.slice(0, unpaired.index) + line.slice(unpaired.index + unpaired[0].length) : line;
}

/** A mark that doesn't close on its own line is dropped, or it would run on through the book. */
const normalizeEmphasis = (line: string): string =>
  withoutUnpaired(withoutUnpaired(line.replace(/\*{3,}/g, '**'), /\*\*/g), /(?<!\*)\*(?!\*)/g);

/** References are decoded after the tags are gone, so that an escaped tag stays as visible text. */
function htmlToText(html: string): string {
  const untagged = TAG_REWRITES.reduce((text, [tag, replacement]) => text.replace(tag, replacement), html);
  const lines = decodeEntities(untagged).split('\n');
  return lines
    .map((line) =>
      normalizeEmphasis(line)
        .replace(/[ \t\u00a0\u202f]+/g, ' ')
        .trim(),
    )
    .join('\n');
}

const cellText = (html: string): string =>
  decodeEntities(html.replace(LINE_BREAK, ' ').replace(ANY_TAG, '')).replace(/\s+/g, ' ').trim();

function tableToGfm(html: string): { markdown: string; padded: boolean } | null {
  const all = (html.match(ROW) ?? [])
    .map((row) => Array.from(row.matchAll(CELL), (cell) => cellText(cell[2] ?? '')))
    .filter((cells) => cells.length > 0);
  const [first, ...rows] = all;
  if (!first) return null;
  const width = all.reduce((widest, cells) => Math.max(widest, cells.length), 0);
  const header = Array.from({ length: width }, (_, column) => first[column] ?? '');
  return { markdown: serializeGfmTable({ header, rows }), padded: all.some((cells) => cells.length !== width) };
}

export function htmlToMarkdown(html: string): HtmlConversion {
  const counts = { ...NO_TABLES };
  const shown = html.replace(NOT_SHOWN, '');
  // Splitting at a captured pattern leaves the tables at the odd places.
  const pieces = shown.split(TABLE).map((piece, index) => {
    if (index % 2 === 0) return htmlToText(piece);
    const table = tableToGfm(piece);
    counts[table ? 'tablesConverted' : 'tablesFellBack'] += 1;
    if (table?.padded) counts.tablesPadded += 1;
    return table ? `\n\n${table.markdown}\n\n` : htmlToText(piece);
  });
  return { text: collapseBlankLines(pieces.join('')).trim(), ...counts };
}
