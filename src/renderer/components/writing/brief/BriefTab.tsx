import { useAction } from '../../../hooks/useAction';
import { useProductionStore } from '../../../stores/productionStore';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Stack } from '../../shared/layout/Stack';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { BriefPanel } from './BriefPanel';

/** The brief of the chapter that is chosen in the writers' room. */
export function BriefTab() {
  const { activeBookId, sectionsRevision, ensureActiveBook } = useProductionStore();
  const chapterId = useWritingStore((store) => store.selectedChapterId);
  const opening = useAction(ensureActiveBook);
  if (activeBookId === null) {
    return (
      <Stack>
        <Button onClick={() => opening.run()}>Open the book</Button>
        <Failure sentence={opening.failure} />
      </Stack>
    );
  }
  return (
    <>
      <Note>
        Builds a brief from your bible and sends it to the provider you chose, then records it as a writing run you can
        read back in.
      </Note>
      <BriefPanel
        bookId={activeBookId}
        arrangementId={null}
        arrangementName="this book's own order"
        revision={sectionsRevision}
        targetChapterId={chapterId}
      />
    </>
  );
}
