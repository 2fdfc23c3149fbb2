/*
 * Builds the editor for one prop and handles a rename that hits a name already in use. PropForm
 * saves through useRecordEditor; when its rename action fails with a collision, the wanted name is
 * kept in state and CollisionOffer appears. Accepting stores the typed fields under the old name,
 * merges that prop into the other and closes the editor. Declining, or a merge that fails, takes
 * the offer away again.
 */
import { useState } from 'react';
import { unwrapIpcMessage } from '../../../shared/ai/runOutcome';
import { PROP_FIELDS } from '../../../shared/facts/bibleFields';
import { fieldLabel } from '../../../shared/history/fieldLabels';
import { emptyProp } from '../../../shared/records/blankRecords';
import { isRenameCollision } from '../../../shared/records/recordRefusals';
import type { PropProfile } from '../../../shared/types/records/records';
import { useAction } from '../../hooks/useAction';
import { useWritingStore } from '../../stores/writingStore';
import { usePropScenesTab } from '../gather/usePropScenesTab';
import { useStagedImages } from '../pictures/useStagedImages';
import { Button } from '../shared/buttons/Button';
import { Callout } from '../shared/status/Callout';
import { Note } from '../shared/status/Note';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { type FormField, FormFields } from './frame/FormFields';
import { IdentityControls } from './frame/IdentityControls';
import type { EditorSave } from './frame/useEditorSave';
import { useRecordEditor } from './frame/useRecordEditor';
import { type SubjectWords, useSubjectTabs } from './frame/useSubjectTabs';

/**
 * Names of the fields that get a multi-line input; a name that is not in PROP_FIELDS has no effect
 * here.
 */
const MULTILINE = new Set(['description', 'narrativeFunction', 'symbolism', 'origin', 'contents']);

/**
 * Derived from the shared field list, so a field added there appears here too. The description
 * serves as both hint and placeholder. For an array field described as "Who held it", the
 * placeholder reads "Who held it — type and press Enter".
 */
const FIELDS = PROP_FIELDS.map(
  ({ field, kind, description }): FormField<PropProfile> => ({
    field: field as keyof PropProfile,
    label: fieldLabel('prop', field),
    multiline: MULTILINE.has(field),
    hint: description,
    placeholder: kind === 'array' ? `${description} — type and press Enter` : description,
  }),
);

const RENAME_HINT =
  'Renaming re-homes every reference to this prop — its facts, scenes, pictures, variants and the convergence ledger.';

const WORDS: SubjectWords = {
  noun: 'object',
  pictures:
    'Pictures of this object — a reference photo, a sketch, the thing itself. The first is the one shown on its card.',
  variants:
    'Other variants of this object — the same thing in another reality (the revolver as it was before the theft, the locket in a world where it was never given). Each is its own prop with its own facts and sources; the link records that they are one object.',
  copyNote:
    "Copy this prop's fields as a starting point — recorded as your claims about the new variant. Citations into the source are not copied.",
};

/** A rename ran into another prop's name: perhaps the two are one object. */
function CollisionOffer({
  from,
  into,
  save,
  storeTyping,
  onEnd,
}: {
  /**
   * The name the prop is stored under, not the one typed into the form.
   */
  from: string;
  /**
   * The name the refused rename asked for, which belongs to the other prop.
   */
  into: string;
  save: EditorSave;
  /** Under the old name: what was typed beside the new one goes along into the other prop. */
  storeTyping(): Promise<void>;
  /**
   * Takes the offer off the screen. It is called when the user declines and also when the merge
   * fails.
   */
  onEnd(): void;
}) {
  // The order matters. The typing is stored first because the merge removes the row it belongs to,
  // and the editor closes after both have succeeded. If the merge itself fails, the typing has
  // already been stored under the old name.
  const merging = useAction(async () => {
    // Clears the message left by the refused rename, so it does not stand beside a merge in
    // progress.
    save.setFailure(null);
    try {
      await storeTyping();
      await useWritingStore.getState().mergeProp(from, into);
      save.close();
    } catch (problem) {
      // The editor shows it: the offer is gone by then.
      save.setFailure(unwrapIpcMessage(problem));
      onEnd();
    }
  });
  return (
    <Callout tone="warning">
      <p>
        A prop named “<b className="font-medium">{into}</b>” already exists. If it is the same object as “
        <b className="font-medium">{from}</b>”, they can be merged.
      </p>
      <Note>
        {`Merging moves this prop’s facts, citations, scene appearances, pictures and variants onto “${into}” and removes this row. Values it has and “${into}” does not are filled in; tags are combined; where the two disagree, “${into}”’s value stands and this one is kept on record. It can be undone from the Identity screen.`}
      </Note>
      <div className="flex flex-wrap gap-2 pt-1">
        <Button small tone="warning" busy={merging.busy && 'Merging…'} onClick={merging.run}>
          {`Yes — merge this into “${into}”`}
        </Button>
        <Button small disabled={merging.busy} onClick={onEnd}>
          No — they are different props
        </Button>
      </div>
    </Callout>
  );
}

function PropForm({ prop, onClose }: { prop?: PropProfile | null; onClose(): void }) {
  const store = useWritingStore.getState();
  // The name a rename collided with, or null while there is nothing to offer.
  const [collision, setCollision] = useState<string | null>(null);
  const pictures = useStagedImages('prop', prop?.name);
  const { form, storedName, save } = useRecordEditor({
    kind: 'prop',
    record: prop,
    blank: emptyProp,
    pictures,
    create: store.createProp,
    // Watches the store's rename for one particular failure without swallowing any.
    rename: (from, to) =>
      store.renameProp(from, to).catch((problem: unknown) => {
        // The message is unwrapped first because the collision test is made on the bare text.
        // Other failures leave the offer alone.
        if (isRenameCollision(unwrapIpcMessage(problem))) setCollision(to);
        // Thrown again so that the save still fails. Without this the promise would resolve and
        // the rename would pass for done.
        throw problem;
      }),
    update: store.updateProp,
    onClose,
  });
  // Drops an earlier offer before each save. If "Locket" collided and the user has since typed
  // "Silver locket", the offer to merge into "Locket" must not outlive the new attempt; another
  // collision sets it afresh. The frame gets this as its run, while CollisionOffer gets the plain
  // save.
  function saveWithoutOffer(): Promise<boolean> {
    setCollision(null);
    return save.run();
  }
  const { notice, images, variants, provenance, reference } = useSubjectTabs({
    kind: 'prop',
    name: storedName,
    words: WORDS,
    pictures,
    createVariant: store.createPropVariant,
  });
  const scenes = usePropScenesTab(storedName);
  // A const test on a const value, which lets TypeScript treat storedName as a string wherever
  // isStored has been checked.
  const isStored = storedName !== undefined;
  // The name field is built during render because its warning about renaming applies to a stored
  // prop and not to a new one.
  const details = (
    <FormFields
      form={form}
      fields={[{ field: 'name', label: 'Name', hint: isStored ? RENAME_HINT : undefined }, ...FIELDS]}
    />
  );
  // The offer needs a stored prop as well as a collision, since merging takes an existing name on
  // both sides. Its storeTyping sends staged pictures along with the fields to updateProp under
  // storedName.
  return (
    <EditorFrame
      title={isStored ? `Edit: ${storedName}` : 'Create Prop'}
      description="An object that travels through the story — what it is, what turns on it, who has it now."
      record={{ kind: 'prop', subjectRef: storedName }}
      save={{ ...save, run: saveWithoutOffer }}
      notice={notice}
      tabs={[{ id: 'details', label: 'Details', content: details }, images, variants, provenance, scenes, reference]}
      offer={
        isStored &&
        collision && (
          <CollisionOffer
            from={storedName}
            into={collision}
            save={save}
            storeTyping={() => pictures.saveWith((edits) => store.updateProp(storedName, form.toUpdate, edits))}
            onEnd={() => setCollision(null)}
          />
        )
      }
    >
      {isStored && <IdentityControls kind="prop" name={storedName} onDone={save.close} />}
    </EditorFrame>
  );
}

/**
 * Opens the form on the given prop, or on a blank one when the prop is missing or null.
 */
export function PropEditor({ prop, ...editor }: EditorProps & { prop?: PropProfile | null }) {
  return (
    <EditorOpening {...editor} on={prop?.name}>
      {(onClose) => <PropForm prop={prop} onClose={onClose} />}
    </EditorOpening>
  );
}
