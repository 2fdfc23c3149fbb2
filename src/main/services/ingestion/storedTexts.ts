import { wordCount } from '../../../shared/sections/sectionDivergence';
import type { ReadHistoryLine, StoredText } from '../../../shared/types/ingestion/readHistory';
import { getDocument, listDocumentHeads } from '../../db/queries/facts/documents';
import { forEachInSlices } from '../tasks/inSlices';
import { prepareSourceContent } from './intake/intake';
import { modelNewsForApp } from './modelReport';
import { loadReadHistories } from './readHistory';

/** The manuscripts that a series holds, to be read again without finding their files. */

export type StoredTextSource = { ok: true; text: string; label: string } | { ok: false; why: string };

/** A content never changes, so its count holds in whichever series it is met. */
const wordsByHash = new Map<string, number>();

function countWords({ id, contentHash }: { id: string; contentHash: string }): number {
  const words = wordsByHash.get(contentHash) ?? wordCount(getDocument(id)?.content ?? '');
  wordsByHash.set(contentHash, words);
  return words;
}

const distinctReaders = (lines: readonly ReadHistoryLine[]): ReadHistoryLine[] => [
  ...new Map(lines.map((line) => [`${line.route}\0${line.model}`, line])).values(),
];

/**
 * The texts of the series with the models that have read them, newest first. It waits between books, so the caller pins it to its series.
 */
export async function listStoredTexts(): Promise<StoredText[]> {
  const historyOf = loadReadHistories();
  const texts: StoredText[] = [];
  await forEachInSlices(listDocumentHeads(), (document) => {
    const { id: documentId, title, kind, createdAt: addedAt, replacedBy } = document;
    const history = historyOf(document.contentHash);
    const news = modelNewsForApp(distinctReaders(history.lines));
    const isEarlierDraft = replacedBy !== null;
    texts.push({ documentId, title, kind, words: countWords(document), addedAt, isEarlierDraft, history, news });
  });
  return texts;
}

export const fingerprintHolds = (content: string, contentHash: string): boolean =>
  prepareSourceContent(content, 'markdown').contentHash === contentHash;

const fingerprintRefusal = (title: string): string =>
  `“${title}” no longer matches the fingerprint it was stored with, so reading it again would file it as a different book. Nothing was read and nothing was spent. Read it in from its file instead (Ingest a file).`;

/**
 * The content of a stored text, to be read again. Hand it on as Markdown: it then lands on its own document, with its chunks and their
 * answers.
 */
export function storedTextSource(documentId: string): StoredTextSource {
  const document = getDocument(documentId);
  if (!document) {
    return {
      ok: false,
      why: 'That text is not in the series that is open now. Nothing was read and nothing was spent.',
    };
  }
  const { content, contentHash, title } = document;
  if (!fingerprintHolds(content, contentHash)) return { ok: false, why: fingerprintRefusal(title) };
  return { ok: true, text: content, label: title };
}
