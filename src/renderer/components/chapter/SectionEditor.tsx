import { useRef, useState } from 'react';
import { SECTION_NOUN, type SectionRow, type TypedChapter } from '../../../shared/types/sections/section';
import { useAction } from '../../hooks/useAction';
import { useUnsavedTyping } from '../../hooks/useUnsavedTyping';
import { confirmSave } from '../../stores/typing';
import { Button } from '../shared/buttons/Button';
import { NoticeDialog } from '../shared/dialogs/NoticeDialog';
import { Field } from '../shared/fields/Field';
import { ProseEditor, type ProseEditorHandle } from '../shared/prose/ProseEditor';
import { asTyped, type Place } from '../shared/prose/readingPlace';
import { Sheet, SheetHead, SheetTitleField } from '../shared/prose/Sheet';
import { Callout } from '../shared/status/Callout';
import { lossQuestion } from './lossQuestion';
import { SectionOrigin } from './SectionOrigin';
import { useKeptTyping } from './useKeptTyping';

const noun = SECTION_NOUN.toLowerCase();

/** A write that finds no chapter answers nothing; the author must not take that for a save. */
async function write(request: Promise<SectionRow | null>): Promise<SectionRow> {
  const section = await request;
  if (section) return section;
  throw new Error(`This ${noun} is no longer in the series. Copy your text before you leave this page.`);
}

/** Where a chapter is written. What is typed stays here until it is saved or given up on purpose. */
export function SectionEditor({
  section,
  recovered,
  startAt,
  onSaved,
  onClose,
}: {
  /** As it was when the editing began. */
  section: SectionRow;
  /** What was typed here and neither saved nor given up. */
  recovered: TypedChapter | null;
  /** The place in the prose that the author was reading. */
  startAt: Place | null;
  /** Told the chapter as it now is, also when only a part of it could be saved. */
  onSaved(section: SectionRow): void;
  /** Told the place in the prose where she stopped. */
  onClose(place: Place): void;
}) {
  const { id, documentId, authoredBody } = section;
  // The page reads on, and would soon take this editor's own typing for an earlier one's.
  const [resumed] = useState(recovered);
  const initialChapter = resumed ?? section;
  const [title, setTitle] = useState(initialChapter.title);
  const [intent, setIntent] = useState(initialChapter.intent);
  const [proseChanged, setProseChanged] = useState(asTyped(initialChapter.body) !== asTyped(section.body));
  const prose = useRef<ProseEditorHandle>(null);
  const isChanged = proseChanged || title !== section.title || intent !== section.intent;
  const keptTyping = useKeptTyping(id, resumed !== null, () =>
    isChanged && prose.current ? { title, intent, body: prose.current.text() } : null,
  );
  function close(): void {
    keptTyping.forget();
    // When this editor is gone, another chapter may be open for editing by now, and stays so.
    if (prose.current) onClose(prose.current.place());
  }

  const saving = useAction(
    async () => {
      let savedSection = section;
      // Read before anything waits: the text box is gone as soon as this page is.
      const text = prose.current?.text();
      try {
        if (title !== section.title) savedSection = await write(taleweft.section.rename(id, title.trim()));
        if (proseChanged && text !== undefined) savedSection = await write(taleweft.section.setBody(id, text));
        if (intent !== section.intent) savedSection = await write(taleweft.section.setIntent(id, intent));
      } finally {
        if (savedSection !== section) onSaved(savedSection);
      }
    },
    (sentence) => `Save failed: ${sentence}`,
  );

  const typing = useUnsavedTyping(isChanged, {
    name: section.title,
    async save() {
      if (proseChanged) {
        // A reading changes the book before it ends and this page hears of it. Where no text comes back, the write says why.
        const storedSection = (await taleweft.section.get(id).catch(() => null)) ?? section;
        const question = prose.current && lossQuestion(storedSection, prose.current.text(), section.body);
        if (question && !(await confirmSave(question))) return false;
      }
      const isSaved = await saving.run();
      if (isSaved) close();
      return isSaved;
    },
    discard: close,
  });

  return (
    <Sheet
      label={section.title}
      onInput={keptTyping.note}
      actions={
        <>
          <Button tone="primary" busy={saving.busy && 'Saving…'} onClick={typing.save}>
            Save
          </Button>
          <Button disabled={saving.busy} onClick={() => typing.leaveBy(close)}>
            Cancel
          </Button>
        </>
      }
    >
      <SheetHead>
        <SheetTitleField label={`${SECTION_NOUN} title`} value={title} readOnly={saving.busy} onChange={setTitle} />
        <SectionOrigin section={section} />
        <Field
          label={`What this ${noun} is for`}
          placeholder="What should happen here? This travels in the brief — it is the only part an AI cannot work out from the rest of the bible."
          lines={2}
          value={intent}
          readOnly={saving.busy}
          onChange={setIntent}
        />
      </SheetHead>
      {resumed && (
        <Callout>
          This is what you last typed here, and it was never saved. Save puts it in place of what is stored, also where
          a newer draft has been read in since; Cancel goes back to that.
        </Callout>
      )}
      {documentId !== null && !authoredBody && (
        <Callout tone="warning">
          {`This ${noun} currently reads from your manuscript. Saving stores your own copy here — your manuscript file is never changed, and the citations that point into it stay valid.`}
        </Callout>
      )}
      <ProseEditor
        ref={prose}
        label="Prose"
        placeholder={`Write this ${noun}…`}
        storedText={section.body}
        typed={initialChapter.body}
        // What is said of unsaved typing stands at the head.
        startAt={resumed ? null : startAt}
        readOnly={saving.busy}
        onChanged={setProseChanged}
      />
      <NoticeDialog
        open={saving.failure !== null}
        onClose={() => saving.setFailure(null)}
        title="Not saved"
        message={`${saving.failure}\n\nEverything you typed is still here.`}
        tone="problem"
      />
    </Sheet>
  );
}
