/*
 * Runs the derivation of the map and tells the author what came of it. `handleDerive` begins the
 * run and turns its answer or failure into a `RunOutcome`; the callback given to
 * `useRunAcrossVisits` shows that outcome and rereads all that hangs on positions.
 */
import { describeRunOutcome, type RunOutcome } from '../../../../shared/ai/runOutcome';
import { counted } from '../../../../shared/common/counted';
import type { Cancelled } from '../../../../shared/types/ipc/series';
import type { DeriveScope, MapDeriveSummary } from '../../../../shared/types/map/places';
import { useRunAcrossVisits } from '../../../hooks/useRunAcrossVisits';
import type { MapData } from '../useMapData';
import type { View } from '../useView';

const MOST_NAMED = 8;

/**
 * Ten names give the first eight and " and 2 more"; eight or fewer are listed whole.
 */
function listSome(names: readonly string[]): string {
  const unnamed = names.length - MOST_NAMED;
  return names.slice(0, MOST_NAMED).join(', ') + (unnamed > 0 ? ` and ${unnamed} more` : '');
}

function deriveReport(answer: MapDeriveSummary | Cancelled): string {
  if ('cancelled' in answer) return 'The map was not derived. Nothing has changed.';
  const { placesUpserted, relationsUpserted, prunedNames, unresolved, lost, warning } = answer;
  // Lines that don't apply are false and fall out in the filter, so the report may be the first
  // line alone.
  return [
    `Derived ${counted(placesUpserted, 'place')} and ${counted(relationsUpserted, 'relation')}.`,
    unresolved > 0 && `${counted(unresolved, 'place')} could not be positioned from those you have placed.`,
    prunedNames.length > 0 && `Taken off the map: ${listSome(prunedNames)}.`,
    lost.positions.length > 0 && `No longer positioned: ${listSome(lost.positions)}.`,
    lost.relations > 0 && `No longer found: ${counted(lost.relations, 'relation')} of the last derivation.`,
    warning,
  ]
    .filter(Boolean)
    .join('\n');
}

/** The derivation of all places, also one that was begun at an earlier visit. */
export function useDerivation(map: MapData, { setNotice, setSelectedId }: View) {
  const { isRunning, begin } = useRunAcrossVisits<RunOutcome>('derivation', async (outcome) => {
    // The report is shown before the reread. If that fails, its problem takes the place of the
    // report.
    setNotice(outcome);
    await map.rereadPositions().catch((problem: unknown) => setNotice(describeRunOutcome(problem)));
  });

  function handleDerive(scope: DeriveScope): void {
    setNotice(null);
    // Now and not at the end, when she may be typing about another place.
    setSelectedId(null);
    // Both branches resolve to an outcome, so a failed derivation reaches the callback above like
    // a finished one.
    begin(() =>
      taleweft.map.derive(scope).then(
        (answer): RunOutcome => ({ kind: 'refused', message: deriveReport(answer) }),
        (problem: unknown) => describeRunOutcome(problem),
      ),
    );
  }

  return { deriving: isRunning, handleDerive };
}
