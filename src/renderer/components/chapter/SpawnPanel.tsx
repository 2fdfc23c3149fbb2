import { useEffect, useRef, useState } from 'react';
import { SECTION_NOUN } from '../../../shared/types/section';
import { Button } from '../shared/Button';
import { Field } from '../shared/Field';

/** Asks what a new variant is for: without a reason, two fresh copies could not be told apart. */
export function SpawnPanel({
  busy,
  onSpawn,
  onCancel,
}: {
  busy: boolean;
  onSpawn(reason: string): void;
  onCancel(): void;
}) {
  const [reason, setReason] = useState('');
  const panel = useRef<HTMLElement>(null);
  useEffect(() => panel.current?.querySelector('input')?.focus(), []);
  return (
    <section ref={panel} className="space-y-4 rounded-md border border-border bg-surface p-5">
      <h2 className="text-lg font-semibold text-text-strong">{`Spawn a variant of this ${SECTION_NOUN.toLowerCase()}`}</h2>
      <p>
        The copy starts out word-for-word identical to this one, and the two diverge from here. This original stays
        exactly as it is — you can keep editing it, and branch it again later.
      </p>
      <Field
        label={
          <>
            {'What are you trying in this variant? '}
            <span className="text-warning-text">Required</span>
          </>
        }
        placeholder="e.g. a darker ending · told from her brother's side · without the flashback"
        note="Two brand-new variants look exactly alike — this is what tells them apart until they diverge, and it becomes the variant's name."
        value={reason}
        onChange={setReason}
      />
      <div className="flex justify-end gap-3">
        <Button onClick={onCancel}>Cancel</Button>
        <Button
          tone="primary"
          disabled={reason.trim() === ''}
          busy={busy && 'Creating…'}
          onClick={() => onSpawn(reason.trim())}
        >
          Create the variant
        </Button>
      </div>
    </section>
  );
}
