/*
 * Lists the document tables and saves or reverts their bodies.
 */
import { hasSeries } from '../db/database';
import { getTableWithSource, revertTableBody, saveTableBody } from '../db/queries/ingestion/documentTables';
import { listTableListings } from '../services/ingestion/tableListings';
import { handle } from './frame';

export function registerDocumentTableChannels(): void {
  // With no series there is nothing to query, so the answer is an empty list.
  handle('tables:list', () => (hasSeries() ? listTableListings() : []));
  handle('tables:saveBody', (id, body) => {
    saveTableBody(id, body);
    // Reads the table back: false means that no table has this id.
    return getTableWithSource(id) !== null;
  });
  handle('tables:revert', (id) => {
    revertTableBody(id);
    return getTableWithSource(id) !== null;
  });
}
