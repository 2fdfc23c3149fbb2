/*
 * Lists what still has to be put on a local map: members without a position, and places or bible
 * locations that aren't on the frame yet. The first are placed one at a time through onPlace; the
 * second can be added singly, or ticked and put on one spot together. For the second list the rows
 * pass from placementRows through the search, then the cap, then the ticks, and that order decides
 * what a press can reach. Writing is left to the callbacks.
 */
import { useMemo, useState } from 'react';
import { capNote } from '../../../../../shared/common/listSearch';
import { type PlacementRow, placementRows } from '../../../../../shared/map/worklists/placementRows';
import type { BibleOnlyLocation } from '../../../../../shared/types/map/frames';
import type { MapPlace } from '../../../../../shared/types/map/map';
import { Button } from '../../../shared/buttons/Button';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { RowText } from '../../../shared/lists/RowText';
import { useListSearch } from '../../../shared/lists/useListSearch';
import { useTicks } from '../../../shared/lists/useTicks';
import { Note } from '../../../shared/status/Note';
import { PanelGroup } from '../../places/PanelGroup';
import { PanelList } from '../../places/PanelList';
import { PLACE_NOUN } from '../../places/PlaceChoice';
import { PlaceTogether } from '../PlaceTogether';

/** Also the most that one press can put on one spot. */
const FRAMELESS_ROW_CAP = 200;
/**
 * Both the label beside a location and a text the search looks through, so what is shown can also
 * be typed.
 */
const BIBLE_ONLY = 'bible only';

export interface QueueProps {
  /** The places that could still join this map. */
  framelessPlaces: readonly MapPlace[];
  bibleOnly: readonly BibleOnlyLocation[];
  placeManyReceipt: string | null;
  onPlace(placeId: string): void;
  /** With the id of a place, or with `BIBLE_KEY` and the name of a location. */
  onAddPlace(id: string): void;
  /** The ticks stay when it fails. */
  onPlaceMany(rows: PlacementRow[]): Promise<unknown>;
}

/** What waits to be put on a local map. */
export function EditQueue({ members, ...queue }: QueueProps & { members: readonly MapPlace[] }) {
  // Tested against null, not for falsiness: a member at 0, 0 has a position. One missing
  // coordinate is enough to be listed.
  const unpositioned = useMemo(
    () => members.filter(({ frameX, frameY }) => frameX === null || frameY === null),
    [members],
  );
  return (
    <div className="space-y-4 border-b border-border pb-4 empty:hidden">
      {unpositioned.length > 0 && (
        <PanelGroup title={`Unpositioned members · ${unpositioned.length}`}>
          <PanelList
            label="Unpositioned members"
            height="short"
            rowRem={2.5}
            rows={unpositioned}
            rowKey={({ id }) => id}
            renderRow={({ name }) => <RowText title={name} />}
            actions={({ id }) => (
              <Button small onClick={() => queue.onPlace(id)}>
                Place on map
              </Button>
            )}
          />
        </PanelGroup>
      )}
      <NotOnFrame {...queue} />
    </div>
  );
}

function NotOnFrame({ framelessPlaces, bibleOnly, placeManyReceipt, onAddPlace, onPlaceMany }: QueueProps) {
  const allRows = useMemo(() => placementRows(framelessPlaces, bibleOnly), [framelessPlaces, bibleOnly]);
  // A row without a placeId can also be found by the words “bible only”; a row with one goes by
  // its name alone.
  const search = useListSearch(allRows, ({ name, placeId }) => (placeId ? [name] : [name, BIBLE_ONLY]), PLACE_NOUN);
  // Of 350 matches the first 200 are shown, and capNote below is given 200 and 350. slice makes a
  // new array, so the memo keeps rows the same between renders while the search result is.
  const rows = useMemo(() => search.rows.slice(0, FRAMELESS_ROW_CAP), [search.rows]);
  const [ticked, setTicked] = useState<ReadonlySet<string>>(new Set());
  const ticks = useTicks({ rows, allRows, rowKey: ({ key }) => key, heldBy: [ticked, setTicked] });

  async function placeTicked(): Promise<void> {
    // The keys are taken before the await, as ticks can change while the request runs. With A and
    // B sent and C ticked meanwhile, the updater starts from the latest set and leaves C. A
    // rejected onPlaceMany skips the update, so A and B stay ticked for another try.
    const placed = new Set(ticks.rows.map(({ key }) => key));
    await onPlaceMany(ticks.rows);
    setTicked((keys) => new Set([...keys].filter((key) => !placed.has(key))));
  }

  // With no rows and no receipt this comes to nothing, and if there are no unpositioned members
  // either, the empty:hidden of the wrapper in EditQueue takes its border away.
  const receipt = placeManyReceipt && (
    <Note role="status" tone="plain">
      {placeManyReceipt}
    </Note>
  );
  // Placing the last of them empties the list, and is still told.
  if (allRows.length === 0) return receipt;
  const withheld = capNote(rows.length, search.rows.length, PLACE_NOUN);
  return (
    <PanelGroup title={`Not on this frame · ${allRows.length}`}>
      <ListSearch label="Search places not on this frame" placeholder="Search by name…" {...search.box} />
      {rows.length > 0 && (
        <PlaceTogether
          ticks={ticks}
          hint="Put every ticked place that is shown on ONE spot of this frame, as a group you drag together"
          onPlace={placeTicked}
        />
      )}
      {receipt}
      <PanelList
        key={search.query}
        label="Not on this frame"
        height="short"
        rowRem={2.5}
        rows={rows}
        rowKey={({ key }) => key}
        ticks={{ of: ticks, labelOf: ({ name }) => `Select ${name}` }}
        renderRow={({ name, placeId }) => (
          <RowText
            title={name}
            detail={
              !placeId && (
                <span title="In the bible, not yet on any map. Placing it makes its map row.">{BIBLE_ONLY}</span>
              )
            }
          />
        )}
        actions={({ key, placeId }) => (
          <Button small onClick={() => onAddPlace(placeId ?? key)}>
            Add to map
          </Button>
        )}
      />
      {withheld && <Note>{withheld}</Note>}
      <Note>Adding one lands it provisional (dashed) until you mark it canon.</Note>
    </PanelGroup>
  );
}
