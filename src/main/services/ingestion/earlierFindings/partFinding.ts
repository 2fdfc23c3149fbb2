import type { Steps } from '../../../../shared/common/steps';
import { asList } from '../../../../shared/common/unknownValues';
import type { ExtractedItem, FieldProvenanceEntry } from '../../../../shared/types/ingestion/extraction';
import { withoutQuotes } from '../../../db/queries/ingestion/candidates';
import { fieldsOf, type Payload, withoutFields } from '../findings/recordFields';

/**
 * Parts a finding by what `partOf` says of each value that it tells; of a list, of each entry. The answer gives the part of which that was
 * said. All parts keep the name and the ends that say whom it is about.
 */
export function* partFinding<Found extends ExtractedItem, Part>(
  item: Found,
  partOf: (field: string, value: unknown) => Steps<Part>,
): Steps<(part: Part) => Found> {
  const { payload } = item;
  const parts = new Map<Part, Payload>();
  for (const field of fieldsOf(item)) {
    const isList = Array.isArray(payload[field]);
    for (const value of [payload[field]].flat()) {
      const part = yield* partOf(field, isList ? [value] : value);
      const payloadOfPart = parts.get(part) ?? {};
      parts.set(part, { ...payloadOfPart, [field]: isList ? [...asList(payloadOfPart[field]), value] : value });
    }
  }
  return (part) => {
    const payloadOfPart = parts.get(part) ?? {};
    const otherFields = fieldsOf(item).filter((field) => !(field in payloadOfPart));
    return withoutFields({ ...item, payload: { ...payload, ...payloadOfPart } }, otherFields);
  };
}

/** A finding without the quotations that are gone, and without the values for which nothing else speaks. */
export function withoutQuoted(item: ExtractedItem, isGone: (entry: FieldProvenanceEntry) => boolean): ExtractedItem {
  const remainder = withoutQuotes({ ...item, fieldProvenance: item.fields ?? [] }, isGone);
  return { ...item, payload: remainder.payload, fields: remainder.fieldProvenance };
}
