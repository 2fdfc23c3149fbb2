import { decodeHTMLStrict as decodeEntities } from 'entities';
import { escapeRegExp } from '../../../../shared/common/escapeRegExp';
import { serializeGfmTable } from '../../../../shared/ingestion/gfmTable';
import { findElements, findOutermostTables, type HtmlElement, replaceElements } from './htmlElements';

/**
 * What comes out of here is hashed and stored: after a change, a file that was read before becomes a new document. So
 * `htmlToMarkdown` stays as it is to the byte, for the files that a series holds already, and `pageToMarkdown` is for all others.
 */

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
const HIDDEN = /<!--|<(script|style)\b/;
const ANY_TAG = /<[^>]*>/g;
const LINE_BREAK = /<(?:br|hr)(?:\s[^>]*)?\/?>/gi;
const CELL = /<t[hd](?:\s[^>]*)?\/>|<(t[hd])(?:\s[^>]*)?>/;

/** In this order. `mark` stands for an asterisk. */
const tagRewrites = (mark: string): readonly [RegExp, string][] => [
  [/<\/?(?:strong|b)(?:\s[^>]*|\/)?>/gi, mark + mark],
  [/<\/?(?:em|i)(?:\s[^>]*|\/)?>/gi, mark],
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

const withoutHidden = (html: string): string =>
  replaceElements(
    html,
    findElements(html, HIDDEN, (name) => (name ? new RegExp(`</${name}\\s*>`) : /-->/)),
    { within: () => '' },
  );

type Replacement = string | ((match: string, ...groups: (string | undefined)[]) => string);

/** No tag ends behind the last ">": a text of nothing but "<" would be searched to its end for each of them. */
function replaceTags(text: string, tag: RegExp, replacement: Replacement): string {
  const end = text.lastIndexOf('>') + 1;
  const tags = text.slice(0, end);
  const result = typeof replacement === 'string' ? tags.replace(tag, replacement) : tags.replace(tag, replacement);
  return result + text.slice(end);
}

/** What stands before the end of a tag, and the end of an emphasis if that follows. */
const MAYBE_EMPTY = /([^>]*)>(?:\s*<\/(strong|b|em|i)>)?/gi;

/** Looked for at the end of each tag: from its beginning, a row of `<b` would be searched to its end for each of them. */
const withoutEmptyEmphasis = (html: string): string =>
  replaceTags(html, MAYBE_EMPTY, (match, beginning = '', name) => {
    const start = name ? beginning.search(new RegExp(`<${name}(?:\\s|$)`, 'i')) : -1;
    return start < 0 ? match : beginning.slice(0, start);
  });

function withoutUnpaired(line: string, mark: RegExp): string {
  const marks = [...line.matchAll(mark)];
  const unpaired = marks.length % 2 === 1 && marks.at(-1);
  return unpaired ? line.slice(0, unpaired.index) + line.slice(unpaired.index + unpaired[0].length) : line;
}

/** A mark that doesn't close on its own line is dropped, or it would run on through the book. */
function emphasisNormalizer(mark: string): (line: string) => string {
  const source = escapeRegExp(mark);
  const [many, double, single] = [`${source}{3,}`, source + source, `(?<!${source})${source}(?!${source})`].map(
    (pattern) => new RegExp(pattern, 'g'),
  ) as [RegExp, RegExp, RegExp];
  return (line) => withoutUnpaired(withoutUnpaired(line.replace(many, mark + mark), double), single);
}

/** References are decoded after the tags are gone, so that an escaped tag stays as visible text. */
function htmlToText(html: string, mark: string): string {
  const untagged = tagRewrites(mark).reduce(
    (text, [tag, replacement]) => replaceTags(text, tag, replacement),
    withoutEmptyEmphasis(html),
  );
  const normalizeEmphasis = emphasisNormalizer(mark);
  return decodeEntities(untagged)
    .split('\n')
    .map((line) =>
      normalizeEmphasis(line)
        .replace(/[ \t\u00a0\u202f]+/g, ' ')
        .trim(),
    )
    .join('\n');
}

const cellText = (html: string): string =>
  decodeEntities(replaceTags(replaceTags(html, LINE_BREAK, ' '), ANY_TAG, ''))
    .replace(/\s+/g, ' ')
    .trim();

const cellsByRow = (table: string): string[][] =>
  findElements(table, /<tr[\s>]/, () => /<\/tr>/)
    .map((row) =>
      findElements(table.slice(row.start, row.end), CELL, (name) => (name ? new RegExp(`</${name}>`) : null)),
    )
    .map((cells) => cells.map(({ inner }) => cellText(inner)))
    .filter((cells) => cells.length > 0);

/** A table in Markdown, with empty cells where a row is too short. Null for one without a cell. */
function tableToGfm([first, ...rows]: string[][]): { markdown: string; padded: boolean } | null {
  if (!first) return null;
  const allRows = [first, ...rows];
  const width = allRows.reduce((widest, cells) => Math.max(widest, cells.length), 0);
  const header = Array.from({ length: width }, (_, column) => first[column] ?? '');
  return { markdown: serializeGfmTable({ header, rows }), padded: allRows.some((cells) => cells.length !== width) };
}

/** Counts what becomes of each table in `counts`. */
function convertTable(html: string, cells: string[][], mark: string, counts: TableCounts): string {
  const table = tableToGfm(cells);
  counts[table ? 'tablesConverted' : 'tablesFellBack'] += 1;
  if (table?.padded) counts.tablesPadded += 1;
  return table ? `\n\n${table.markdown}\n\n` : htmlToText(html, mark);
}

/** Converts a page as earlier versions did. */
export function htmlToMarkdown(html: string): HtmlConversion {
  const counts = { ...NO_TABLES };
  const visibleHtml = withoutHidden(html);
  const text = replaceElements(
    visibleHtml,
    findElements(visibleHtml, /<table[\s>]/, () => /<\/table>/),
    {
      around: (piece) => htmlToText(piece, '*'),
      within({ start, end }) {
        const table = visibleHtml.slice(start, end);
        return convertTable(table, cellsByRow(table), '*', counts);
      },
    },
  );
  return { text: collapseBlankLines(text).trim(), ...counts };
}

/** In characters: no cell of a real table is as long as a chapter. */
const CHAPTER_LENGTH = 2000;
const LONGEST_HEADING = 120;

/** A page may be laid out in a table. Then it holds other tables, or its text, or never two things side by side. */
function isLayout(table: string, { inner }: HtmlElement): boolean {
  if (/<table[\s>]/i.test(inner)) return true;
  const rows = cellsByRow(table);
  const isLong = rows.some((cells) => cells.some(({ length }) => length >= CHAPTER_LENGTH));
  return isLong || (rows.length > 0 && rows.every((cells) => cells.filter(Boolean).length < 2));
}

/** The cells become paragraphs, and a table inside of one is the next to be looked at. */
function withoutLayout(page: string): string {
  const layouts = findOutermostTables(page).filter((table) => isLayout(page.slice(table.start, table.end), table));
  if (layouts.length === 0) return page;
  const asBlocks = (piece: string): string => replaceTags(piece, /<\/?t[hd](?:\s[^>]*)?\/?>/gi, '<div>');
  return replaceElements(page, layouts, {
    within: ({ inner }) =>
      `<div>${replaceElements(inner, findOutermostTables(inner), {
        around: asBlocks,
        within: ({ start, end }) => inner.slice(start, end),
      })}<div>`,
  });
}

const RULE = /<hr(?:\s[^>]*)?\/?>/gi;
/** With all that follows before the next words, and the beginning of a heading if that is next. */
const RULES = new RegExp(
  `${RULE.source}(?:\\s|&nbsp;|<(?!(?:h[1-6]|b|strong)\\b)[^>]*>)*(<(?:h[1-6]|b|strong)\\b)?`,
  'gi',
);

/** A rule across the page parts two scenes, unless a heading follows. */
const withSceneBreaks = (html: string): string =>
  replaceTags(html, RULES, (rules, heading) => (heading ? rules : rules.replace(RULE, '<p>***</p>')));

/** Stands for the asterisks that the tags make, so that the author's own stay as they are. She may use any character. */
function unusedCharacter(html: string): string {
  const text = decodeEntities(html);
  let code = 0xe000;
  while (text.includes(String.fromCodePoint(code))) code += 1;
  return String.fromCodePoint(code);
}

/** A heading is one by its words, and marks would hide them. */
const plainHeading = (line: string, mark: string): string =>
  line.length <= LONGEST_HEADING && line.startsWith(mark + mark) && line.endsWith(mark + mark)
    ? line.replaceAll(mark, '')
    : line;

/** What may be a heading, or words in italics. A paragraph of more than a line is neither. */
const SHORT_TEXT = /<(?:p\b[^<>]*>[^<>]{1,60}|(?!p\b)\w[^<>]*>[^<>]{1,120})(?=<\/)/gi;

/** Word wraps the lines of a page anywhere, but a heading is known by its line, and emphasis ends with it. */
const joinShortTexts = (piece: string): string =>
  piece.replace(SHORT_TEXT, (text) => text.replace(/(?<=[^\s>])\s*\n\s*(?=\S)/g, ' '));

/** Its title becomes that of a chapter, which has no marks. */
const asPlainLine = (heading: string): string =>
  heading.replace(/<\/?(?:b|strong|em|i)(?:\s[^<>]*)?>/gi, '').replace(/(?<=\S)(?<!<br[^<>]*>)\s*\n\s*/gi, ' ');

/** In a `<pre>` each line is the author's. */
const withHeadingsOnOneLine = (html: string): string =>
  replaceElements(
    html,
    findElements(html, /<(pre|h[1-6])(?=[\s>])/, (name) => new RegExp(`</${name}\\s*>`)),
    {
      around: joinShortTexts,
      within({ start, end }) {
        const element = html.slice(start, end);
        return /^<pre/i.test(element) ? element : asPlainLine(element);
      },
    },
  );

/** Older pages have no tags at the end of their paragraphs. */
const PARAGRAPH = /<\/?(?:p|h[1-6]|blockquote|title|body|center|section|article|address|pre|d[td])(?:\s[^>]*)?>/gi;

/** A page that somebody typed may say "I <3 you": no tag begins so, and browsers show it. */
const withPlainBrackets = (html: string): string => html.replace(/<(?![a-z/!?])/gi, '&lt;');

/** Converts a page with its headings, scene breaks and tables. A table that only lays out the page becomes paragraphs. */
export function pageToMarkdown(html: string): HtmlConversion {
  const counts = { ...NO_TABLES };
  const mark = unusedCharacter(html);
  const visibleHtml = withSceneBreaks(withHeadingsOnOneLine(withPlainBrackets(withoutHidden(html))));
  let page = replaceTags(visibleHtml, PARAGRAPH, ' <p></p> ');
  for (let pageBefore = ''; pageBefore !== page; ) {
    pageBefore = page;
    page = withoutLayout(page);
  }
  const converted = replaceElements(page, findOutermostTables(page), {
    around: (piece) => htmlToText(piece, mark),
    within({ start, end }) {
      const table = page.slice(start, end);
      return convertTable(table, cellsByRow(table), mark, counts);
    },
  });
  const lines = converted.split('\n').map((line) => plainHeading(line, mark));
  return { text: collapseBlankLines(lines.join('\n').replaceAll(mark, '*')).trim(), ...counts };
}
