import type { GatherKind } from '../../../../shared/types/audits/gather';
import { attachAnnotation, detachAnnotation, listEventAnnotations } from '../../../db/queries/audits/eventAnnotations';

export const pin = (eventId: string, kind: GatherKind, ref: string): void => attachAnnotation({ eventId, kind, ref });
export const unpin = (eventId: string, kind: GatherKind, ref: string): void => detachAnnotation({ eventId, kind, ref });

/** Sorted, each as "<kind>@<event>". */
export const pinsOf = (name: string): string[] =>
  listEventAnnotations()
    .filter(({ ref }) => ref === name)
    .map(({ kind, eventId }) => `${kind}@${eventId}`)
    .sort();
