/*
 * Asks for a title and makes a book from it through the preload bridge, then rereads the list of
 * books and makes the new one active. The dialog closes only after all of that has succeeded;
 * otherwise it stays open with the typed title and shows the failure.
 */
import { useState } from 'react';
import { useAction } from '../hooks/useAction';
import { useProductionStore } from '../stores/productionStore';
import { useSeriesStore } from '../stores/seriesStore';
import { Button } from './shared/Button';
import { Failure } from './shared/Failure';
import { Field } from './shared/Field';
import { Modal } from './shared/Modal';

/** Makes the next book of the open series, which then becomes the active one. Without a title it has the series' name. */
export function CreateBookDialog({ onClose }: { onClose(): void }) {
  const seriesName = useSeriesStore(({ activeSeries }) => activeSeries?.name.trim() ?? '');
  const { loadBooks, setActiveBookId } = useProductionStore();
  const [title, setTitle] = useState('');

  const creating = useAction(async () => {
    // The new number is the count of books plus one: with three books, the next is 4.
    const { length } = await taleweft.book.list();
    const book = await taleweft.book.create({ number: length + 1, title: title.trim() || seriesName || 'Book' });
    // Reread first, so that the store can know the book by the time its id becomes the active one.
    await loadBooks();
    setActiveBookId(book.id);
  });
  // Shared by the button and the Enter key.
  async function create(): Promise<void> {
    if (await creating.run()) onClose();
  }

  return (
    <Modal
      open
      strict
      onClose={onClose}
      title="Create Book"
      actions={
        <>
          <Button disabled={creating.busy} onClick={onClose}>
            Cancel
          </Button>
          <Button tone="primary" busy={creating.busy && 'Creating…'} onClick={create}>
            Create
          </Button>
        </>
      }
    >
      <Field
        focusFirst
        label="Book Title"
        placeholder={seriesName}
        value={title}
        onChange={setTitle}
        onEnter={create}
      />
      <Failure sentence={creating.failure} />
    </Modal>
  );
}
