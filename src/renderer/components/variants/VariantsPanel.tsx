import { useState } from 'react';
import { composeVariantKey, validateVariantLabel } from '../../../shared/records/variantNames';
import { stillLinkedLine, variantCreatedLine } from '../../../shared/records/variantWords';
import type { VariantCreation, VariantKind, VariantOptions } from '../../../shared/types/records/variants';
import { useAction } from '../../hooks/useAction';
import { useUnsavedPart } from '../../hooks/useUnsavedParts';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Tick } from '../shared/fields/Tick';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { Note } from '../shared/status/Note';
import { Member, UnlinkControl } from './Member';
import { Outcome } from './Outcome';
import { ReasonBlock } from './ReasonBlock';
import { useReasons } from './useReasons';
import { listFor, unlinkFor } from './variantRequests';

const EXAMPLE_REASON = 'In this reality the letter never arrived.';

interface VariantsPanelProps {
  kind: VariantKind;
  subjectRef: string;
  /** The other members of its group. */
  variants: string[];
  onVariantsChanged(names: string[]): void;
  onCreate(label: string, options: VariantOptions): Promise<VariantCreation>;
  description: string;
  /** What the choice to copy the record's fields reads. */
  copyNote: string;
}

/** The same figure, place or object in other realities of the story. Everything here is written at once. */
export function VariantsPanel(props: VariantsPanelProps) {
  const { kind, subjectRef, variants, onVariantsChanged, description } = props;
  const [note, setNote] = useState<string | null>(null);
  const [unlinking, setUnlinking] = useState<string | null>(null);
  const reasons = useReasons(kind, [subjectRef, ...variants], (name) =>
    setNote(`Recorded why "${name}" is different.`),
  );

  const unlink = useAction(async (member: string) => {
    setNote(null);
    await unlinkFor(kind, subjectRef, member);
    const variantsLeft = await listFor(kind, subjectRef);
    onVariantsChanged(variantsLeft);
    setUnlinking(null);
    if (variantsLeft.includes(member)) throw new Error(stillLinkedLine(subjectRef, member, variantsLeft));
    setNote(`"${member}" is no longer recorded as a variant of this ${kind}. Both still exist.`);
  });

  const reasonBlock = (name: string) => (
    <ReasonBlock
      label={`Why “${name}” is different`}
      placeholder={`Why is this one different? — e.g. ${EXAMPLE_REASON}`}
      saveLabel="Save reason"
      reason={reasons.reasonOf(name)}
    />
  );
  return (
    <div className="space-y-5">
      <Note>{description}</Note>
      <Outcome note={note} failure={unlink.failure ?? reasons.failure} />
      <Member lead="This one —" name={subjectRef}>
        {reasonBlock(subjectRef)}
      </Member>
      {variants.map((name) => (
        <Member
          key={name}
          name={name}
          action={
            <UnlinkControl
              verb="Unlink"
              question={
                kind === 'character'
                  ? 'Unlink only — both stay. Sure?'
                  : 'Unlink only — both stay, and there is no way to link them again. Sure?'
              }
              asking={unlinking === name}
              onAsk={(asking) => setUnlinking(asking ? name : null)}
              onConfirm={() => void unlink.run(name)}
            />
          }
        >
          {reasonBlock(name)}
        </Member>
      ))}
      {variants.length === 0 && <Note>No other variants yet.</Note>}
      <NewVariant {...props} />
    </div>
  );
}

const BLANK = { label: '', reason: '', copyFields: false };

function NewVariant({ kind, subjectRef, onCreate, onVariantsChanged, copyNote }: VariantsPanelProps) {
  const [form, setForm] = useState(BLANK);
  const [note, setNote] = useState<string | null>(null);
  const { label, reason, copyFields } = form;
  const { ok, problem } = validateVariantLabel(label);
  useUnsavedPart((label + reason).trim() !== '', { storedApart: 'a variant that was not created' });

  const create = useAction(async () => {
    setNote(null);
    const created = await onCreate(label, { copyFields, ...(reason.trim() && { reason }) });
    onVariantsChanged(await listFor(kind, subjectRef));
    setForm(BLANK);
    setNote(variantCreatedLine(created));
  });
  const submit = (): void => void (ok && create.run());

  return (
    <div className="space-y-4 border-t border-border pt-5">
      <Stack>
        <Toolbar
          field={
            <Field
              label="New variant — a SHORT label to tell them apart"
              placeholder="1973 NYC, she, Mirror…"
              value={label}
              onChange={(typed) => setForm({ ...form, label: typed })}
              onEnter={submit}
            />
          }
        >
          <Button disabled={!ok} busy={create.busy && 'Creating…'} onClick={submit}>
            Create variant
          </Button>
        </Toolbar>
        {!ok && label.trim() !== '' && <Note tone="warning">Cannot create a variant: {problem}</Note>}
        {ok && (
          <Note>{`Will create: ${composeVariantKey(subjectRef, label)} — linked as a variant of ${subjectRef}`}</Note>
        )}
        <Outcome note={note} failure={create.failure} />
      </Stack>
      <Field
        label={
          <>
            Why is it different? <span className="font-normal text-muted">(optional — you can record this later)</span>
          </>
        }
        lines={2}
        placeholder={EXAMPLE_REASON}
        note="Written down exactly as you type it, punctuation and all. The label above is just the short form."
        value={reason}
        onChange={(typed) => setForm({ ...form, reason: typed })}
      />
      <Tick label={copyNote} checked={copyFields} onChange={(ticked) => setForm({ ...form, copyFields: ticked })} />
    </div>
  );
}
