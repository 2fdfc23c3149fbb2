/*
 * Runs three checks of how far variant links reach, into the graph, the map and the roll-up, on
 * one series that starts empty. They share its rows, and the roll-up check comes last because it
 * reads places that the map check has linked. It then tests which sets of names converge within
 * the assembled groups.
 */
import { convergingFiguresIn } from '../../../../../shared/records/variantGroups';
import type { VariantGroup } from '../../../../../shared/types/records/variants';
import { deleteLocationProfile } from '../../../../db/queries/records/locationProfiles';
import { upsertPropProfile } from '../../../../db/queries/records/propProfiles';
import { assembleVariantRollUp } from '../../../../services/audits/variantRollUp';
import { CLOSINGS } from '../../../kit/closings';
import { type Expectations, expectationsOf } from '../../../kit/expectations';
import { selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries } from '../../../kit/series';
import { checkGraphReach } from './graphReach';
import { DOCKS, FIGURES, linkChains, TOWERS, VAULTS } from './links';
import { checkMapReach } from './mapReach';

const REVOLVERS = ['The service revolver', 'The service revolver (1973 NYC)'];

const refsOf = ({ members }: VariantGroup): string[] => members.map(({ ref }) => ref);

/**
 * Reduces each group to the title and refs that the rule takes. The count depends on the axis:
 * both vaults give 1 among the places and 0 among the figures.
 */
function convergencesIn(present: string[], groups: VariantGroup[]): number {
  const named = groups.map((group) => ({ title: group.title, memberRefs: refsOf(group) }));
  return convergingFiguresIn(present, named).length;
}

function checkRollUp({ equal }: Expectations): void {
  // Needed again, since both earlier checks delete the links of every kind and the map check
  // restores only those of the places.
  linkChains('character', ...FIGURES);
  for (const name of REVOLVERS) upsertPropProfile({ name });
  linkChains('prop', REVOLVERS);
  const { figures, scenes, places, props } = assembleVariantRollUp();
  equal(
    '15. the roll-up carries places, each with a title and a key',
    places.map((group) => [group.title, group.key, refsOf(group)]),
    [DOCKS, VAULTS, TOWERS].map((names) => [names[0], names[0], names]),
  );
  equal('16. and props', props.map(refsOf), [REVOLVERS]);
  equal('16b. which leave the figures as they were', figures.map(refsOf), FIGURES);
  equal('16c. and make no scene', scenes, []);
  // Only the record goes, not the link. The roll-up is assembled anew below because `places` was
  // read before the deletion.
  deleteLocationProfile('Tower (alt)');
  const towers = assembleVariantRollUp().places.find(({ key }) => key === 'Tower');
  equal(
    '15b. a member whose record is gone stays, marked as missing',
    towers?.members.map(({ missing }) => missing),
    [false, true],
  );
  equal(
    '17. two variants of one place converge',
    [convergencesIn(VAULTS, places), convergencesIn(VAULTS, figures)],
    [1, 0],
  );
  equal(
    '17b. two different places do not, nor does somebody alone',
    [convergencesIn(['The Vault', 'Home'], places), convergencesIn(['Bob'], figures)],
    [0, 0],
  );
}

export const runVariantReachSmoke = (): Promise<0 | 1> =>
  selfCheck({ name: 'VARIANT_REACH', closing: CLOSINGS.passedAndFailed }, (recorder) =>
    withEmptySeries(() => {
      // The order matters: checkMapReach leaves the place links that checkRollUp expects.
      for (const check of [checkGraphReach, checkMapReach, checkRollUp]) check(expectationsOf(recorder));
    }),
  );
