/*
 * Builds the editor for one story arc, with its plain fields above a list of escalation points.
 * Both parts work on the same staged form, so a point added to the list is written together with
 * the fields when the arc is saved. StoryArcForm leaves the saving to useRecordEditor and adapts
 * the store's rename action to what that hook is given elsewhere, a promise that rejects on
 * refusal.
 */
import { useState } from 'react';
import { emptyArc } from '../../../shared/records/blankRecords';
import type { EscalationPoint, KnowledgeStoryArc } from '../../../shared/types/records/records';
import { useWritingStore } from '../../stores/writingStore';
import { Button } from '../shared/buttons/Button';
import { optionsOf } from '../shared/fields/Choice';
import { Field } from '../shared/fields/Field';
import { StagedRow } from '../shared/lists/StagedRows';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { FieldGroup } from './frame/FieldGroup';
import { type FormField, FormFields } from './frame/FormFields';
import { OrdinalField } from './frame/OrdinalField';
import { useRecordEditor } from './frame/useRecordEditor';
import type { StagedForm } from './frame/useStagedForm';

const ARC_TYPES = optionsOf({ main: 'Main', subplot: 'Subplot', character: 'Character', mystery: 'Mystery' });

const FIELDS: FormField<KnowledgeStoryArc>[] = [
  { field: 'name', label: 'Name', half: true },
  { field: 'type', label: 'Type', half: true, options: ARC_TYPES },
  { field: 'summary', label: 'Summary', multiline: true },
  { field: 'setup', label: 'Setup', multiline: true },
  { field: 'crisisPoint', label: 'Crisis Point', multiline: true },
  { field: 'resolution', label: 'Resolution', multiline: true },
  { field: 'currentStatus', label: 'Current Status' },
];

/**
 * Keeps the point being typed in local state and the accepted points in the form. Points stay in
 * the order they were added; they are not sorted by episode number.
 */
function EscalationPoints({ form }: { form: StagedForm<KnowledgeStoryArc> }) {
  const points = form.values.escalationPoints;
  const onChange = (escalationPoints: EscalationPoint[]): void => form.set({ escalationPoints });
  const [next, showNext] = useState<EscalationPoint>({ description: '', episodeNumber: 1 });
  // Updates the visible row and the form's pending entry together. A point counts once its
  // description has text, so changing the episode number alone leaves the pending entry null.
  function setNext(point: EscalationPoint): void {
    showNext(point);
    form.setNextEntry('escalationPoints', point.description.trim() === '' ? null : point);
  }
  // Adds the row to a new array, then starts the next one an episode later. Adding "The ransom
  // call" at episode 3 leaves an empty description with episode 4 filled in. Enter in the
  // description field and the button both come here, and a blank description does nothing.
  function add(): void {
    if (next.description.trim() === '') return;
    onChange([...points, next]);
    // Reset through setNext, so the pending entry becomes null and the point just added is not
    // held a second time.
    setNext({ description: '', episodeNumber: next.episodeNumber + 1 });
  }
  return (
    <FieldGroup label="Escalation Points">
      {points.map(({ description, episodeNumber }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two points may be equal
        <StagedRow key={at} name={description} onRemove={() => onChange(points.toSpliced(at, 1))}>
          <span className="font-sans text-sm text-muted tabular-nums">{`E${episodeNumber}: `}</span>
          {description}
        </StagedRow>
      ))}
      <div className="grid grid-cols-[auto_1fr_auto] items-end gap-1.5">
        <OrdinalField
          label="Ep #"
          value={next.episodeNumber}
          onChange={(episodeNumber) => setNext({ ...next, episodeNumber })}
        />
        <Field
          label="Description"
          value={next.description}
          onChange={(description) => setNext({ ...next, description })}
          onEnter={add}
        />
        <Button onClick={add}>Add</Button>
      </div>
    </FieldGroup>
  );
}

/**
 * No pictures are staged for an arc and there are no subject tabs, so the frame gets the fields
 * and the points directly as its content.
 */
function StoryArcForm({ arc, onClose }: { arc?: KnowledgeStoryArc | null; onClose(): void }) {
  const store = useWritingStore.getState();
  const { form, storedName, save } = useRecordEditor({
    kind: 'story_arc',
    record: arc,
    blank: emptyArc,
    create: store.createStoryArc,
    // renameStoryArc reports a refusal by returning a message instead of rejecting. The message is
    // thrown here, because a promise that resolves would make the refused rename look like a
    // success.
    async rename(from, to) {
      const refusal = await store.renameStoryArc(from, to);
      if (refusal) throw new Error(refusal);
    },
    // Passes on the name and the data alone, as an arc has no picture edits to go with them.
    update: (name, data) => store.updateStoryArc(name, data),
    onClose,
  });
  return (
    <EditorFrame
      title={storedName === undefined ? 'Create Story Arc' : `Edit: ${storedName}`}
      record={{ kind: 'story_arc', subjectRef: storedName }}
      save={save}
    >
      <FormFields form={form} fields={FIELDS} />
      <EscalationPoints form={form} />
    </EditorFrame>
  );
}

/**
 * Opens the form on the given arc, or on a blank one when the arc is missing or null.
 */
export function StoryArcEditor({ arc, ...editor }: EditorProps & { arc?: KnowledgeStoryArc | null }) {
  return (
    <EditorOpening {...editor} on={arc?.name}>
      {(onClose) => <StoryArcForm arc={arc} onClose={onClose} />}
    </EditorOpening>
  );
}
