import { WHERE_STORY_LEAVES } from '../../../../shared/facts/bibleFields';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { identityKey } from '../findings/itemMerge';
import { fieldsOf, withoutFields } from '../findings/recordFields';

/** Of a list, an old sentence tells only a part, and where the story leaves somebody, the last one has told. */
const keysOf = (item: ExtractedItem): string[] =>
  fieldsOf(item).flatMap((field) =>
    Array.isArray(item.payload[field]) || WHERE_STORY_LEAVES.includes(field) ? [] : `${identityKey(item)} ${field}`,
  );

/**
 * A sentence may be gone, or say the contrary by now, and the model quotes another one for what is so instead. That one is old, and told
 * something else until now. Gives a function that picks from a new answer what it says of those fields that `itemsBefore` told, and nothing
 * tells any longer.
 */
export function createInsteadFinder(itemsBefore: readonly ExtractedItem[], itemsNow: readonly ExtractedItem[]) {
  const lostKeys = new Set(itemsBefore.flatMap(keysOf));
  for (const key of itemsNow.flatMap(keysOf)) lostKeys.delete(key);
  return (item: ExtractedItem): ExtractedItem[] => {
    const otherFields = fieldsOf(item).filter((field) => !lostKeys.has(`${identityKey(item)} ${field}`));
    return otherFields.length < fieldsOf(item).length ? [withoutFields(item, otherFields)] : [];
  };
}
