import { PROFILE_TABLE } from '../../../shared/identity/nameSites';
import { closeGroups } from '../../../shared/records/variantGroups';
import { groupTitle, variantLabelOf } from '../../../shared/records/variantNames';
import type { VariantGroup, VariantKind, VariantRollUp } from '../../../shared/types/variants';
import { listTexts } from '../../db/queries/identity/tableRows';
import { listVariantLinks } from '../../db/queries/records/variants/entityVariants';

/** A member whose record is gone stays in its group, so that the author sees the loose link. */
export function assembleNamedAxis(kind: VariantKind, existingNames: Iterable<string>): VariantGroup[] {
  const existing = new Set(existingNames);
  return closeGroups(listVariantLinks(kind)).map((names) => ({
    key: names[0] ?? '',
    title: groupTitle(names),
    members: names.map((ref) => ({ ref, display: ref, label: variantLabelOf(ref), missing: !existing.has(ref) })),
  }));
}

const assembleRecords = (kind: VariantKind) => assembleNamedAxis(kind, listTexts(PROFILE_TABLE[kind], 'name'));

/** Two faces of one person are another axis, and make no figure. */
export const assembleFigures = (): VariantGroup[] => assembleRecords('character');

export const assembleVariantRollUp = (): VariantRollUp => ({
  figures: assembleFigures(),
  places: assembleRecords('location'),
  props: assembleRecords('prop'),
});
