/*
 * Builds the tabbed editor for one character. CharacterForm saves fields, staged pictures and the
 * staged lists of skills and ties in one update, and useRecordEditor supplies the storedName that
 * the other hooks need. Skills, ties and personas belong to a stored character, so for a new one
 * those tabs ask for a save first. Declaring a persona is different: it is sent at once, outside
 * the staged save, and then closes the editor.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import { EMPTY_CHARACTER } from '../../../../shared/records/blankRecords';
import type { CharacterRecord } from '../../../../shared/types/records/character';
import { useRequest } from '../../../hooks/useRequest';
import { useWritingStore } from '../../../stores/writingStore';
import type { PersonaDeclaration } from '../../identity/PersonaOffer';
import { useStagedImages } from '../../pictures/useStagedImages';
import type { Tab } from '../../shared/layout/TabBar';
import { Failure } from '../../shared/status/Failure';
import { Empty, Loaded } from '../../shared/status/Loaded';
import { PersonasPanel } from '../../variants/personas/PersonasPanel';
import { EditorFrame } from '../frame/EditorFrame';
import { EditorOpening, type EditorProps } from '../frame/EditorOpening';
import { FormFields } from '../frame/FormFields';
import { IdentityControls } from '../frame/IdentityControls';
import { useRecordEditor } from '../frame/useRecordEditor';
import { type SubjectWords, useSubjectTabs } from '../frame/useSubjectTabs';
import { ARC_FIELDS, basicFields, PROFILE_GROUPS } from './characterFields';
import { SkillsTab } from './SkillsTab';
import { TiesTab } from './TiesTab';
import { useStagedLists } from './useStagedLists';
import { useVocabularies } from './useVocabularies';

const WORDS: SubjectWords = {
  noun: 'character',
  pictures: 'Pictures of this character — a portrait, a sketch, a costume. The first is the one shown on their card.',
  variants:
    'Other variants of this character — the same figure in another reality of the story (a time-travel branch, a mirror world). Each is its own character with its own facts and sources; the link records that they are one figure.',
  copyNote:
    'Copy this character’s fields as a starting point — recorded as your claims about the new variant. Citations into the source are not copied.',
  reference: 'This tab keeps the earlier values of this character’s fields.',
};

interface CharacterProps {
  /** None for a new one. */
  character?: CharacterRecord | null;
  /**
   * Handed through to EditorFrame, so it should be one of the tab ids used below, such as "ties".
   */
  initialTab?: string | null;
}

export function CharacterEditor({ character, initialTab, ...editor }: EditorProps & CharacterProps) {
  return (
    <EditorOpening {...editor} on={character?.name}>
      {(onClose) => <CharacterForm {...{ character, initialTab, onClose }} />}
    </EditorOpening>
  );
}

/**
 * Takes the pane as a function so that it is built only when there is a name. The pane then
 * receives a plain string and needs no check for undefined.
 */
const onceSaved = (name: string | undefined, purpose: string, pane: (name: string) => ReactNode): ReactNode =>
  name === undefined ? <Empty>{`Save the character first ${purpose}.`}</Empty> : pane(name);

/**
 * The order of the hooks matters: useRecordEditor comes first because the staged lists, the
 * personas and the subject tabs are all keyed by the storedName it returns.
 */
function CharacterForm({ character, initialTab, onClose }: CharacterProps & { onClose(): void }) {
  const store = useWritingStore.getState();
  const pictures = useStagedImages('character', character?.name);
  const vocabularies = useVocabularies();
  const { form, storedName, save } = useRecordEditor({
    kind: 'character',
    record: character,
    blank: EMPTY_CHARACTER,
    pictures,
    create: store.createCharacter,
    rename: store.renameCharacter,
    // editsAs is declared further down, since useStagedLists needs the storedName from this very
    // call. That works because the arrow function reads it when a save runs, after the render has
    // finished; calling it directly during this hook would throw. It is given the name that the
    // update is for, not storedName.
    update: (name, data, imageEdits): Promise<void> => store.updateCharacter(name, data, editsAs(name), imageEdits),
    onClose,
  });
  const { skills, ties, editsAs } = useStagedLists(storedName);
  const personas = usePersonasTab(storedName);
  const { notice, images, variants, provenance, reference } = useSubjectTabs({
    kind: 'character',
    name: storedName,
    words: WORDS,
    pictures,
    createVariant: store.createCharacterVariant,
  });

  // A failed load of the vocabularies is shown under the fields with a retry, so the basic fields
  // remain on screen. declarePersona can be used here before its place in the source because
  // function declarations are hoisted.
  const basics = (
    <>
      <FormFields form={form} fields={basicFields(vocabularies.data)} />
      <Failure sentence={vocabularies.failure} onRetry={vocabularies.reload} />
      {storedName !== undefined && (
        <IdentityControls kind="character" name={storedName} onDone={save.close} onDeclarePersona={declarePersona} />
      )}
    </>
  );
  const profile = PROFILE_GROUPS.map(({ title, fields }) => (
    <section key={title} className="space-y-3 border-border not-first:border-t not-first:pt-5">
      <h3 className="font-semibold text-text-strong">{title}</h3>
      <FormFields form={form} fields={fields} />
    </section>
  ));
  // The array order is the order of the tabs. The ties tab takes the gender from the form's
  // current values, so a change there counts before it is saved.
  const tabs: Tab[] = [
    { id: 'basic', label: 'Basics', content: basics },
    { id: 'profile', label: 'Profile', content: profile },
    { id: 'arc', label: 'Arc', content: <FormFields form={form} fields={ARC_FIELDS} /> },
    {
      id: 'skills',
      label: 'Skills',
      content: onceSaved(storedName, 'to add skills', () => <SkillsTab skills={skills} />),
    },
    {
      id: 'ties',
      label: 'Ties',
      content: onceSaved(storedName, 'to add ties', (name) => (
        <TiesTab self={{ name, gender: form.values.gender }} ties={ties} vocabularies={vocabularies} />
      )),
    },
    images,
    variants,
    personas,
    provenance,
    reference,
  ];

  // The anchor is the person and the face is the single member recorded as a persona of it. The
  // editor closes after the decision has gone through; if it fails, the error goes to the caller
  // and the editor stays open.
  async function declarePersona({ anchor, face, reason }: PersonaDeclaration): Promise<void> {
    await taleweft.identity.decide({ verdict: 'persona', anchorRef: anchor, memberRefs: [face], reason });
    save.close();
  }

  return (
    <EditorFrame
      title={storedName === undefined ? 'Create Character' : `Edit: ${storedName}`}
      record={{ kind: 'character', subjectRef: storedName }}
      width="large"
      {...{ save, notice, tabs, initialTab }}
    />
  );
}

/**
 * Returns a complete tab, including its count, so the request has to run here and not inside the
 * panel: the number is needed even while another tab is open.
 */
function usePersonasTab(storedName: string | undefined): Tab {
  const characters = useWritingStore((state) => state.characters);
  // Rebuilt when the store's characters change, so other renders hand the panel the same array.
  const names = useMemo(() => characters.map(({ name }) => name), [characters]);
  // A new character has no name to list by, so the request gives null without a call.
  const listed = useRequest(
    async () => (storedName === undefined ? null : taleweft.writing.listPersonas(storedName)),
    [storedName],
  );
  // The list as the panel last reported it. It is undefined until the first change and from then
  // on takes the place of the loaded one.
  const [relisted, setRelisted] = useState<string[]>();
  // With 2 loaded faces and a reported list of 3, the count is 3. A reported empty list gives 0
  // and does not fall back to the 2, because ?? passes over null and undefined but not over an
  // empty array. Before the request has answered, the count is 0.
  const count = (relisted ?? listed.data)?.length ?? 0;
  return {
    id: 'personas',
    label: 'Personas',
    count,
    countHint: `${counted(count, 'other face')} of this person`,
    content: onceSaved(storedName, 'to record other faces', (name) => (
      <Loaded request={listed}>
        {(faces) => (
          <PersonasPanel
            subjectRef={name}
            personas={relisted ?? faces}
            onPersonasChanged={setRelisted}
            allCharacterNames={names}
          />
        )}
      </Loaded>
    )),
  };
}
