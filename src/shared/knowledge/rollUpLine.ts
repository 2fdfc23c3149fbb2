/*
 * Sums up four lists of variant groups in one line: figures and scenes are mentioned even when
 * empty, places and props only when they have groups.
 */
import { counted } from '../common/counted';
import type { VariantGroup, VariantRollUp } from '../types/records/variants';

/**
 * Groups of 2 and 3 members count as 2 in 5. Null leaves the caller to choose other words or none.
 */
function groupsLine(groups: readonly VariantGroup[], noun: string, membersWord: string): string | null {
  const members = groups.reduce((sum, group) => sum + group.members.length, 0);
  return groups.length === 0 ? null : `${counted(groups.length, noun)} in ${members} ${membersWord}`;
}

/** How much of the story exists in several versions. */
export const rollUpLine = ({ figures, scenes, places, props }: VariantRollUp): string =>
  [
    groupsLine(figures, 'figure', 'variants') ?? 'No figure has a second variant',
    groupsLine(scenes, 'scene', 'realities') ?? 'no scene has a second reality',
    groupsLine(places, 'place', 'variants'),
    groupsLine(props, 'prop', 'variants'),
  ]
    .filter((part) => part !== null)
    .join(' · ');
