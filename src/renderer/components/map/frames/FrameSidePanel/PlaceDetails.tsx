import { useEffect, useRef, useState } from 'react';
import { mapsOf } from '../../../../../shared/map/frames/frameWords';
import type { FrameKind, MapPlace } from '../../../../../shared/types/map/map';
import { ArmedButton } from '../../../shared/buttons/ArmedButton';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { DetailList } from '../../../shared/status/DetailList';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../../places/Inset';
import { CanonButton, type PlaceEdits, PlaceKindChoice, TerrainField } from '../../places/placeControls';
import { RemoveNewLocation } from '../../RemoveNewLocation';

export interface PlaceActions extends PlaceEdits {
  editing: boolean;
  /** The kind that a map nested in this one gets; null when nothing nests in it. */
  childKind: FrameKind | null;
  onRemovedNew(): void;
  onTakeOff(place: MapPlace): void;
  onCreateChild(place: MapPlace, name: string): void;
}

type DetailsProps = PlaceActions & { place: MapPlace };

export function PlaceDetails(props: DetailsProps) {
  const { place, editing, childKind } = props;
  const { id, name, frameX, frameY, uncertain } = place;
  const placed = frameX !== null && frameY !== null;
  const position = placed ? `x ${frameX.toFixed(1)}, y ${frameY.toFixed(1)}` : 'not placed in this frame';
  const source = place.framePositionSource === 'manual' ? 'author-placed (manual)' : 'import / seed';
  return (
    <div className="space-y-3">
      <DetailList
        details={[
          { label: 'Name', value: <span className="font-serif text-lg">{name}</span> },
          { label: 'Kind', value: <PlaceKindChoice {...props} /> },
        ]}
      />
      <TerrainField {...props} />
      <DetailList
        details={[
          { label: 'Frame position (local, y-up)', value: position },
          { label: 'Frame position source', value: placed && source },
          { label: 'Position source', value: place.positionSource },
          { label: 'Certainty', value: uncertain ? 'uncertain (provisional)' : 'canon' },
          { label: 'Description', value: place.description },
        ]}
      />
      <div className="flex flex-wrap gap-2 empty:hidden">
        {placed && <CanonButton {...props} />}
        {editing && (
          <ArmedButton
            small
            hint="It stays in your story and on the globe, and can be put on another map"
            question={placed ? 'Its position here is lost. Sure?' : undefined}
            onConfirm={() => props.onTakeOff(place)}
          >
            {`Remove from ${mapsOf(place.frames)}`}
          </ArmedButton>
        )}
      </div>
      {editing && <RemoveNewLocation placeId={id} name={name} uncertain={uncertain} onRemoved={props.onRemovedNew} />}
      {editing &&
        childKind &&
        (placed ? <Nesting {...props} /> : <Note>{`Place this on the map to nest a ${childKind} at it.`}</Note>)}
    </div>
  );
}

function Nesting({ place, childKind, onCreateChild }: DetailsProps) {
  const [naming, setNaming] = useState(false);
  const [childName, setChildName] = useState(place.name);
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  useEffect(() => {
    if (naming) box.current?.focus();
  }, [naming]);

  function create(): void {
    setNaming(false);
    onCreateChild(place, childName);
  }

  if (!naming) {
    return (
      <div>
        <Button small onClick={() => setNaming(true)}>{`Create nested ${childKind} here`}</Button>
      </div>
    );
  }
  return (
    <Inset>
      <Field ref={box} label={`New ${childKind} name`} value={childName} onChange={setChildName} onEnter={create} />
      <div className="flex gap-2">
        <Button small tone="accent" onClick={create}>
          Create
        </Button>
        <Button small tone="quiet" onClick={() => setNaming(false)}>
          Cancel
        </Button>
      </div>
      <Note>
        {`The new ${childKind} is anchored at ${place.name}. Its scale and rotation start provisional — importing terrain into it (or refining later) is what settles them.`}
      </Note>
    </Inset>
  );
}
