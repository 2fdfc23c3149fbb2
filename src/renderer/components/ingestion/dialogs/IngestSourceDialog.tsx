import { useState } from 'react';
import {
  HAND_OUTCOMES,
  handOf,
  MATERIAL_KINDS,
  type SourceAnswers,
  type SourceForm,
  type SourceHints,
  seedNote,
  seedSourceForm,
  sourceAnswersOf,
  WHO_CHOICES,
  whatIsMissing,
} from '../../../../shared/ingestion/sourceAnswers';
import { Button } from '../../shared/buttons/Button';
import { Modal } from '../../shared/dialogs/Modal';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { Radios } from '../../shared/fields/Radios';
import { Tick } from '../../shared/fields/Tick';
import { Stack } from '../../shared/layout/Stack';
import { Callout } from '../../shared/status/Callout';
import { Code, Note } from '../../shared/status/Note';

/** Asks who wrote a text and what it is; that decides whether its candidates are canon, proposals or a variant. */
export function IngestSourceDialog({
  fileName,
  onConfirm,
  onCancel,
  onChangeAuthorship,
  ...hints
}: SourceHints & {
  fileName: string;
  onConfirm(answers: SourceAnswers): void;
  onCancel(): void;
  onChangeAuthorship(): void;
}) {
  const [form, setForm] = useState(() => seedSourceForm(hints));
  const change = (changes: Partial<SourceForm>): void => setForm({ ...form, ...changes });
  const hand = handOf(form.who, form.keepSeparate);
  const missing = whatIsMissing(form);
  const note = seedNote(form, hints);
  return (
    <Modal
      open
      strict
      marksTyping={false}
      width="medium"
      title="Where did this material come from?"
      description={
        <>
          Reading <Code>{fileName}</Code>
        </>
      }
      onClose={onCancel}
      actions={
        <>
          {/* What is missing may lie below the fold of a small window. */}
          <div className="mr-auto self-center">
            <Note>{missing}</Note>
          </div>
          <Button onClick={onCancel}>Cancel</Button>
          <Button
            tone="primary"
            disabled={missing !== null}
            hint={missing ?? undefined}
            onClick={() => onConfirm(sourceAnswersOf(form))}
          >
            Read this file
          </Button>
        </>
      }
    >
      <Callout>
        Only your own material is accepted as canon. Anything an AI or another person wrote is recorded with its sources
        and waits for you to bless it.
      </Callout>
      {!hints.isOriginalAuthor && (
        <Callout
          actions={
            <Button small onClick={onChangeAuthorship}>
              Change
            </Button>
          }
        >
          This whole story is recorded as someone else’s material, so your own corrections stay out of its canon.
        </Callout>
      )}
      <Stack>
        <Radios label="Who wrote this?" options={WHO_CHOICES} value={form.who} onChange={(who) => change({ who })} />
        {form.who === 'person' && (
          <Field
            hideLabel
            label="The person’s name"
            placeholder="Their name"
            value={form.name}
            onChange={(name) => change({ name })}
          />
        )}
        {note && <Note>{note}</Note>}
      </Stack>
      <div>
        <Tick
          label="Keep as a separate variant of my characters"
          checked={form.keepSeparate}
          onChange={(keepSeparate) => change({ keepSeparate })}
        />
        <Note role="status">{HAND_OUTCOMES[hand]}</Note>
        {hand === 'author' && (
          <Tick
            label="Queue my own material for review instead of accepting it as canon."
            checked={form.queueOwn}
            onChange={(queueOwn) => change({ queueOwn })}
          />
        )}
      </div>
      <Choice
        wide
        label="What is this material?"
        options={[{ value: '', label: 'Choose one…', disabled: true }, ...MATERIAL_KINDS]}
        value={form.materialKind}
        onChange={(materialKind) => change({ materialKind })}
      />
    </Modal>
  );
}
