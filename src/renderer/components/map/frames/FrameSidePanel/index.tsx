import { useMemo } from 'react';
import { countVertices } from '../../../../../shared/map/terrain/importRegistration';
import type { FrameAssembly } from '../../../../../shared/types/map/frames';
import type { MapPlace, TerrainFeature } from '../../../../../shared/types/map/map';
import { SearchChoice } from '../../../shared/fields/SearchChoice';
import { DetailList } from '../../../shared/status/DetailList';
import { Note } from '../../../shared/status/Note';
import { PLACE_NOUN } from '../../places/PlaceChoice';
import { EditQueue, type QueueProps } from './EditQueue';
import { FrameSummary, type SummaryActions } from './FrameSummary';
import { type PlaceActions, PlaceDetails } from './PlaceDetails';

/** The column beside a local map: what waits to be put on it, and what is selected. The page does all the writing. */
export function FrameSidePanel({
  data,
  selected,
  onFindPlace,
  ...props
}: QueueProps &
  PlaceActions &
  SummaryActions & {
    data: FrameAssembly | null;
    selected: { kind: 'place' | 'feature'; id: string } | null;
    onFindPlace(placeId: string): void;
  }) {
  if (!data) return <Note>Select a frame to inspect it.</Note>;
  const place = selected?.kind === 'place' && data.places.find(({ id }) => id === selected.id);
  const feature = selected?.kind === 'feature' && data.terrainFeatures.find(({ id }) => id === selected.id);
  return (
    <div key={data.frame.id} className="space-y-5">
      {data.places.length > 0 && <PlaceFinder places={data.places} onFind={onFindPlace} />}
      {props.editing && <EditQueue members={data.places} {...props} />}
      {place && <PlaceDetails key={place.id} place={place} {...props} />}
      {feature && <FeatureDetails feature={feature} />}
      {!place && !feature && <FrameSummary data={data} {...props} />}
    </div>
  );
}

/** On a crowded map most names are hidden, and the keyboard reaches no marker. */
function PlaceFinder({ places, onFind }: { places: readonly MapPlace[]; onFind(placeId: string): void }) {
  const options = useMemo(() => places.map(({ id, name }) => ({ value: id, label: name })), [places]);
  return (
    <SearchChoice
      wide
      hideLabel
      label="Find a place on this map"
      placeholder="Find a place on this map…"
      noun={PLACE_NOUN}
      value=""
      options={options}
      onChange={onFind}
    />
  );
}

const FeatureDetails = ({ feature }: { feature: TerrainFeature }) => (
  <DetailList
    details={[
      { label: 'Name', value: <span className="font-serif text-lg">{feature.name || '(unnamed)'}</span> },
      { label: 'Terrain kind', value: feature.featureKind },
      { label: 'Geometry', value: feature.geometryType },
      { label: 'Vertices', value: countVertices(feature.coordinates) },
      { label: 'Source', value: feature.source },
    ]}
  />
);
