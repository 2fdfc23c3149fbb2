import { readFileSync } from 'node:fs';
import { basename, extname } from 'node:path';
import { codePointCount } from '../../../../shared/common/codePoints';
import { withoutPiles } from '../../../../shared/common/withoutPiles';
import type { DocumentInput } from '../../../../shared/types/ingestion/document';
import { hasSeries } from '../../../db/database';
import { getDocumentByHash, insertDocumentIfNew } from '../../../db/queries/facts/documents';
import { sha256 } from '../../../files/sha256';
import {
  type HtmlConversion,
  htmlToMarkdown,
  looksLikeHtml,
  NO_TABLES,
  pageToMarkdown,
  type TableCounts,
} from './htmlToMarkdown';
import { notAManuscript, nothingToRead } from './notAManuscript';

/** Plain text counts as Markdown. */
export type SourceFormat = 'markdown' | 'html';

/** A source as it is, or would be, stored. */
export interface PreparedContent {
  content: string;
  contentHash: string;
  codepointLength: number;
  byteSize: number;
  sourceFormat: SourceFormat;
  conversion?: HtmlConversion;
}

export interface IntakeResult extends TableCounts {
  documentId: string;
  /** False when the series held this text already: it then keeps the title that it first came with. */
  isNew: boolean;
  contentHash: string;
  codepointLength: number;
  sourceFormat: SourceFormat;
}

const HTML_SNIFF_CHARS = 1024;
const FORMAT_BY_EXTENSION: Record<string, SourceFormat> = {
  '.html': 'html',
  '.htm': 'html',
  '.txt': 'markdown',
  '.md': 'markdown',
  '.markdown': 'markdown',
};

const sniffFormat = (text: string): SourceFormat =>
  looksLikeHtml(text.slice(0, HTML_SNIFF_CHARS)) ? 'html' : 'markdown';

const isHtmlSource = (path: string, head: string): boolean =>
  (FORMAT_BY_EXTENSION[extname(path).toLowerCase()] ?? sniffFormat(head)) === 'html';

const withLineFeeds = (text: string): string => text.replace(/\r\n?/g, '\n');

function prepare(text: string, sourceFormat: SourceFormat, conversion?: HtmlConversion): PreparedContent {
  // A character reference can bring a carriage return back.
  const content = withoutPiles(conversion ? withLineFeeds(conversion.text) : text);
  return {
    content,
    contentHash: sha256(content),
    codepointLength: codePointCount(content),
    byteSize: Buffer.byteLength(content),
    sourceFormat,
    conversion,
  };
}

/** A text as it is stored: with plain line ends, and as Markdown where it was a web page. */
export function prepareSourceContent(rawText: string, sourceFormat: SourceFormat = 'markdown'): PreparedContent {
  const text = withLineFeeds(rawText);
  if (sourceFormat !== 'html') return prepare(text, sourceFormat);
  // As earlier versions converted it, the text may be in the series already, and read and paid for.
  const asBefore = prepare(text, sourceFormat, htmlToMarkdown(text));
  return hasSeries() && getDocumentByHash(asBefore.contentHash)
    ? asBefore
    : prepare(text, sourceFormat, pageToMarkdown(text));
}

/** No chapter is as short. */
const LONGEST_NOTICE = 1000;

/** A web page can be all tags; and one of frames has its text in other files, and at most a notice for old browsers. */
const isWithoutText = (text: string, { content, sourceFormat }: PreparedContent): boolean =>
  content === '' || (sourceFormat === 'html' && content.length <= LONGEST_NOTICE && /<frameset[\s>]/i.test(text));

/** A file as it would be stored, or the sentence that says why it is not read. */
function readSourceFile(path: string): PreparedContent | { refusal: string } {
  const refusal = notAManuscript(path);
  if (refusal) return { refusal };
  const text = readFileSync(path, 'utf8');
  const prepared = prepareSourceContent(text, isHtmlSource(path, text) ? 'html' : 'markdown');
  return isWithoutText(text, prepared) ? { refusal: nothingToRead(path) } : prepared;
}

/** The one way to read a manuscript file: whoever decoded it another way would get another hash. Throws the refusal. */
export function prepareSourceFile(path: string): PreparedContent {
  const prepared = readSourceFile(path);
  if ('refusal' in prepared) throw new Error(prepared.refusal);
  return prepared;
}

/** A text on its way into the series. */
export type Source = PreparedContent & Pick<DocumentInput, 'title' | 'sourcePath' | 'kind'>;

/** Throws the refusal. */
export const openFile = (path: string, title = basename(path)): Source => ({
  ...prepareSourceFile(path),
  title,
  sourcePath: path,
  kind: 'file',
});

/** A stored text that is read again is handed in as Markdown: converted once more, it would become a new document. */
export const openText = (title: string, text: string, format: SourceFormat = sniffFormat(text)): Source => ({
  ...prepareSourceContent(text, format),
  title,
  sourcePath: null,
  kind: 'paste',
});

/** Stores a text, unless the series has the same one. */
export function storeSource({ sourceFormat, conversion, ...document }: Source): IntakeResult {
  const { id, isNew } = insertDocumentIfNew(document);
  const { tablesConverted, tablesPadded, tablesFellBack } = conversion ?? NO_TABLES;
  const { contentHash, codepointLength } = document;
  return {
    documentId: id,
    isNew,
    contentHash,
    codepointLength,
    sourceFormat,
    tablesConverted,
    tablesPadded,
    tablesFellBack,
  };
}

export const ingestSourceFile = (path: string, { title }: { title?: string } = {}): IntakeResult =>
  storeSource(openFile(path, title));

export const ingestSourceText = (...source: Parameters<typeof openText>): IntakeResult =>
  storeSource(openText(...source));

/** The id of the document that a file has become, if the series holds it already. */
export function documentIdForFile(path: string): string | null {
  const prepared = readSourceFile(path);
  return 'refusal' in prepared ? null : (getDocumentByHash(prepared.contentHash)?.id ?? null);
}
