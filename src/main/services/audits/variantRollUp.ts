import { PROFILE_TABLE } from '../../../shared/identity/nameSites';
import { closeGroups } from '../../../shared/records/variantGroups';
import { groupTitle, variantLabelOf } from '../../../shared/records/variantNames';
import type { VariantGroup, VariantKind, VariantRollUp } from '../../../shared/types/records/variants';
import { listTexts } from '../../db/queries/identity/tableRows';
import { listVariantLinks } from '../../db/queries/records/variants/entityVariants';
import { listEventTitles } from '../../db/queries/timeline/storyEvents';
import { groupEventVariants } from '../timeline/eventVariants';

/** A member whose record is gone stays in its group, so that the author sees the loose link. */
function assembleNamedAxis(kind: VariantKind, existingNames: Iterable<string>): VariantGroup[] {
  const existing = new Set(existingNames);
  return closeGroups(listVariantLinks(kind)).map((names) => ({
    key: names[0] ?? '',
    title: groupTitle(names),
    members: names.map((ref) => ({ ref, display: ref, label: variantLabelOf(ref), missing: !existing.has(ref) })),
  }));
}

const assembleRecords = (kind: VariantKind) => assembleNamedAxis(kind, listTexts(PROFILE_TABLE[kind], 'name'));

/** Two faces of one person are another axis, and make no figure. */
const assembleFigures = (): VariantGroup[] => assembleRecords('character');

const DELETED_SCENE = '(deleted scene)';

function assembleScenes(): VariantGroup[] {
  const titles = listEventTitles();
  return groupEventVariants().map((ids) => {
    const members = ids.map((ref) => {
      const title = titles.get(ref) ?? '';
      return { ref, display: title || DELETED_SCENE, label: variantLabelOf(title), missing: !titles.has(ref) };
    });
    // Ids are random, so the first member is as often a variant as the scene that it was made from.
    const existing = members.filter(({ missing }) => !missing);
    const titleScene = existing.find(({ label }) => label === '') ?? existing[0];
    return { key: ids[0] ?? '', title: titleScene?.display ?? DELETED_SCENE, members };
  });
}

export const assembleVariantRollUp = (): VariantRollUp => ({
  figures: assembleFigures(),
  scenes: assembleScenes(),
  places: assembleRecords('location'),
  props: assembleRecords('prop'),
});
