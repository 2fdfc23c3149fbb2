import type { Steps } from '../../../../shared/common/steps';
import { asList } from '../../../../shared/common/unknownValues';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { withoutQuotes } from '../../../db/queries/ingestion/candidates';
import { fieldsOf, type Payload, withoutFields } from '../findings/recordFields';

/**
 * Parts a finding by what becomes of each thing that it tells. Of a list, each entry is judged by itself. All parts keep the name and
 * the ends that say whom it is about.
 */
export function* partFinding<Found extends ExtractedItem, Part>(
  found: Found,
  partOf: (field: string, value: unknown) => Steps<Part>,
): Steps<(part: Part) => Found> {
  const { payload } = found;
  const parts = new Map<Part, Payload>();
  for (const field of fieldsOf(found)) {
    const isList = Array.isArray(payload[field]);
    for (const value of [payload[field]].flat()) {
      const part = yield* partOf(field, isList ? [value] : value);
      const told = parts.get(part) ?? {};
      parts.set(part, { ...told, [field]: isList ? [...asList(told[field]), value] : value });
    }
  }
  return (part) => {
    const told = parts.get(part) ?? {};
    const others = fieldsOf(found).filter((field) => !(field in told));
    return withoutFields({ ...found, payload: { ...payload, ...told } }, others);
  };
}

/** Without these quotations, and what nothing else speaks for. */
export function withoutQuoted(found: ExtractedItem, isGone: (entry: FieldProvenanceEntry) => boolean): ExtractedItem {
  const left = withoutQuotes({ ...found, fieldProvenance: found.fields ?? [] }, isGone);
  return { ...found, payload: left.payload, fields: left.fieldProvenance };
}
