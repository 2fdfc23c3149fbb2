import { useEffect, useState } from 'react';
import { FRAME_KINDS, type FrameKind, type MapFrame } from '../../../shared/types/map/map';
import { useFrameMemory } from '../../components/map/useFrameMemory';
import { Button } from '../../components/shared/buttons/Button';
import { Choice } from '../../components/shared/fields/Choice';
import { Field } from '../../components/shared/fields/Field';
import { Toolbar } from '../../components/shared/layout/Toolbar';
import { Failure } from '../../components/shared/status/Failure';
import { Note } from '../../components/shared/status/Note';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { SectionCard } from './stepParts';

const KIND_OPTIONS = FRAME_KINDS.map((kind) => ({ value: kind, label: kind }));
const EMPTY_FORM = { name: '', lat: '', lon: '' };

function describeFrame({ name, frameKind, parentFrameId, rootLat }: MapFrame): string {
  if (parentFrameId) return `${name} (${frameKind}, nested)`;
  return rootLat === null ? `${name} (${frameKind})` : `${name} (${frameKind}, globe-rooted)`;
}

function degreesOf(text: string): number | null {
  if (text.trim() === '') return null;
  if (!Number.isFinite(Number(text))) throw new Error('Globe lat/lon must be numeric (or left blank).');
  return Number(text);
}

export function FrameStep({ frameId, onChoose }: { frameId: string; onChoose(frameId: string): void }) {
  const frames = useRequest(() => taleweft.terrain.listFrames(), []);
  const [form, setForm] = useState(EMPTY_FORM);
  const [frameKind, setFrameKind] = useState<FrameKind>('region');
  const name = form.name.trim();
  const typing = (field: keyof typeof form) => ({
    value: form[field],
    onChange: (text: string) => setForm({ ...form, [field]: text }),
    onEnter: () => name && void create.run(),
  });

  // A map that is drawn anew goes where it was imported before, not aboard a ship that comes first by its name.
  const memory = useFrameMemory();
  const likelyId = memory.lastAmong(frames.data ?? [])?.id;
  useEffect(() => {
    if (frameId === '' && likelyId) onChoose(likelyId);
  }, [frameId, likelyId, onChoose]);
  function choose(id: string): void {
    memory.remember(id);
    onChoose(id);
  }

  const create = useAction(async () => {
    const [rootLat, rootLon] = [degreesOf(form.lat), degreesOf(form.lon)];
    const frame = await taleweft.terrain.createFrame({ name, frameKind, rootLat, rootLon });
    frames.reload();
    choose(frame?.id ?? frameId);
    setForm(EMPTY_FORM);
  });

  return (
    <SectionCard step={1} title="Target frame">
      {frames.data?.length === 0 && <Note>No map frames yet — create a root frame to import into.</Note>}
      {frames.data && likelyId && (
        <Choice
          label="Target frame"
          hideLabel
          // A new frame is chosen a moment before it is listed.
          value={frames.data.some(({ id }) => id === frameId) ? frameId : ''}
          options={frames.data.map((frame) => ({ value: frame.id, label: describeFrame(frame) }))}
          onChange={choose}
        />
      )}
      <Toolbar field={<Field label="New root frame name" placeholder="e.g. Westmarch" {...typing('name')} />}>
        <Choice<FrameKind> label="Kind" value={frameKind} options={KIND_OPTIONS} onChange={setFrameKind} />
        <div className="grid w-56 grid-cols-2 gap-3">
          <Field label="Globe lat" placeholder="optional" {...typing('lat')} />
          <Field label="Globe lon" placeholder="optional" {...typing('lon')} />
        </div>
        <Button disabled={name === ''} busy={create.busy && 'Creating…'} onClick={() => create.run()}>
          Create
        </Button>
      </Toolbar>
      <Failure sentence={frames.failure} onRetry={frames.reload} />
      <Failure sentence={create.failure} />
    </SectionCard>
  );
}
