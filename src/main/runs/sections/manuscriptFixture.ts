import { getDatabase, schema } from '../../db/database';

/** A manuscript of two chapters, as a reading leaves it. */
export const MANUSCRIPT = 'Chapter One. The fog had lifted. Varrick said nothing.';

export const DETECTED_CHAPTERS = [
  { id: 'ch-1', number: 1, title: 'One', charStart: 0, charEnd: 12, detectionSource: 'detected' },
  { id: 'ch-2', number: 2, title: 'Two', charStart: 13, charEnd: 31, detectionSource: 'detected' },
];

/** Stores a text of plain letters as a document that was read in, and answers its id. */
export function storeManuscript(name: string, content: string): string {
  const id = `doc-${name}`;
  const sizes = { byteSize: content.length, codepointLength: content.length };
  getDatabase()
    .insert(schema.documents)
    .values({ id, title: 'manuscript', content, contentHash: `hash-${name}`, ...sizes })
    .run();
  return id;
}
