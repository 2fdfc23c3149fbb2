import { useState } from 'react';
import { useAction } from '../../hooks/useAction';
import { useProductionStore } from '../../stores/productionStore';
import { FormDialog } from '../shared/dialogs/FormDialog';
import { Field } from '../shared/fields/Field';

/** Makes a chapter at the end of a book; without a book, of the series' first one, which then becomes the active one. */
export function CreateChapterDialog({
  bookId,
  onCreated,
  onClose,
}: {
  bookId: string | null;
  onCreated(chapterId: string): void;
  onClose(): void;
}) {
  const { books, loadBooks, loadChapters, setActiveBookId, bumpSections } = useProductionStore();
  const [title, setTitle] = useState('');
  const [synopsis, setSynopsis] = useState('');
  // After a start the first book is open, and seldom the one that she writes.
  const book = books.length > 1 && books.find(({ id }) => id === bookId);

  const creating = useAction(
    async () => {
      if (title.trim() === '') throw new Error('Chapter title is required');
      const chapter = await taleweft.chapter.createNext({
        ...(bookId === null ? {} : { bookId }),
        title: title.trim(),
        ...(synopsis.trim() === '' ? {} : { synopsis: synopsis.trim() }),
      });
      if (bookId === null) {
        await loadBooks();
        setActiveBookId(chapter.bookId);
      }
      bumpSections();
      // The chapter exists: what can't be read now must not invite her to make it twice.
      await loadChapters(chapter.bookId).catch(() => undefined);
      onCreated(chapter.id);
    },
    (sentence) => sentence || 'Failed to create chapter',
  );

  async function create(): Promise<void> {
    if (await creating.run()) onClose();
  }

  return (
    <FormDialog
      title="New Chapter"
      {...(book && { description: `It becomes the last chapter of “${book.title}”.` })}
      action={creating}
      canSubmit={title.trim() !== ''}
      submitLabel="Create Chapter"
      busyLabel="Creating..."
      onSubmit={create}
      onClose={onClose}
    >
      <Field
        label="Title"
        placeholder="Chapter title"
        value={title}
        onChange={(typed) => {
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
    </FormDialog>
  );
}
