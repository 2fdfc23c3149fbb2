import { memo, useMemo, useState } from 'react';
import { isInertQuery, matchesQuery } from '../../../../shared/common/listSearch';
import type { MapOnlyPlace, PlacePromotion } from '../../../../shared/types/map/places';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Fold } from '../../shared/layout/Fold';
import { RowText } from '../../shared/lists/RowText';
import { TickBar } from '../../shared/lists/TickBar';
import { useTicks } from '../../shared/lists/useTicks';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Badge } from '../../shared/status/Chip';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';

const NO_PLACES: MapOnlyPlace[] = [];
const nameOf = ({ name }: MapOnlyPlace): string => name;

function receiptOf({ promoted, skipped }: PlacePromotion): string {
  const reasons = skipped.map(({ name, reason }) => `${name} (${reason})`).join('; ');
  return `Added ${promoted.length} to the bible.${skipped.length > 0 ? ` Skipped ${skipped.length}: ${reasons}` : ''}`;
}

/** The places that only the map has, for the author to take into the bible. */
export const MapOnlySection = memo(function MapOnlySection({ query }: { query: string }) {
  const locations = useWritingStore((store) => store.locations);
  const { data } = useRequest(() => taleweft.map.mapOnlyPlaces().catch(() => NO_PLACES), [], [locations]);
  const places = data ?? NO_PLACES;
  const matches = useMemo(
    () => places.filter(({ name, placeKind }) => matchesQuery([name, placeKind], query)),
    [places, query],
  );
  const ticks = useTicks({ rows: matches, allRows: places, rowKey: nameOf });
  const [receipt, setReceipt] = useState<string | null>(null);
  const approve = useAction(
    async () => {
      setReceipt(null);
      setReceipt(receiptOf(await useWritingStore.getState().promoteMapPlaces(ticks.rows.map(nameOf))));
      ticks.clear();
    },
    (sentence) => `Nothing was added: ${sentence}`,
  );

  return (
    <section aria-label="Only on the map">
      <Fold
        flush
        title="Only on the map"
        count={isInertQuery(query) ? places.length : `${matches.length} of ${places.length}`}
      >
        {data && (
          <Note>
            These places are on the map but have no bible location yet. Approving one adds a blank bible entry with the
            same name; its kind and position on the map do not change.
          </Note>
        )}
        {(matches.length > 0 || ticks.hiddenCount > 0) && (
          <TickBar ticks={ticks}>
            <Button
              small
              tone="accent"
              hint="Add every ticked place that is shown to the bible"
              busy={approve.busy && 'Adding…'}
              disabled={ticks.rows.length === 0}
              onClick={() => void approve.run()}
            >
              {`Approve ${ticks.rows.length} selected`}
            </Button>
          </TickBar>
        )}
        {receipt && <Note role="status">{receipt}</Note>}
        <Failure sentence={approve.failure} />
        {data?.length === 0 && <Note>Every place on the map has a bible location.</Note>}
        {matches.length > 0 && (
          <VirtualList
            key={query}
            label="Places only on the map"
            look="plain"
            height="tall"
            rows={matches}
            rowKey={nameOf}
            ticks={{ of: ticks, labelOf: nameOf }}
            renderRow={({ name, placeKind }) => <RowText title={name} aside={<Badge>{placeKind}</Badge>} />}
          />
        )}
      </Fold>
    </section>
  );
});
