import type { TaskStage } from '../../../../shared/tasks/taskNarration';
import type { DocumentWho } from '../../../../shared/types/ingestion/document';
import { inTransaction } from '../../../db/database';
import {
  getDocumentByHash,
  setDocumentKind,
  setDocumentNonCanonical,
  setDocumentWho,
} from '../../../db/queries/facts/documents';
import { countTablesForDocument, insertDocumentTables } from '../../../db/queries/ingestion/documentTables';
import { countChunks, insertLabelledChunks, type LabelledChunk } from '../../../db/queries/ingestion/ingestionChunks';
import { setRunCounts, setRunDocument } from '../../../db/queries/ingestion/ingestionRuns';
import { cutLikeEarlierTexts } from './earlierCuts';
import { type IntakeResult, openFile, openText, type Source, type SourceFormat, storeSource } from './intake';
import { detectTables } from './tableCapture';

/** A file, or else a text. */
export interface SourceInput {
  filePath?: string;
  text?: string;
  /** Of the text; without one it is sniffed. A stored text is always Markdown. */
  textFormat?: SourceFormat;
  title?: string;
  /** Only ever raises the document's mark. */
  nonCanonical?: boolean;
  who?: DocumentWho;
  /** The run that keeps the record of this reading. */
  runId?: string;
  /** Becomes the document's kind, in a recorded run. */
  materialKind?: string;
}

export interface ChunkedSource {
  intake: IntakeResult;
  documentId: string;
  tables: number;
  chunks: number;
}

/** Notes what the text is, and whose. */
function labelDocument(documentId: string, { nonCanonical, runId, materialKind, who }: SourceInput): void {
  if (nonCanonical === true) setDocumentNonCanonical(documentId, true);
  if (runId) setRunDocument(runId, documentId);
  if (runId && materialKind) setDocumentKind(documentId, materialKind);
  if (who) setDocumentWho(documentId, who);
}

const isCut = ({ contentHash }: Source): boolean => countChunks(getDocumentByHash(contentHash)?.id ?? '') > 0;

/** Writes a source with all that belongs to it. What the series has of it already stays. */
function store(input: SourceInput, source: Source, passages: readonly LabelledChunk[]): ChunkedSource {
  const { content, sourceFormat } = source;
  const intake = storeSource(source);
  const { documentId } = intake;
  labelDocument(documentId, input);
  const tables =
    countTablesForDocument(documentId) ||
    insertDocumentTables(detectTables(content).map((table) => ({ ...table, documentId, sourceFormat })));
  const chunks = countChunks(documentId) || insertLabelledChunks(documentId, passages);
  if (input.runId) setRunCounts(input.runId, { chunks });
  return { intake, documentId, tables, chunks };
}

/** Stores a source with its tables and chunks, all or nothing. A document is cut once, at its first reading. */
export async function intakeAndChunk(
  input: SourceInput,
  report?: (stage: TaskStage, detail: string) => void,
): Promise<ChunkedSource> {
  const { filePath, text = '', textFormat, title } = input;
  report?.('intake', `reading ${filePath || 'pasted text'}`);
  const source = filePath ? openFile(filePath, title) : openText(title ?? 'Untitled source', text, textFormat);
  const passages = isCut(source) ? [] : await cutLikeEarlierTexts(source.content);
  const chunkedSource = inTransaction(() => store(input, source, passages));
  if (chunkedSource.tables > 0) report?.('chunk', `${chunkedSource.tables} table(s) captured`);
  report?.('chunk', `${chunkedSource.chunks} chunk(s)`);
  return chunkedSource;
}
