import type { ChunkExtraction, ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { fieldsOf, withoutFields } from '../findings/recordFields';

/**
 * A mere part of a chapter, such as a scene, that comes back alone. Its book takes nothing from it, and goes on showing the whole chapter. So
 * the part tells only what is new in it.
 */

/** What is new in a text, with all other values that it has for the same fields: one of these may be the last word. */
export function listNews(answers: readonly ChunkExtraction[], documentId: string): ChunkExtraction[] {
  const isNew = ({ newIn }: ExtractedItem): boolean => newIn === documentId;
  const keyOf = (item: ExtractedItem, field: string): string => `${identityKey(item)} ${field}`;
  const newItems = answers.flatMap(({ items }) => items.filter(isNew));
  const newFields = new Set(newItems.flatMap((item) => fieldsOf(item).map((field) => keyOf(item, field))));
  return answers.map((answer) => ({
    ...answer,
    items: answer.items.flatMap((item) => {
      if (isNew(item)) return item;
      const otherFields = fieldsOf(item).filter((field) => !newFields.has(keyOf(item, field)));
      return otherFields.length < fieldsOf(item).length ? withoutFields(item, otherFields) : [];
    }),
  }));
}
