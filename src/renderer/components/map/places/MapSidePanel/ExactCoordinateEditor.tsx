import { useState } from 'react';
import { readCoordinates } from '../../../../../shared/map/places/placeWords';
import type { MapPlace } from '../../../../../shared/types/map/map';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { Note } from '../../../shared/status/Note';
import { PanelGroup } from '../PanelGroup';

/** To a hand's breadth: a point that was clicked has more digits than the box has room for. */
const textOf = (degrees: number | null): string => (degrees === null ? '' : String(Number(degrees.toFixed(6))));

export function ExactCoordinateEditor({
  place,
  onSubmit,
}: {
  place: MapPlace;
  onSubmit(lat: number, lon: number): void;
}) {
  // A box that nothing was typed in follows the place: else "Set" would undo a drag on the globe.
  const [typed, setTyped] = useState<{ lat?: string; lon?: string }>({});
  const [refusal, setRefusal] = useState<string | null>(null);
  const { lat = textOf(place.lat), lon = textOf(place.lon) } = typed;

  function submit(): void {
    const coordinates = readCoordinates(lat, lon);
    setRefusal('refusal' in coordinates ? coordinates.refusal : null);
    if (!('refusal' in coordinates)) onSubmit(coordinates.lat, coordinates.lon);
  }

  return (
    <PanelGroup title="Exact coordinates">
      <div className="grid grid-cols-2 items-end gap-2">
        <Field
          label="Latitude (−90…90)"
          placeholder="48.8566"
          value={lat}
          onChange={(text) => setTyped({ ...typed, lat: text })}
          onEnter={submit}
        />
        <Field
          label="Longitude (−180…180)"
          placeholder="2.3522"
          value={lon}
          onChange={(text) => setTyped({ ...typed, lon: text })}
          onEnter={submit}
        />
      </div>
      {refusal && (
        <Note role="alert" tone="warning">
          {refusal}
        </Note>
      )}
      <div className="flex items-start gap-3">
        <Button
          small
          hint="Set this place's position from typed coordinates (provisional until marked canon)"
          onClick={submit}
        >
          Set
        </Button>
        <Note>Decimal degrees. Lands provisional — mark it canon once you have checked it.</Note>
      </div>
    </PanelGroup>
  );
}
