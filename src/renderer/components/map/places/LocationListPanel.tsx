import { useMemo, useState } from 'react';
import { inNameOrder } from '../../../../shared/common/collator';
import { counted } from '../../../../shared/common/counted';
import { filterList } from '../../../../shared/common/listSearch';
import { isPositioned } from '../../../../shared/map/places/placePositions';
import { sourcesEmptyState } from '../../../../shared/map/places/placeSources';
import { detailFor } from '../../../../shared/map/places/placeWords';
import { BIBLE_KEY } from '../../../../shared/map/worklists/placementRows';
import type { BibleOnlyLocation } from '../../../../shared/types/map/frames';
import type { MapFrame, MapPlace } from '../../../../shared/types/map/map';
import type { AssembledMap } from '../../../../shared/types/map/places';
import { PanelSection } from '../../audits/frame/AuditFrame';
import { Button } from '../../shared/buttons/Button';
import { ListSearch } from '../../shared/lists/ListSearch';
import { useListSearch } from '../../shared/lists/useListSearch';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import { FindingRow } from './FindingRow';
import { PanelGroup } from './PanelGroup';
import { PanelList } from './PanelList';
import { PLACE_NOUN } from './PlaceChoice';

interface LocationsProps {
  data: AssembledMap | null;
  frames: readonly MapFrame[];
  /** Each new one replaces what stands in the search box. */
  seedQuery: string | null;
  /** The places under one marker; none means all places. */
  restrictToIds: readonly string[];
  editing: boolean;
  bibleOnly: readonly BibleOnlyLocation[];
  /** The id of a place, or `BIBLE_KEY` and the name of a location. */
  armedId: string | null;
  onFocus(placeId: string): void;
  onOpenInspector(placeId: string): void;
  onClearRestrict(): void;
  onArmPlace(placeId: string, name: string): void;
  onArmBible(name: string): void;
}

const armWords = (armed: boolean): string => (armed ? 'Armed — click the globe' : 'Place');

function locationRows(places: readonly MapPlace[], frames: readonly MapFrame[], onlyIds: ReadonlySet<string>) {
  const framesById = new Map(frames.map(({ id, name, frameKind }) => [id, { name, kind: frameKind }]));
  const membershipsOf = (place: MapPlace) => place.frames.flatMap(({ frameId }) => framesById.get(frameId) ?? []);
  return places
    .filter(({ id }) => onlyIds.size === 0 || onlyIds.has(id))
    .sort((one, other) => inNameOrder(one.name, other.name))
    .map((place) => ({ place, detail: detailFor(place, membershipsOf(place)) }));
}

/** Every place by its name. It arms a placement, and leaves the placing to the page. */
export function LocationListPanel(props: LocationsProps) {
  const { data, frames, seedQuery, restrictToIds, editing, bibleOnly, armedId } = props;
  const rows = useMemo(
    () => locationRows(data?.places ?? [], frames, new Set(restrictToIds)),
    [data, frames, restrictToIds],
  );
  const search = useListSearch(rows, ({ place, detail }) => [place.name, detail], PLACE_NOUN);
  const [seeded, setSeeded] = useState<string | null>(null);
  if (seeded !== seedQuery) {
    setSeeded(seedQuery);
    if (seedQuery) search.box.onChange(seedQuery);
  }

  if (!data) return <PanelSection title="Locations">{null}</PanelSection>;
  const offersBible = editing && bibleOnly.length > 0;
  const positioned = rows.filter(({ place }) => isPositioned(place)).length;
  const inBibleOnly =
    !editing && bibleOnly.length > 0
      ? ` · ${bibleOnly.length} more in the bible only — turn on Edit to place them`
      : '';
  return (
    <PanelSection title="Locations" aside={<Note>{rows.length}</Note>}>
      {restrictToIds.length > 0 && (
        <Callout
          tone="accent"
          actions={
            <Button small onClick={props.onClearRestrict}>
              Show all
            </Button>
          }
        >
          {`${counted(rows.length, 'place')} share one coordinate · ${counted(data.places.length - rows.length, 'other')} hidden`}
        </Callout>
      )}
      {rows.length > 0 && (
        <Note>{`${positioned} of ${rows.length} can be centred · click a name to find it on the globe${inBibleOnly}`}</Note>
      )}
      {(rows.length > 0 || offersBible) && (
        <ListSearch label="Search locations" placeholder="Search places, kinds, frames…" {...search.box} />
      )}
      {rows.length === 0 && <NoPlaces editing={editing} inBible={bibleOnly.length} />}
      <PanelList
        key={search.query}
        label="Locations"
        height={offersBible ? 'tall' : 'rows'}
        rows={search.rows}
        rowKey={({ place }) => place.id}
        chosen={armedId}
        renderRow={({ place, detail }) => (
          <FindingRow
            title={place.name}
            detail={detail}
            focusId={isPositioned(place) ? place.id : null}
            onFocus={props.onFocus}
            action={{ label: 'Inspector', onClick: () => props.onOpenInspector(place.id) }}
            secondaryAction={
              editing &&
              !isPositioned(place) && {
                label: armWords(armedId === place.id),
                title: 'Click, then click the globe where it belongs (provisional until Mark as canon)',
                onClick: () => props.onArmPlace(place.id, place.name),
              }
            }
          />
        )}
      />
      {offersBible && <BibleOnly {...props} query={search.query} />}
    </PanelSection>
  );
}

function NoPlaces({ editing, inBible }: { editing: boolean; inBible: number }) {
  const { title, detail } = sourcesEmptyState(0);
  const fromBible = editing
    ? ' Or place a Location from the bible, below.'
    : ` ${inBible} ${inBible === 1 ? 'Location is' : 'Locations are'} in the bible and not on the map — turn on Edit to place them.`;
  return (
    <Callout tone="muted" title={title}>
      {inBible > 0 ? detail + fromBible : detail}
    </Callout>
  );
}

function BibleOnly({ bibleOnly, query, armedId, onArmBible }: LocationsProps & { query: string }) {
  const { rows } = useMemo(
    () => filterList(bibleOnly, query, ({ name, locationType }) => [name, locationType]),
    [bibleOnly, query],
  );
  return (
    <PanelGroup
      title={`In the bible, not on the map · ${bibleOnly.length}`}
      note="Click Place, then click the globe. It lands dashed (provisional) until you mark it as canon."
    >
      {rows.length === 0 && <Note>None match the search.</Note>}
      <PanelList
        label="In the bible, not on the map"
        rows={rows}
        rowKey={({ name }) => BIBLE_KEY + name}
        chosen={armedId}
        renderRow={({ name, locationType }) => (
          <FindingRow
            title={name}
            detail={[locationType, 'bible only — no map row yet'].filter(Boolean).join(' · ')}
            action={{ label: armWords(armedId === BIBLE_KEY + name), onClick: () => onArmBible(name) }}
          />
        )}
      />
    </PanelGroup>
  );
}
