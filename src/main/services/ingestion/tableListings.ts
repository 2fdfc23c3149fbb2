import { type IndexedText, indexCodePoints } from '../../../shared/common/codePoints';
import { hasAuthoredTable, tableBody } from '../../../shared/ingestion/tableBody';
import type { DocumentTableListing } from '../../../shared/types/ingestion/documentTable';
import { listAllTablesWithSource } from '../../db/queries/ingestion/documentTables';

/** All tables that were found in the texts, each as the author has edited it, or else as it stands there. */
export function listTableListings(): DocumentTableListing[] {
  const indexed = new Map<string, IndexedText>();
  return listAllTablesWithSource().map(({ documentContent, createdAt, ...table }) => {
    const content = indexed.get(table.documentId) ?? indexCodePoints(documentContent);
    indexed.set(table.documentId, content);
    const resolved = tableBody({ ...table, documentContent: content });
    return { ...table, resolved, edited: hasAuthoredTable(table.bodyMarkdown) };
  });
}
