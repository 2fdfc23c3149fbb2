import type { BookRecord } from '../../../shared/types/sections/book';
import { useProductionStore } from '../../stores/productionStore';
import { TextQuestionDialog } from '../shared/dialogs/TextQuestionDialog';

export function RenameBookDialog({ book, onClose }: { book: BookRecord; onClose(): void }) {
  const loadBooks = useProductionStore((store) => store.loadBooks);
  async function rename(title: string): Promise<void> {
    await taleweft.book.update(book.id, { title });
    await loadBooks();
  }
  return (
    <TextQuestionDialog
      title="Rename Book"
      label="Book Title"
      initial={book.title}
      onAnswer={rename}
      onClose={onClose}
    />
  );
}
