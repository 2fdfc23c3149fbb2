import { useProductionStore } from '../../stores/productionStore';
import { useSeriesStore } from '../../stores/seriesStore';
import { TextQuestionDialog } from '../shared/dialogs/TextQuestionDialog';

/** Makes the next book of the open series, which then becomes the active one. Without a title it has the series' name. */
export function CreateBookDialog({ onClose }: { onClose(): void }) {
  const seriesName = useSeriesStore(({ activeSeries }) => activeSeries?.name.trim() ?? '');
  const { loadBooks, setActiveBookId } = useProductionStore();

  async function create(title: string): Promise<void> {
    const { length } = await taleweft.book.list();
    const book = await taleweft.book.create({ number: length + 1, title: title || seriesName || 'Book' });
    await loadBooks();
    setActiveBookId(book.id);
  }

  return (
    <TextQuestionDialog
      title="Create Book"
      description="A manuscript that you read in brings a book of its own."
      label="Book Title"
      placeholder={seriesName}
      optional
      submitLabel="Create"
      busyLabel="Creating…"
      onAnswer={create}
      onClose={onClose}
    />
  );
}
