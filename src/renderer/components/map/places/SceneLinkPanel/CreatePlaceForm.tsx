import { useState } from 'react';
import { type MapFrame, PLACE_KINDS, type PlaceKind } from '../../../../../shared/types/map/map';
import { Button } from '../../../shared/buttons/Button';
import { Choice } from '../../../shared/fields/Choice';
import { Field } from '../../../shared/fields/Field';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../Inset';

const KIND_OPTIONS = PLACE_KINDS.map((kind) => ({
  value: kind,
  label: kind === 'unknown' ? 'kind not said yet' : kind,
}));

/** Makes the place that a setting describes. It shows the page's error too, since the top of the list may be far away. */
export function CreatePlaceForm({
  busy,
  frames,
  error,
  onCreate,
}: {
  busy: boolean;
  frames: readonly MapFrame[];
  error: string | null;
  onCreate(name: string, kind: PlaceKind, frameId: string | null): void;
}) {
  const [name, setName] = useState('');
  const [kind, setKind] = useState<PlaceKind>('unknown');
  const [kindTouched, setKindTouched] = useState(false);
  const [frameId, setFrameId] = useState('');
  const mayCreate = !busy && name.trim() !== '';

  function chooseKind(chosen: PlaceKind): void {
    setKind(chosen);
    setKindTouched(true);
  }

  function chooseFrame(chosen: string): void {
    setFrameId(chosen);
    if (!kindTouched) setKind(frames.find(({ id }) => id === chosen)?.frameKind === 'vessel' ? 'interior' : 'unknown');
  }

  function create(): void {
    if (mayCreate) onCreate(name.trim(), kind, frameId || null);
  }

  return (
    <Inset>
      <p>No place answers to these words. Name the place they describe:</p>
      <Field
        hideLabel
        label="New place name"
        placeholder="e.g. The Transatlantic Steamer"
        value={name}
        onChange={setName}
        onEnter={create}
      />
      <div className="flex flex-wrap gap-2">
        <Choice small hideLabel label="Place kind" value={kind} options={KIND_OPTIONS} onChange={chooseKind} />
        {frames.length > 0 && (
          <Choice
            small
            hideLabel
            label="Inside which frame"
            value={frameId}
            options={[
              { value: '', label: 'Not inside anything' },
              ...frames.map((frame) => ({ value: frame.id, label: `inside ${frame.name}` })),
            ]}
            onChange={chooseFrame}
          />
        )}
      </div>
      <Button small tone="accent" disabled={!mayCreate} onClick={create}>
        Create place
      </Button>
      {error && <Note tone="warning">{error}</Note>}
      <Note>You’ll place it on the map next — the scenes stay on the Movers list until you do.</Note>
    </Inset>
  );
}
