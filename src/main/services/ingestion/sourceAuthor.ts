import type { PreparedImport, SourceWriter } from '../../../shared/types/facts/authorship';
import { hasSeries } from '../../db/database';
import { resolveAuthorship } from '../../db/queries/facts/authorship';
import { getDocument, getDocumentWho } from '../../db/queries/facts/documents';
import { scanAuthorName } from './authorScan';
import { documentIdForFile } from './intake/intake';
import { headOf } from './intake/notAManuscript';

/** What is known of who wrote a text, before the author is asked. */

const authorNamedIn = (filePath: string) => scanAuthorName(headOf(filePath).toString());

export const prepareImport = (filePath: string): PreparedImport => ({
  filePath,
  scan: authorNamedIn(filePath),
  state: resolveAuthorship(),
});

/** Who wrote a stored text or a file: what the author has said of it before, and the name that stands in it. */
export function whoFor({ documentId, filePath }: { documentId?: string; filePath?: string }): SourceWriter {
  if (hasSeries() && documentId) {
    const scan = scanAuthorName(getDocument(documentId)?.content ?? '');
    return { prior: getDocumentWho(documentId), scannedName: scan?.name ?? null };
  }
  if (!hasSeries() || !filePath) return { prior: null, scannedName: null };
  const scannedName = authorNamedIn(filePath)?.name ?? null;
  return { prior: getDocumentWho(documentIdForFile(filePath)), scannedName };
}
