import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import type { ExtractedItem } from '../../../../shared/types/ingestion/extraction';
import { fieldsOf, withoutFields } from '../findings/recordFields';

/**
 * Parts a finding by what becomes of each thing that it tells. Of a list, each entry is judged by itself. All parts keep the name and
 * the ends that say whom it is about.
 */
export function* partFinding<Found extends ExtractedItem, Part>(
  found: Found,
  partOf: (field: string, value: unknown) => Steps<Part>,
): Steps<(part: Part) => Found> {
  const { payload } = found;
  const told: { field: string; value: unknown; part: Part }[] = [];
  for (const field of fieldsOf(found)) {
    for (const value of [payload[field]].flat())
      told.push({ field, value, part: yield* partOf(field, Array.isArray(payload[field]) ? [value] : value) });
  }
  return (part) => {
    const own = groupBy(
      told.filter((one) => one.part === part),
      ({ field }) => field,
    );
    const lists = [...own].filter(([field]) => Array.isArray(payload[field]));
    const entries = Object.fromEntries(lists.map(([field, some]) => [field, some.map(({ value }) => value)]));
    const others = fieldsOf(found).filter((field) => !own.has(field));
    return withoutFields({ ...found, payload: { ...payload, ...entries } }, others);
  };
}
