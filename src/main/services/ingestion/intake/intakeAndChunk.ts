import type { TaskStage } from '../../../../shared/tasks/taskNarration';
import type { DocumentWho } from '../../../../shared/types/ingestion/document';
import { inTransaction } from '../../../db/database';
import {
  getDocument,
  setDocumentKind,
  setDocumentNonCanonical,
  setDocumentWho,
} from '../../../db/queries/facts/documents';
import { countTablesForDocument, insertDocumentTables } from '../../../db/queries/ingestion/documentTables';
import { countChunks, insertChunks } from '../../../db/queries/ingestion/ingestionChunks';
import { setRunCounts, setRunDocument } from '../../../db/queries/ingestion/ingestionRuns';
import { cutLikeEarlierTexts } from './earlierCuts';
import { type IntakeResult, ingestSourceFile, ingestSourceText, type SourceFormat } from './intake';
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

function labelDocument(documentId: string, { nonCanonical, runId, materialKind, who }: SourceInput): void {
  if (nonCanonical === true) setDocumentNonCanonical(documentId, true);
  if (runId) setRunDocument(runId, documentId);
  if (runId && materialKind) setDocumentKind(documentId, materialKind);
  if (who) setDocumentWho(documentId, who);
}

function storeAndCut(input: SourceInput): ChunkedSource {
  const { filePath, text = '', textFormat, title, runId } = input;
  const intake = filePath
    ? ingestSourceFile(filePath, { title })
    : ingestSourceText(title ?? 'Untitled source', text, textFormat);
  const { documentId, sourceFormat } = intake;
  labelDocument(documentId, input);
  const content = getDocument(documentId)?.content;
  if (content === undefined) throw new Error(`Ingested document not found: ${documentId}`);

  const tables =
    countTablesForDocument(documentId) ||
    insertDocumentTables(detectTables(content).map((table) => ({ ...table, documentId, sourceFormat })));
  const chunks = countChunks(documentId) || insertChunks(documentId, cutLikeEarlierTexts(content));
  if (runId) setRunCounts(runId, { chunks });
  return { intake, documentId, tables, chunks };
}

/** Stores a source with its tables and chunks, all or nothing. A document is cut once, at its first reading. */
export function intakeAndChunk(input: SourceInput, report?: (stage: TaskStage, detail: string) => void): ChunkedSource {
  report?.('intake', `reading ${input.filePath || 'pasted text'}`);
  const source = inTransaction(() => storeAndCut(input));
  if (source.tables > 0) report?.('chunk', `${source.tables} table(s) captured`);
  report?.('chunk', `${source.chunks} chunk(s)`);
  return source;
}
