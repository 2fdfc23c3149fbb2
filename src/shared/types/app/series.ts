/** A series as the registry keeps it. */
export interface SeriesRecord {
  id: string;
  name: string;
  slug: string;
  description: string;
  dbPath: string;
  screenwritersDir: string;
  createdAt: string;
  updatedAt: string;
}
