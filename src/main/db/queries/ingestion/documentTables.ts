import { eq, getTableColumns, inArray, type SQL, sql } from 'drizzle-orm';
import type {
  CapturedTable,
  DocumentTable,
  DocumentTableWithSource,
} from '../../../../shared/types/ingestion/documentTable';
import { getDatabase, inTransaction, schema } from '../../database';
import { countRows } from '../common/countRows';
import { idsIn } from '../common/idLists';
import { requireText } from '../common/writtenFields';

/** A correction is kept beside the capture: citations go on counting into the document, and a revert is always possible. */

const { documents, documentTables: tables } = schema;

/** Answers how many were given. */
export function insertDocumentTables(rows: readonly CapturedTable[]): number {
  inTransaction(() => {
    for (const row of rows) getDatabase().insert(tables).values(row).run();
  });
  return rows.length;
}

export const listTablesForDocument = (documentId: string): DocumentTable[] =>
  getDatabase().select().from(tables).where(eq(tables.documentId, documentId)).orderBy(tables.ordinal).all();

export const countTablesForDocument = (documentId: string): number =>
  countRows(tables, eq(tables.documentId, documentId));

function listWithSource(where?: SQL): DocumentTableWithSource[] {
  const rows = getDatabase()
    .select({ ...getTableColumns(tables), documentTitle: documents.title, documentSourcePath: documents.sourcePath })
    .from(tables)
    .innerJoin(documents, eq(documents.id, tables.documentId))
    .where(where)
    .orderBy(documents.title, tables.ordinal)
    .all();
  // Read apart, since the join would bring a whole book along with each of its tables.
  const sources = getDatabase()
    .select({ id: documents.id, content: documents.content })
    .from(documents)
    .where(inArray(documents.id, idsIn(rows.map(({ documentId }) => documentId))))
    .all();
  const contents = new Map(sources.map(({ id, content }) => [id, content]));
  return rows.map((table) => ({ ...table, documentContent: contents.get(table.documentId) ?? '' }));
}

export const listAllTablesWithSource = (): DocumentTableWithSource[] => listWithSource();

export const getTableWithSource = (id: string): DocumentTableWithSource | null =>
  listWithSource(eq(tables.id, id))[0] ?? null;

export function saveTableBody(id: string, bodyMarkdown: string): void {
  getDatabase()
    .update(tables)
    .set({ bodyMarkdown: requireText(bodyMarkdown, 'a table'), updatedAt: sql`datetime('now')` })
    .where(eq(tables.id, id))
    .run();
}

export const revertTableBody = (id: string): void => saveTableBody(id, '');
