/*
 * Recomputes the tuning proposals on each call and picks one by its tunable id, throwing when none
 * matches.
 */
import type { TuningProposal } from '../../../../shared/types/upkeep/tuning';
import { computeTuning } from '../../../services/upkeep/tuningEstimator';

export function proposalFor(id: string): TuningProposal {
  const proposal = computeTuning().proposals.find(({ tunableId }) => tunableId === id);
  if (!proposal) throw new Error('registry missing a seeded tunable');
  return proposal;
}
