import { linkEventVariantPair } from '../../../services/timeline/eventVariants';
import { at, plantScene, who } from '../../map/movementFixtures';

export const [REALITY_A, REALITY_B] = ['authored:trial-reality-a', 'authored:trial-reality-b'];

/** One scene in two realities, which puts its one character in two places at once. */
export function plantTrialRealities(character: string, otherPlace: string): void {
  plantScene(30, [who(character, null), at('The Old Bailey', null)], { id: REALITY_A, title: 'The trial' });
  plantScene(30, [who(character, null), at(otherPlace, null)], { id: REALITY_B, title: 'The trial (acquitted)' });
  linkEventVariantPair(REALITY_A, REALITY_B, 'human');
}
