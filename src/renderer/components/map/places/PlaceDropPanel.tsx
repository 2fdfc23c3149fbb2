import { useState } from 'react';
import type { UnplacedMover } from '../../../../shared/types/map/movement';
import type { PlaceDropArm, PlaceDropMint, PlaceDropPreview } from '../../../../shared/types/map/placeDrop';
import { Button } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';
import { Inset } from './Inset';

interface DropProps {
  row: UnplacedMover;
  /** Null while it is being worked out. */
  preview: PlaceDropPreview | null;
  busy: boolean;
  error: string | null;
  onChoosePlace(name: string): void;
  onCommit(arm: PlaceDropArm['id'], title: string): void;
  onCancel(): void;
}

/** What dropping a mover on a place could mean, in the words of the main process, before anything is written. */
export function PlaceDropPanel(props: DropProps) {
  const { row, preview, error, onCancel } = props;
  const place = preview?.placeCandidates.length === 1 ? ` in ${preview.placeCandidates[0]}` : '';
  const words = row.settingRef.trim();
  return (
    <section className="space-y-3">
      <header className="wrap-anywhere">
        <h2 className="font-semibold text-text-strong">{`Placing ${row.entityRef}${place}`}</h2>
        {words !== '' && <p className="text-xs text-muted italic">{`This scene says “${words}”`}</p>}
      </header>
      {error && (
        <Callout role="alert" tone="warning">
          {error}
        </Callout>
      )}
      <Body {...props} />
      <Button small onClick={onCancel}>
        Cancel — write nothing
      </Button>
    </section>
  );
}

function Body({ preview, onChoosePlace, ...props }: DropProps) {
  if (!preview) return <Note role="status">Working out what this would do…</Note>;
  if (preview.refusal) return <Note tone="warning">{preview.refusal}</Note>;
  if (!preview.ambiguous) return <Arms key={preview.proposedTitle} {...props} preview={preview} />;
  return (
    <>
      <Note tone="plain">
        {`That dot stands for ${preview.placeCandidates.length} places, drawn on top of one another. Which one do you mean?`}
      </Note>
      <div className="flex flex-wrap gap-2 font-serif">
        {preview.placeCandidates.map((name) => (
          <Button key={name} onClick={() => onChoosePlace(name)}>
            {name}
          </Button>
        ))}
      </div>
    </>
  );
}

function bibleLine(mints: readonly PlaceDropMint[]): string {
  const names = mints.map(({ name }) => `“${name}”`).join(' and ');
  return mints.length === 1
    ? `${names} is not in your story bible yet. Placing this will add it.`
    : `${names} are not in your story bible yet. Placing this will add them.`;
}

function Arms({ preview, busy, onCommit }: Pick<DropProps, 'busy' | 'onCommit'> & { preview: PlaceDropPreview }) {
  const [title, setTitle] = useState(preview.proposedTitle);
  return (
    <>
      {preview.mints.length > 0 && <Callout>{bibleLine(preview.mints)}</Callout>}
      <Field label="Scene title" value={title} onChange={setTitle} />
      {preview.arms.map(({ id, label, consequence, durable }) => (
        <Inset key={id}>
          <Button
            tone={durable ? 'accent' : 'warning'}
            className="w-full"
            disabled={busy || (id === 'create-scene' && title.trim() === '')}
            onClick={() => onCommit(id, title)}
          >
            {label}
          </Button>
          <Note tone={durable ? 'muted' : 'warning'}>{consequence}</Note>
        </Inset>
      ))}
    </>
  );
}
