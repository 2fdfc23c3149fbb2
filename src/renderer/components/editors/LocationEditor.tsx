/*
 * Builds the editor for one location, new or stored. LocationEditor wraps the form in an
 * EditorOpening, which hands down the onClose that the form has to use. LocationForm stages field
 * values and pictures, gives useRecordEditor the store's create, rename and update actions to save
 * them with, and lays the result out in an EditorFrame. storedName steers the screen: while it is
 * undefined the place counts as new, and the map line, the identity controls and the removal of a
 * new map place stay hidden.
 */
import { useState } from 'react';
import { emptyLocation } from '../../../shared/records/blankRecords';
import type { KnowledgeLocation, SubLocation } from '../../../shared/types/records/records';
import { useRequest } from '../../hooks/useRequest';
import { useUnsavedPart } from '../../hooks/useUnsavedParts';
import { useWritingStore } from '../../stores/writingStore';
import { MapLine } from '../map/MapLine';
import { RemoveNewLocation } from '../map/RemoveNewLocation';
import { useStagedImages } from '../pictures/useStagedImages';
import { Button } from '../shared/buttons/Button';
import { optionsOf } from '../shared/fields/Choice';
import { Field } from '../shared/fields/Field';
import { StagedRow } from '../shared/lists/StagedRows';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { FieldGroup } from './frame/FieldGroup';
import { type FormField, FormFields } from './frame/FormFields';
import { IdentityControls } from './frame/IdentityControls';
import { useRecordEditor } from './frame/useRecordEditor';
import type { StagedForm } from './frame/useStagedForm';
import { type SubjectWords, useSubjectTabs } from './frame/useSubjectTabs';

/**
 * Kept apart from FIELDS because LocationForm puts the map line between the two groups, directly
 * under the name.
 */
const NAME_FIELDS: FormField<KnowledgeLocation>[] = [
  { field: 'name', label: 'Name', half: true },
  { field: 'shortForm', label: 'Short Form', half: true },
];

const FIELDS: FormField<KnowledgeLocation>[] = [
  { field: 'sceneHeadingFormat', label: 'Scene Heading Format' },
  { field: 'description', label: 'Description', multiline: true },
  { field: 'atmosphere', label: 'Atmosphere', half: true },
  { field: 'lighting', label: 'Lighting', half: true },
  { field: 'sound', label: 'Sound', half: true },
  { field: 'mood', label: 'Mood', half: true },
  {
    field: 'locationType',
    label: 'Location Type',
    half: true,
    options: optionsOf({ primary: 'Primary', recurring: 'Recurring' }),
  },
  { field: 'storySignificance', label: 'Story Significance', multiline: true },
  { field: 'productionNotes', label: 'Notes', multiline: true },
  { field: 'aliases', label: 'Other names', placeholder: 'Type a name and press Enter' },
  { field: 'keyFeatures', label: 'Key Features' },
];

const WORDS: SubjectWords = {
  noun: 'place',
  pictures:
    'Pictures of this place — a reference photo, a sketch, a map detail. The first is the one shown on its card.',
  variants:
    "Other variants of this place — the same location in another reality (a portal twin, a time-travel branch, the room as it was on the night in question). Each is its own location with its own facts and sources; the link records that they are one place. A new variant starts UNPOSITIONED on the map: sharing the original's coordinates would put two of one place on a single point.",
  copyNote:
    "Copy this location's fields as a starting point — recorded as your claims about the new variant. Citations into the source are not copied, and neither are its sub-locations.",
  reference: (
    <>
      This tab keeps the earlier values of this location’s fields. To find this place on the map, use the link under its
      name on the <span className="text-text">Details</span> tab.
    </>
  ),
};

/**
 * Both the first state of the entry row and what add resets it to. It is shared, so it must not be
 * mutated; the row's handlers spread it into a new object instead.
 */
const NO_SUB_LOCATION: SubLocation = { name: '', description: '' };

/**
 * Edits the list inside the staged form, not in the store: adding or removing a row calls form.set
 * with a new array, and the change is written when the location is saved. The row being typed
 * lives in local state until it is added.
 */
function SubLocations({ form }: { form: StagedForm<KnowledgeLocation> }) {
  const places = form.values.subLocations;
  const onChange = (subLocations: SubLocation[]): void => form.set({ subLocations });
  const [next, showNext] = useState(NO_SUB_LOCATION);
  const hasName = next.name.trim() !== '';
  // Covers the one state of the row that setNext cannot pass on. With an empty name and the
  // description "Damp cellar", the form's next entry is null, so the typed text is reported here
  // as an unsaved part. Once a name is typed the flag drops, because the form then holds the row
  // itself.
  useUnsavedPart(!hasName && next.description.trim() !== '', { storedApart: 'a sub-location without a name' });
  // Changes to the row have to go through here rather than showNext, so that the form's idea of
  // the pending entry keeps step with what the fields show.
  function setNext(place: SubLocation): void {
    showNext(place);
    form.setNextEntry('subLocations', place.name.trim() === '' ? null : place);
  }
  // Runs from the button and from Enter in either field. A nameless row is ignored and stays as
  // typed.
  function add(): void {
    if (!hasName) return;
    onChange([...places, next]);
    // Clearing goes through setNext so that the form's pending entry becomes null too. With
    // showNext alone, the place just added would be in the list and still be pending.
    setNext(NO_SUB_LOCATION);
  }
  return (
    <FieldGroup label="Sub-Locations">
      {places.map(({ name, description }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two places may be equal
        <StagedRow key={at} name={name} onRemove={() => onChange(places.toSpliced(at, 1))}>
          {name} {description && <span className="text-muted">{`— ${description}`}</span>}
        </StagedRow>
      ))}
      <div className="grid grid-cols-[1fr_2fr_auto] gap-1.5">
        <Field
          hideLabel
          label="Name of a sub-location"
          placeholder="Name"
          value={next.name}
          onChange={(name) => setNext({ ...next, name })}
          onEnter={add}
        />
        <Field
          hideLabel
          label="Description of a sub-location"
          placeholder="Description"
          value={next.description}
          onChange={(description) => setNext({ ...next, description })}
          onEnter={add}
        />
        <Button onClick={add}>Add</Button>
      </div>
    </FieldGroup>
  );
}

function LocationForm({ location, onClose }: { location?: KnowledgeLocation | null; onClose(): void }) {
  // Read once without subscribing: the form needs the store's actions, not its changing data.
  const store = useWritingStore.getState();
  // One staged set serves both useRecordEditor, which saves it, and useSubjectTabs, which builds
  // the pictures tab, so both must get this same object.
  const pictures = useStagedImages('location', location?.name);
  const { form, storedName, save } = useRecordEditor({
    kind: 'location',
    record: location,
    blank: emptyLocation,
    pictures,
    create: store.createLocation,
    rename: store.renameLocation,
    update: store.updateLocation,
    onClose,
  });
  const { notice, images, variants, provenance, reference } = useSubjectTabs({
    kind: 'location',
    name: storedName,
    words: WORDS,
    pictures,
    createVariant: store.createLocationVariant,
  });
  // A location that is not stored yet has no name to ask about, so the answer is null without a
  // call. storedName is the dependency, so a different stored name asks again.
  const newPlaceId = useRequest(
    async () => (storedName === undefined ? null : taleweft.map.newPlaceFor(storedName)),
    [storedName],
  ).data;
  // The reload is started but not awaited: the editor closes at once, and a failed reload goes to
  // the console because no form is left to show it.
  function removed(): void {
    store.loadWorldData().catch(console.error);
    save.close();
  }
  // The map line gets the name as it stands in the form, trimmed, so it follows typing before a
  // save. The title and the identity controls use storedName instead.
  const details = (
    <>
      <FormFields form={form} fields={NAME_FIELDS} />
      {storedName !== undefined && <MapLine name={form.values.name.trim()} />}
      <FormFields form={form} fields={FIELDS} />
      <SubLocations form={form} />
    </>
  );
  return (
    <EditorFrame
      title={storedName === undefined ? 'Create Location' : `Edit: ${storedName}`}
      record={{ kind: 'location', subjectRef: storedName }}
      save={save}
      notice={notice}
      tabs={[{ id: 'details', label: 'Details', content: details }, images, variants, provenance, reference]}
    >
      {storedName !== undefined && <IdentityControls kind="location" name={storedName} onDone={save.close} />}
      {storedName !== undefined && newPlaceId && (
        <RemoveNewLocation placeId={newPlaceId} name={storedName} uncertain onRemoved={removed} />
      )}
    </EditorFrame>
  );
}

/**
 * Takes the location out of the props and passes the rest on to EditorOpening. A missing or null
 * location opens the form for a new one.
 */
export function LocationEditor({ location, ...editor }: EditorProps & { location?: KnowledgeLocation | null }) {
  return (
    <EditorOpening {...editor} on={location?.name}>
      {(onClose) => <LocationForm location={location} onClose={onClose} />}
    </EditorOpening>
  );
}
