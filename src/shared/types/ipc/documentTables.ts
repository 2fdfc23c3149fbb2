import type { DocumentTableListing } from '../ingestion/documentTable';
import { channel } from './channel';

/** A write answers whether the table exists. */
export const DOCUMENT_TABLE_CHANNELS = {
  'tables:list': channel<() => DocumentTableListing[]>()({ page: 'ingestion.tables.list' }),
  'tables:saveBody': channel<(id: string, body: string) => boolean>()({ page: 'ingestion.tables.saveBody' }),
  'tables:revert': channel<(id: string) => boolean>()({ page: 'ingestion.tables.revert' }),
};
