import { useMemo } from 'react';
import { counted } from '../../../../../shared/common/counted';
import { isPositioned } from '../../../../../shared/map/places/placePositions';
import { batchHead, confirmSentence, summariseBatch } from '../../../../../shared/map/places/refBatch';
import type { MapPlace } from '../../../../../shared/types/map/map';
import { Button } from '../../../shared/buttons/Button';
import { Tick } from '../../../shared/fields/Tick';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../Inset';
import { PlaceChoice, usePlaceChoice } from '../PlaceChoice';
import type { useRefSelection } from './useRefSelection';

export interface BatchProps {
  places: readonly MapPlace[];
  busy: boolean;
  /** How many rows of the Movers list the ticked settings strand; null while that is being counted. */
  batchCost: number | null;
  onBatchAssign(refs: string[], placeName: string): void;
}

/** Points all ticked settings at one place. */
export function BatchBox({
  ticks,
  places,
  busy,
  batchCost,
  onBatchAssign,
}: BatchProps & { ticks: ReturnType<typeof useRefSelection> }) {
  const target = usePlaceChoice(useMemo(() => places.map(({ name }) => name), [places]));
  const summary = summariseBatch(ticks.selected, ticks.rows, batchCost ?? 0);
  const targetPositioned = places.some((place) => place.name === target.chosen && isPositioned(place));

  function assign(): void {
    onBatchAssign([...ticks.selected], target.chosen);
    ticks.clear();
    target.clear();
  }

  return (
    <>
      {summary.refs > 0 && (
        <Inset>
          <p className="font-medium text-text-strong">{`${summary.refs} selected · ${counted(summary.scenes, 'scene')}`}</p>
          <PlaceChoice
            of={target}
            label="Assign selected to place"
            searchLabel="Search places to assign the selected settings to"
            noChoice="Choose one place for all of them…"
          />
          {target.chosen !== '' && (
            <Note role="status" tone="plain">
              {batchCost === null
                ? `${batchHead(summary.refs, target.chosen)} Counting rows…`
                : confirmSentence(summary, target.chosen, targetPositioned)}
            </Note>
          )}
          <div className="flex flex-wrap gap-2">
            <Button small tone="primary" disabled={busy || target.chosen === ''} onClick={assign}>
              Assign
            </Button>
            <Button small tone="quiet" onClick={ticks.clear}>
              Clear selection
            </Button>
          </div>
        </Inset>
      )}
      <div title="Select all shown">
        <Tick
          label={`select all ${ticks.shownCount} shown`}
          note="(shift-click for a range)"
          checked={summary.refs > 0 && summary.refs === ticks.shownCount}
          onChange={ticks.toggleShown}
        />
      </div>
    </>
  );
}
