import { useEffect, useRef, useState } from 'react';
import { SECTION_NOUN, type SectionRow } from '../../../shared/types/section';
import { useAction } from '../../hooks/useAction';
import type { UnsavedTyping } from '../../hooks/useUnsavedTyping';
import { Button } from '../shared/Button';
import { Field } from '../shared/Field';
import { NoticeDialog } from '../shared/NoticeDialog';
import { UnsavedTypingDialog } from '../shared/UnsavedTypingDialog';

const noun = SECTION_NOUN.toLowerCase();

/** A text box knows no other line ends, so that a text which was never touched must not count as changed. */
const asTyped = (text: string): string => text.replace(/\r\n?/g, '\n');

/** A write that finds no chapter answers nothing; the author must not take that for a save. */
async function write(request: Promise<SectionRow | null>): Promise<SectionRow> {
  const written = await request;
  if (written) return written;
  throw new Error(`This ${noun} is no longer in the series. Copy your text before you leave this page.`);
}

/** Where a chapter is written. What is typed stays here until it is saved or given up on purpose. */
export function SectionEditor({
  section,
  startAt,
  typing,
  onSaved,
  onClose,
}: {
  /** As it was when the editing began. */
  section: SectionRow;
  /** The place in the prose that the author was reading. */
  startAt: number;
  typing: UnsavedTyping;
  /** Told the chapter as it now is, also when only a part of it could be saved. */
  onSaved(section: SectionRow): void;
  /** Told the place in the prose where she stopped. */
  onClose(place: number): void;
}) {
  const { id, documentId, authoredBody } = section;
  const storedProse = asTyped(section.body);
  const [title, setTitle] = useState(section.title);
  const [intent, setIntent] = useState(section.intent);
  const [proseChanged, setProseChanged] = useState(false);
  // The browser alone keeps the prose: handing a whole chapter back to it at every key would make typing heavy.
  const prose = useRef<HTMLTextAreaElement>(null);
  const close = (): void => onClose(prose.current?.selectionStart ?? 0);

  useEffect(() => {
    // In this order: a box that gains the focus scrolls to where its cursor stands.
    prose.current?.setSelectionRange(startAt, startAt);
    prose.current?.focus();
  }, [startAt]);

  const { mark, leaving, leaveBy } = typing;
  // She may go to another page while a save is under way, and is then held back until it is done.
  const heldBack = useRef(leaving);
  useEffect(() => {
    heldBack.current = leaving;
  }, [leaving]);
  const unsaved = proseChanged || title !== section.title || intent !== section.intent;
  useEffect(() => mark(unsaved), [mark, unsaved]);

  const saving = useAction(
    async () => {
      let written = section;
      // Read before anything waits: the text box is gone as soon as this page is.
      const typed = prose.current?.value;
      try {
        if (title !== section.title) written = await write(taleweft.section.rename(id, title));
        if (proseChanged && typed !== undefined) written = await write(taleweft.section.setBody(id, typed));
        if (intent !== section.intent) written = await write(taleweft.section.setIntent(id, intent));
        mark(false);
      } finally {
        if (written !== section) onSaved(written);
      }
    },
    (sentence) => `Save failed: ${sentence}`,
  );

  async function save(): Promise<void> {
    const saved = await saving.run();
    const { current } = heldBack;
    // Another chapter may be open for editing by now, and stays so.
    if (!prose.current) return;
    if (!saved) current?.stay();
    else if (current) current.leave();
    else close();
  }

  return (
    <article className="flex h-full flex-col gap-4 overflow-y-auto px-8 pb-6">
      <header className="sticky top-0 z-10 -mb-1 flex flex-wrap items-center gap-3 bg-bg pt-6 pb-1">
        <input
          aria-label={`${SECTION_NOUN} title`}
          placeholder={`${SECTION_NOUN} title`}
          value={title}
          readOnly={saving.busy}
          onChange={(event) => setTitle(event.target.value)}
          className="min-w-0 grow basis-[8rem] rounded-sm border border-edge bg-bg px-3 py-1.5 font-serif text-2xl font-semibold text-text-strong placeholder:text-muted"
        />
        <div className="ml-auto flex gap-3">
          <Button disabled={saving.busy} onClick={() => leaveBy(close)}>
            Cancel
          </Button>
          <Button tone="primary" busy={saving.busy && 'Saving…'} onClick={save}>
            Save
          </Button>
        </div>
      </header>
      <Field
        label={`What this ${noun} is for`}
        placeholder="What should happen here? This travels in the brief — it is the only part an AI cannot work out from the rest of the bible."
        lines={2}
        value={intent}
        readOnly={saving.busy}
        onChange={setIntent}
      />
      {documentId !== null && !authoredBody && (
        <p className="text-sm text-warning-text">
          {`This ${noun} currently reads from your manuscript. Saving stores your own copy here — your manuscript file is never changed, and the citations that point into it stay valid.`}
        </p>
      )}
      <textarea
        ref={prose}
        aria-label="Prose"
        placeholder={`Write this ${noun}…`}
        spellCheck
        defaultValue={storedProse}
        readOnly={saving.busy}
        onInput={(event) => setProseChanged(event.currentTarget.value !== storedProse)}
        className="min-h-[16rem] w-full grow resize-y rounded-sm border border-edge bg-bg px-[max(1rem,calc(50%-17rem))] py-5 font-serif text-[0.9375rem] leading-relaxed text-text-strong outline-none placeholder:text-muted focus:border-accent"
      />
      <UnsavedTypingDialog leaving={leaving} name={section.title} saving={saving.busy} onSave={save} />
      <NoticeDialog
        open={saving.failure !== null}
        onClose={() => saving.setFailure(null)}
        title="Not saved"
        message={`${saving.failure}\n\nEverything you typed is still here.`}
        tone="problem"
      />
    </article>
  );
}
