import { isPositioned } from '../../../../../shared/map/places/placePositions';
import { positionText } from '../../../../../shared/map/places/placeWords';
import type { MapFrame, MapPlace, PlaceRelation } from '../../../../../shared/types/map/map';
import { PanelSection } from '../../../audits/frame/AuditFrame';
import { Button } from '../../../shared/buttons/Button';
import { Stack } from '../../../shared/layout/Stack';
import { Badge } from '../../../shared/status/Chip';
import { DetailList } from '../../../shared/status/DetailList';
import { Note } from '../../../shared/status/Note';
import { RemoveNewLocation } from '../../RemoveNewLocation';
import { CanonButton, type PlaceEdits, PlaceKindChoice, TerrainField } from '../placeControls';
import { ConnectionsEditor, type ConnectionsProps } from './ConnectionsEditor';
import { ExactCoordinateEditor } from './ExactCoordinateEditor';
import { Relations } from './Relations';

interface InspectorProps extends PlaceEdits, ConnectionsProps {
  relations: readonly PlaceRelation[];
  frames: readonly MapFrame[];
  /** Null when the page can't tell. */
  inBible: boolean | null;
  onClearPosition(placeId: string): void;
  onRemovedNew(): void;
  /** The next click on the globe is to place it. */
  onPlace(placeId: string): void;
  onOpenFrame(placeId: string, frameId: string): void;
  onSetExactPosition(placeId: string, lat: number, lon: number): void;
  onOpenInWritersRoom(name: string): void;
}

/** What is known of the place that is chosen on the globe. The page writes each edit, and hands the place in anew. */
export function MapSidePanel({ selected, ...props }: Omit<InspectorProps, 'selected'> & { selected: MapPlace | null }) {
  return (
    <PanelSection title="Inspector">
      {selected ? <Inspector selected={selected} {...props} /> : <Note>Click a place on the globe to inspect it.</Note>}
    </PanelSection>
  );
}

function Inspector(props: InspectorProps) {
  const { selected, onSetExactPosition } = props;
  const { id, name, uncertain, positionSource } = selected;
  const position = isPositioned(selected) ? positionText(selected) : 'unpositioned — no resolvable coordinate';
  const source = positionSource === 'registered' ? 'registered (from frame geometry)' : positionSource;
  return (
    <div className="space-y-5">
      <Description {...props} />
      <TerrainField place={selected} onSetPlaceTerrain={props.onSetPlaceTerrain} />
      <Stack>
        <DetailList
          details={[
            { label: 'Position', value: position },
            { label: 'Position source', value: source },
          ]}
        />
        <PositionButtons {...props} />
        <RemoveNewLocation placeId={id} name={name} uncertain={uncertain} onRemoved={props.onRemovedNew} />
      </Stack>
      <ExactCoordinateEditor key={id} place={selected} onSubmit={(lat, lon) => onSetExactPosition(id, lat, lon)} />
      <Relations {...props} />
      <ConnectionsEditor {...props} />
    </div>
  );
}

function Description({ selected, inBible, onOpenInWritersRoom, onSetPlaceKind }: InspectorProps) {
  const { name, description, uncertain } = selected;
  return (
    <Stack>
      <div className="text-sm">
        <p className="font-serif text-2xl wrap-anywhere text-text-strong">{name}</p>
        {inBible === false ? (
          <Note>Map-only — not in your story bible.</Note>
        ) : (
          <Button tone="link" hint={`Open "${name}" in the Writers Room`} onClick={() => onOpenInWritersRoom(name)}>
            Open in Writers Room →
          </Button>
        )}
      </div>
      <div className="flex flex-wrap items-center gap-2">
        <PlaceKindChoice place={selected} onSetPlaceKind={onSetPlaceKind} />
        {uncertain && (
          <Badge dashed tone="warning">
            uncertain
          </Badge>
        )}
        {!isPositioned(selected) && <Badge>unpositioned</Badge>}
      </div>
      {description.trim() === '' ? (
        <Note>No description recorded for this place.</Note>
      ) : (
        <p className="font-serif wrap-anywhere whitespace-pre-line">{description}</p>
      )}
    </Stack>
  );
}

function PositionButtons({ selected, frames, onSetCanon, onClearPosition, onPlace, onOpenFrame }: InspectorProps) {
  const positioned = isPositioned(selected);
  const nameOfFrame = (frameId: string) =>
    (selected.frames.length > 1 && frames.find(({ id }) => id === frameId)?.name) || 'local map';
  return (
    <div className="flex flex-wrap gap-2 pt-1">
      {positioned && <CanonButton place={selected} onSetCanon={onSetCanon} />}
      {positioned && (
        <Button
          small
          hint="Take this place off the globe. Its position is removed; Re-derive may place it again, otherwise it waits in Unplaced"
          onClick={() => onClearPosition(selected.id)}
        >
          Clear position
        </Button>
      )}
      <Button
        small
        tone={positioned ? 'plain' : 'accent'}
        hint="Click the globe to set this place's position durably (provisional until marked canon)"
        onClick={() => onPlace(selected.id)}
      >
        {positioned ? 'Re-place on globe' : 'Place on globe'}
      </Button>
      {selected.frames.map(({ frameId }) => (
        <Button
          key={frameId}
          small
          hint="Open the local map of this frame, centered on this place"
          onClick={() => onOpenFrame(selected.id, frameId)}
        >
          {`Open ${nameOfFrame(frameId)} →`}
        </Button>
      ))}
    </div>
  );
}
