import { useState } from 'react';
import type { Arrangement } from '../../shared/types/arrangement';
import { DEFAULT_MANUSCRIPT_OPTIONS } from '../../shared/types/manuscript';
import { SECTION_NOUN, SECTION_NOUN_PLURAL } from '../../shared/types/section';
import { ArrangementDialog } from '../components/arrangements/ArrangementDialog';
import { ArrangementList } from '../components/arrangements/ArrangementList';
import { addableIn, readArrangedBook, slotsOf } from '../components/arrangements/arrangedBook';
import { ManuscriptTab } from '../components/arrangements/ManuscriptTab';
import { OrderTab } from '../components/arrangements/OrderTab';
import { RosterTab } from '../components/arrangements/RosterTab';
import { useArrangementChanges } from '../components/arrangements/useArrangementChanges';
import { Button } from '../components/shared/Button';
import { ConfirmDialog } from '../components/shared/ConfirmDialog';
import { EmptyPage } from '../components/shared/EmptyPage';
import { Failure } from '../components/shared/Failure';
import { Loading } from '../components/shared/Loading';
import { TabBar } from '../components/shared/TabBar';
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
      <div>
        <Button tone="primary" busy={opening.busy && 'Opening…'} onClick={opening.run}>
          Open the book
        </Button>
      </div>
      <Failure sentence={opening.failure} />
    </EmptyPage>
  );
}

/** The orders in which one book can be read, and the manuscript that each of them makes. */
function BookArrangements({ bookId }: { bookId: string }) {
  const { sectionsRevision, bumpSections } = useProductionStore();
  const [chosenId, setChosenId] = useState<string | null>(null);
  const { data, failure } = useRequest(() => readArrangedBook(bookId, chosenId), [], [chosenId, sectionsRevision]);
  const [tab, setTab] = useState('order');
  const [options, setOptions] = useState(DEFAULT_MANUSCRIPT_OPTIONS);
  // Each keeps the arrangement it was opened for: another may be read and shown behind it.
  const [renamed, setRenamed] = useState<Arrangement | null>(null);
  const [doomed, setDoomed] = useState<Arrangement | null>(null);

  const changes = useArrangementChanges(bookId);

  if (!data) return failure ? <EmptyPage text={failure} /> : <Loading />;
  const { arrangements, chosen, roster } = data;
  return (
    <div className="flex h-full">
      <ArrangementList
        arrangements={arrangements}
        chosenId={chosen.id}
        onChoose={setChosenId}
        onCreate={(name) => changes.create(name, setChosenId)}
      />
      <div className="min-w-0 grow overflow-y-auto">
        <div className="mx-auto max-w-[48rem] space-y-6 px-8 py-8">
          <Heading
            arrangement={chosen}
            busy={changes.busy}
            onRename={() => setRenamed(chosen)}
            onMakeWorking={() => changes.makeWorking(chosen)}
            onDelete={() => setDoomed(chosen)}
          />
          <Failure sentence={changes.failure ?? failure} />
          <TabBar
            label={chosen.name}
            chosen={tab}
            onChoose={setTab}
            tabs={[
              {
                id: 'order',
                label: 'Order',
                content: (
                  <OrderTab
                    key={chosen.id}
                    slots={slotsOf(data)}
                    onStore={(order) => changes.move(chosen, order)}
                    onReplace={(id, by) => changes.replace(chosen, id, by)}
                    onLeaveOut={chosen.isWorking ? undefined : (id) => changes.leaveOut(chosen, id)}
                  />
                ),
              },
              {
                id: 'roster',
                label: `All ${nouns}`,
                content: (
                  <RosterTab roster={roster} addable={addableIn(data)} onAdd={(id) => changes.add(chosen, id)} />
                ),
              },
              {
                id: 'manuscript',
                label: 'Manuscript',
                content: (
                  <ManuscriptTab bookId={bookId} arrangementId={chosen.id} options={options} onOptions={setOptions} />
                ),
              },
            ]}
          />
        </div>
      </div>
      {renamed && <ArrangementDialog arrangement={renamed} onSaved={bumpSections} onClose={() => setRenamed(null)} />}
      {doomed && (
        <ConfirmDialog
          open
          onOpenChange={() => setDoomed(null)}
          title="Delete this arrangement"
          description={`Delete “${doomed.name}”? Only the order is deleted. Every ${SECTION_NOUN.toLowerCase()} stays in the book.`}
          onConfirm={async () => {
            await changes.remove(doomed);
            setDoomed(null);
          }}
          loading={changes.busy}
        />
      )}
    </div>
  );
}

function Heading({
  arrangement: { name, notes, isWorking },
  busy,
  onRename,
  onMakeWorking,
  onDelete,
}: {
  arrangement: Arrangement;
  busy: boolean;
  onRename(): void;
  onMakeWorking(): void;
  onDelete(): void;
}) {
  return (
    <header className="space-y-3">
      <h2 className="font-serif text-3xl font-semibold break-words text-text-strong">{name}</h2>
      {notes.trim() !== '' && <p className="whitespace-pre-line">{notes}</p>}
      <p className="text-sm text-muted">
        {isWorking
          ? 'This is the order of the book: whatever moves here moves in the book.'
          : 'An order of its own: nothing here moves anything in the book.'}
      </p>
      <div className="flex flex-wrap gap-3">
        {!isWorking && (
          <Button disabled={busy} title="The book takes this order; the one it has now is kept" onClick={onMakeWorking}>
            Make this the order of the book
          </Button>
        )}
        <Button onClick={onRename}>Name and notes</Button>
        {!isWorking && (
          <Button tone="quietDanger" onClick={onDelete}>
            Delete
          </Button>
        )}
      </div>
    </header>
  );
}
