/*
 * Asks for a title and an optional synopsis and makes a chapter from them, then brings the stores
 * up to date. Once the chapter has been made, a failure to reread the chapters is swallowed, and
 * the dialog empties its fields and closes. A failure before that keeps it open with what was
 * typed.
 */
import { useState } from 'react';
import { useAction } from '../hooks/useAction';
import { useProductionStore } from '../stores/productionStore';
import { Button } from './shared/Button';
import { Failure } from './shared/Failure';
import { Field } from './shared/Field';
import { Modal } from './shared/Modal';

/** Makes a chapter at the end of a book; without a book, of the series' first one, which then becomes the active one. */
export function CreateChapterDialog({
  open,
  onClose,
  bookId,
}: {
  open: boolean;
  onClose(): void;
  bookId: string | null;
}) {
  const { loadBooks, loadChapters, setActiveBookId, bumpSections } = useProductionStore();
  const [title, setTitle] = useState('');
  const [synopsis, setSynopsis] = useState('');

  const creating = useAction(
    async () => {
      // The button is disabled while the title is blank, but Enter in the title field comes here
      // all the same.
      if (title.trim() === '') throw new Error('Chapter title is required');
      // A missing book or a blank synopsis is left out of the request altogether, not sent as null
      // or as an empty string.
      const chapter = await taleweft.chapter.createNext({
        ...(bookId === null ? {} : { bookId }),
        title: title.trim(),
        ...(synopsis.trim() === '' ? {} : { synopsis: synopsis.trim() }),
      });
      // Which book got the chapter is known only from the answer here, so its id is taken from the
      // chapter.
      if (bookId === null) {
        await loadBooks();
        setActiveBookId(chapter.bookId);
      }
      bumpSections();
      // The chapter exists: what can't be read now must not invite her to make it twice.
      await loadChapters(chapter.bookId).catch(() => undefined);
    },
    (sentence) => sentence || 'Failed to create chapter',
  );

  // The parent hides this dialog through open and may keep it mounted, so the fields and the
  // failure are cleared by hand, or they would still be there at the next opening.
  function close(): void {
    setTitle('');
    setSynopsis('');
    creating.setFailure(null);
    onClose();
  }

  async function create(): Promise<void> {
    if (await creating.run()) close();
  }

  return (
    <Modal
      open={open}
      strict
      onClose={close}
      title="New Chapter"
      actions={
        <>
          <Button disabled={creating.busy} onClick={close}>
            Cancel
          </Button>
          <Button tone="primary" disabled={title.trim() === ''} busy={creating.busy && 'Creating...'} onClick={create}>
            Create Chapter
          </Button>
        </>
      }
    >
      <Field
        focusFirst
        label="Title"
        placeholder="Chapter title"
        value={title}
        onChange={(typed) => {
          // A failure shown for the last attempt goes as soon as the title is changed.
          setTitle(typed);
          creating.setFailure(null);
        }}
        onEnter={create}
      />
      <Field
        label="Synopsis (optional)"
        placeholder="Brief synopsis..."
        lines={3}
        value={synopsis}
        onChange={setSynopsis}
      />
      <Failure sentence={creating.failure} />
    </Modal>
  );
}
