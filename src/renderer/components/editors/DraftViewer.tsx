import { useEffect, useRef, useState } from 'react';
import { nameTakenMessage } from '../../../shared/records/recordRefusals';
import type { KnowledgeDraft } from '../../../shared/types/records/records';
import { useWritingStore } from '../../stores/writingStore';
import { Button } from '../shared/buttons/Button';
import { Field } from '../shared/fields/Field';
import { Toolbar } from '../shared/layout/Toolbar';
import { Prose } from '../shared/prose/Prose';
import { Failure } from '../shared/status/Failure';
import { Empty } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { EditorFrame } from './frame/EditorFrame';
import { EditorOpening, type EditorProps } from './frame/EditorOpening';
import { OrdinalField } from './frame/OrdinalField';
import { useEditorSave } from './frame/useEditorSave';
import { useStagedForm } from './frame/useStagedForm';
import { useStoredRecord } from './frame/useStoredRecord';

const NEW_DRAFT: KnowledgeDraft = {
  filename: '',
  episodeNumber: 1,
  version: 1,
  stage: 'draft',
  content: '',
  createdAt: '',
  updatedAt: '',
};

async function storeDraft(draft: KnowledgeDraft, { isNew }: { isNew: boolean }): Promise<void> {
  // One request both makes a draft and replaces one, so only the editor knows that the name was meant to be new.
  if (isNew && (await taleweft.writing.getDraft(draft.filename)))
    throw new Error(nameTakenMessage('draft', draft.filename));
  const time = new Date().toISOString();
  await useWritingStore.getState().saveDraft({ ...draft, createdAt: isNew ? time : draft.createdAt, updatedAt: time });
}

/** A manuscript looks the same in every theme. */
function PrintedPage({ text }: { text: string }) {
  if (text.trim() === '') return <Empty>No content to display.</Empty>;
  return (
    <article
      aria-label="Preview"
      className="grid grid-cols-[minmax(0,var(--prose-measure))] justify-center rounded-sm border border-border bg-(--paper) px-8 py-12 text-(--paper-ink)"
    >
      <Prose text={text} />
    </article>
  );
}

function DraftForm({ filename, onClose }: { filename: string | undefined; onClose(): void }) {
  const isNew = filename === undefined;
  const storedDraft = useStoredRecord('draft', filename, taleweft.writing.getDraft);
  const { values, set, toUpdate } = useStagedForm(storedDraft.data ?? NEW_DRAFT);
  async function write(): Promise<void> {
    // The ghostwriter may have written a newer text, which one that nobody touched must not replace.
    if (isNew || toUpdate.content !== undefined) await storeDraft(values, { isNew });
  }
  const save = useEditorSave(write, values.filename.trim() !== '', onClose);

  const [isEditing, setEditing] = useState(isNew);
  const box = useRef<HTMLInputElement & HTMLTextAreaElement>(null);
  useEffect(() => {
    if (isEditing && !isNew) box.current?.focus();
  }, [isEditing, isNew]);

  const isLoading = !isNew && storedDraft.data === null && storedDraft.failure === null;
  return (
    <EditorFrame
      title={isLoading ? 'Loading...' : (filename ?? 'Create Draft')}
      titleAction={
        storedDraft.data && (
          <Button small onClick={() => setEditing(!isEditing)}>
            {isEditing ? 'Preview' : 'Edit'}
          </Button>
        )
      }
      record={{ kind: 'draft', subjectRef: filename }}
      save={save}
      saveLabel="Save"
      readOnly={!isEditing}
      width="large"
      tall
    >
      {isNew && (
        <Toolbar
          field={
            <Field
              label="Filename"
              placeholder="chapter_01_v1.md"
              value={values.filename}
              onChange={(typed) => set({ filename: typed })}
            />
          }
        >
          <OrdinalField
            label="Chapter #"
            value={values.episodeNumber}
            onChange={(episodeNumber) => set({ episodeNumber })}
          />
          <OrdinalField label="Version" value={values.version} onChange={(typed) => set({ version: typed })} />
        </Toolbar>
      )}
      {isLoading && <Note>Loading draft...</Note>}
      <Failure sentence={storedDraft.failure} onRetry={storedDraft.reload} />
      {isEditing ? (
        <Field
          ref={box}
          prose
          hideLabel
          label="Text of the draft"
          lines={13}
          placeholder="Write your chapter here..."
          value={values.content}
          onChange={(content) => set({ content })}
        />
      ) : (
        storedDraft.data && <PrintedPage text={values.content} />
      )}
    </EditorFrame>
  );
}

/** Shows a chapter's draft as a page and lets it be edited, or writes a new one. */
export function DraftViewer({ filename, ...editor }: EditorProps & { filename?: string | null }) {
  return (
    <EditorOpening {...editor} on={filename}>
      {(onClose) => <DraftForm filename={filename ?? undefined} onClose={onClose} />}
    </EditorOpening>
  );
}
