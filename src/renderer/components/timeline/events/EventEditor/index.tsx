import {
  blankForm,
  charactersToMint,
  createInputOf,
  type EventDraft,
  formFrom,
  isValidForm,
  KEPT_BY_DERIVATION,
  patchOf,
  withDraft,
} from '../../../../../shared/timeline/eventForm';
import type { SceneOption } from '../../../../../shared/timeline/storyEvents';
import type { AuthoredEventInput, EventPatch } from '../../../../../shared/types/timeline/eventAuthoring';
import { isAuthoredEvent, type StoryEvent } from '../../../../../shared/types/timeline/timeline';
import type { ParticipantOptions } from '../../../../../shared/types/timeline/timelineModel';
import { useUnsavedTyping } from '../../../../hooks/useUnsavedTyping';
import { Button } from '../../../shared/buttons/Button';
import { Field } from '../../../shared/fields/Field';
import { Tick } from '../../../shared/fields/Tick';
import { Callout } from '../../../shared/status/Callout';
import { Note } from '../../../shared/status/Note';
import { EventHistory } from '../EventHistory';
import { ParticipantPicker } from './ParticipantPicker';
import { ScenePicker } from './ScenePicker';
import { TimeFields } from './TimeFields';
import { useEventForm } from './useEventForm';

interface EventEditorProps {
  mode: 'create' | 'edit';
  event?: StoryEvent | null;
  options: ParticipantOptions;
  scenes: readonly SceneOption[];
  /** The scene that a new event starts in. */
  sceneHint?: string | null;
  draftHint?: EventDraft | null;
  /** Where a new event starts without such a scene. */
  seqIndexHint: number;
  busy: boolean;
  /** Both answer true once it is stored, as the write runner does: a step that waits for the save then goes on. */
  onCreate(input: AuthoredEventInput): unknown;
  onUpdate(eventId: string, patch: EventPatch): unknown;
  onCancel(): void;
}

/**
 * The form of a new or a stored event. It sends nothing itself, and its caller closes it after the write. A caller asks
 * `mayLeave()` before it closes the form in any other way, or gives it another event or draft.
 */
export function EventEditor(props: EventEditorProps) {
  const { options, scenes, sceneHint, draftHint, seqIndexHint, busy } = props;
  const event = (props.mode === 'edit' && props.event) || null;
  const start = event
    ? formFrom(event)
    : blankForm(
        seqIndexHint,
        scenes.find(({ ref }) => ref === sceneHint),
      );
  const { form, isChanged, change, discard } = useEventForm(
    withDraft(start, draftHint),
    JSON.stringify([event?.id, draftHint]),
  );
  const isValid = isValidForm(form);
  const isDerived = event !== null && !isAuthoredEvent(event.id);
  const toMint = charactersToMint(form.participants, options.character, event);

  async function write(): Promise<boolean> {
    if (!isValid) return false;
    return (
      (await (event ? props.onUpdate(event.id, patchOf(form, event)) : props.onCreate(createInputOf(form)))) === true
    );
  }
  const { save } = useUnsavedTyping(isChanged, {
    name: form.title.trim() || undefined,
    save: isValid ? write : undefined,
    discard,
  });

  const heading = event ? 'Editing this scene' : 'New scene';
  return (
    <section aria-label={heading} className="min-w-0 space-y-3">
      <h3 className="font-semibold text-text-strong">{heading}</h3>
      {isDerived && <DerivedWarning />}
      <Field label="Title" placeholder="What happens" value={form.title} onChange={(title) => change({ title })} />
      <Field
        label="Description"
        lines={3}
        value={form.description}
        onChange={(description) => change({ description })}
      />
      {!isDerived && (
        <ScenePicker
          scenes={scenes}
          value={form.scene}
          onPick={(scene) => change(scene ? { scene: scene.ref, seqIndex: scene.seqIndex } : { scene: '' })}
        />
      )}
      <TimeFields form={form} event={event} onChange={change} />
      <Tick label="Placement is uncertain" checked={form.uncertain} onChange={(uncertain) => change({ uncertain })} />
      <ParticipantPicker
        participants={form.participants}
        options={options}
        onChange={(participants) => change({ participants })}
      />
      {toMint.length > 0 && (
        <Note tone="accent">
          {`${toMint.join(' and ')} ${toMint.length === 1 ? "isn't" : "aren't"} in the bible yet. Saving adds them.`}
        </Note>
      )}
      <div data-form-buttons className="flex flex-wrap gap-2 pt-1">
        <Button tone="primary" disabled={!isValid} busy={busy && 'Saving…'} onClick={() => void save()}>
          {event ? 'Save changes' : 'Create scene'}
        </Button>
        <Button disabled={busy} onClick={props.onCancel}>
          Cancel
        </Button>
        {!isValid && <Note>A title and a position are required.</Note>}
      </div>
      {event && <EventHistory key={event.id} eventId={event.id} />}
    </section>
  );
}

const DerivedWarning = () => (
  <Callout tone="warning">
    <p>
      This scene was derived from the manuscript. Your edit saves now, but the next <b>Re-derive</b> will restore it
      from the source. To keep a changed variant, use <b>New variant of this scene</b> instead. {KEPT_BY_DERIVATION}
    </p>
  </Callout>
);
