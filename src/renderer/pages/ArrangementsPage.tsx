import { useState } from 'react';
import { SECTION_NOUN_PLURAL } from '../../shared/types/sections/section';
import { ArrangementList } from '../components/arrangements/ArrangementList';
import { readArrangedBook } from '../components/arrangements/arrangedBook';
import { ChosenArrangement } from '../components/arrangements/ChosenArrangement';
import { useArrangementChanges } from '../components/arrangements/useArrangementChanges';
import { Button } from '../components/shared/buttons/Button';
import { EmptyPage } from '../components/shared/layout/EmptyPage';
import { Page, PageColumn } from '../components/shared/layout/Page';
import { SplitPane } from '../components/shared/layout/SplitPane';
import { Toolbar } from '../components/shared/layout/Toolbar';
import { Failure } from '../components/shared/status/Failure';
import { Loaded } from '../components/shared/status/Loaded';
import { useAction } from '../hooks/useAction';
import { useRequest } from '../hooks/useRequest';
import { useProductionStore } from '../stores/productionStore';

const nouns = SECTION_NOUN_PLURAL.toLowerCase();

export function ArrangementsPage() {
  const { activeBookId, ensureActiveBook } = useProductionStore();
  const opening = useAction(ensureActiveBook);
  if (activeBookId) return <BookArrangements key={activeBookId} bookId={activeBookId} />;
  return (
    <EmptyPage text={`No book is open, so there are no ${nouns} to arrange.`}>
      <Toolbar>
        <Button tone="primary" busy={opening.busy && 'Opening…'} onClick={opening.run}>
          Open the book
        </Button>
      </Toolbar>
      <Failure sentence={opening.failure} />
    </EmptyPage>
  );
}

/** The orders in which one book can be read, and the manuscript that each of them makes. */
function BookArrangements({ bookId }: { bookId: string }) {
  const revision = useProductionStore(({ sectionsRevision }) => sectionsRevision);
  const [chosenId, setChosenId] = useState<string | null>(null);
  const request = useRequest(() => readArrangedBook(bookId, chosenId), [], [chosenId, revision]);
  const changes = useArrangementChanges(bookId);
  const book = request.data;
  return (
    <Page fill title="Arrangements" failure={changes.failure}>
      <SplitPane
        label="Arrangements"
        side={
          book && (
            <ArrangementList
              arrangements={book.arrangements}
              chosenId={book.chosen.id}
              onChoose={setChosenId}
              onCreate={(name) => changes.create(name, setChosenId)}
            />
          )
        }
      >
        <PageColumn>
          <Loaded request={request}>
            {(read) => <ChosenArrangement bookId={bookId} book={read} changes={changes} />}
          </Loaded>
        </PageColumn>
      </SplitPane>
    </Page>
  );
}
