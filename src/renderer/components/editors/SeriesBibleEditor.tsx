/*
 * Builds the editor for the one series bible, spread over four tabs that share a single staged
 * form. The form starts from the bible in the store, or from a blank one when the store has null.
 * Starting and editing both end in the same updateSeriesBible action.
 */
import { blankSeriesBible } from '../../../shared/records/blankRecords';
import { SINGLETON } from '../../../shared/types/facts/bible';
import type { KnowledgeSeriesBible } from '../../../shared/types/records/records';
import { useWritingStore } from '../../stores/writingStore';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { type FormField, FormFields } from './frame/FormFields';
import { useEditorSave } from './frame/useEditorSave';
import { useStagedForm } from './frame/useStagedForm';

/**
 * Each key serves as both the id and the label of its tab, and the tabs appear in the order
 * written here. Renaming a key therefore changes the id as well.
 */
const TABS: Record<string, FormField<KnowledgeSeriesBible>[]> = {
  Core: [
    { field: 'title', label: 'Title' },
    { field: 'logline', label: 'Logline', multiline: true },
    { field: 'synopsis', label: 'Synopsis', multiline: true },
    { field: 'genre', label: 'Genre', half: true },
    { field: 'format', label: 'Format', half: true },
  ],
  Style: [
    { field: 'tone', label: 'Tone' },
    { field: 'visualStyle', label: 'Visual Style', multiline: true },
    { field: 'dialogStyle', label: 'Dialog Style', multiline: true },
    { field: 'humorApproach', label: 'Humor Approach', multiline: true },
  ],
  'Themes & World': [
    { field: 'centralTheme', label: 'Central Theme', multiline: true },
    { field: 'secondaryThemes', label: 'Secondary Themes' },
    { field: 'worldRules', label: 'World Rules', multiline: true },
    { field: 'technologyLevel', label: 'Technology Level' },
  ],
  Ratings: [
    { field: 'violenceLevel', label: 'Violence Level' },
    { field: 'languageLevel', label: 'Language Level' },
    { field: 'matureContent', label: 'Mature Content', multiline: true },
    { field: 'easterEggs', label: 'Easter Eggs', multiline: true },
  ],
};

/**
 * Text is trimmed before it is measured and a list counts by its entries. A title of three spaces
 * has length 0 and does not count, while a list of secondary themes with one entry has length 1
 * and does.
 */
const holdsSomething = (bible: KnowledgeSeriesBible): boolean =>
  Object.values(bible).some((value: string | string[]) => (Array.isArray(value) ? value : value.trim()).length > 0);

function SeriesBibleForm({ onClose }: { onClose(): void }) {
  // Null means that no bible has been started, which also decides the title and the subjectRef
  // below.
  const bible = useWritingStore((state) => state.seriesBible);
  const form = useStagedForm(bible ?? blankSeriesBible);
  // A stored bible passes this condition even after every field has been emptied, so clearing it
  // can be saved. A new one passes once some field holds something. The test looks at toSave,
  // while the write sends toUpdate.
  const save = useEditorSave(
    () => useWritingStore.getState().updateSeriesBible(form.toUpdate),
    bible !== null || holdsSomething(form.toSave),
    onClose,
  );
  // The subjectRef stays undefined until a bible exists. After that it is the fixed SINGLETON
  // value, because there is no name that could tell one bible from another.
  return (
    <EditorFrame
      title={bible ? 'Edit Series Bible' : 'Start the Series Bible'}
      record={{ kind: 'series_bible', subjectRef: bible ? SINGLETON : undefined, name: 'Series bible' }}
      save={save}
      saveLabel="Save"
      tabs={Object.entries(TABS).map(([label, fields]) => ({
        id: label,
        label,
        content: <FormFields form={form} fields={fields} />,
      }))}
    />
  );
}

/** Starts the series bible, or edits the one that the store holds. */
export function SeriesBibleEditor(editor: EditorProps) {
  // Unlike the other editors, this one passes no "on": the form finds its record in the store, not
  // in the props.
  return <EditorOpening {...editor}>{(onClose) => <SeriesBibleForm onClose={onClose} />}</EditorOpening>;
}
