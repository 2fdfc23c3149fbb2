import {
  deleteVariantReason,
  getVariantReason,
  setVariantReason,
} from '../../../db/queries/records/variants/variantReasons';

/** A mint and its undo leave the author's own words alone: no History keeps a reason, so nothing could bring it back. */

const isAuthors = (axis: string, ref: string): boolean => getVariantReason(axis, ref)?.recordedBy === 'human';

export function setToolReason(axis: string, ref: string, reason: string): void {
  if (!isAuthors(axis, ref)) setVariantReason(axis, ref, reason, 'tool');
}

export function deleteToolReason(axis: string, ref: string): void {
  if (!isAuthors(axis, ref)) deleteVariantReason(axis, ref);
}
