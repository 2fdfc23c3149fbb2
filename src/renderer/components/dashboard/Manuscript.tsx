import { useEffect, useState } from 'react';
import { useNavigate } from 'react-router';
import { NOT_IN_ARRANGEMENT_LABEL } from '../../../shared/types/arrangement';
import { type RosterEntry, SECTION_NOUN } from '../../../shared/types/section';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';
import { useProductionStore } from '../../stores/productionStore';
import { CreateBookDialog } from '../CreateBookDialog';
import { CreateChapterDialog } from '../CreateChapterDialog';
import { Button } from '../shared/Button';
import { ConfirmDialog } from '../shared/ConfirmDialog';
import { Failure } from '../shared/Failure';
import { GlyphButton } from '../shared/GlyphButton';
import { NoticeDialog } from '../shared/NoticeDialog';

const noun = SECTION_NOUN.toLowerCase();

/** Keeps a book active, the first one unless the author has chosen another, and its chapters up to date. */
function useActiveBook() {
  const { books, activeBookId, sectionsRevision, loadBooks, loadChapters, setActiveBookId } = useProductionStore();
  const firstBookId = books[0]?.id;
  useEffect(() => {
    if (activeBookId === null && firstBookId) setActiveBookId(firstBookId);
  }, [activeBookId, firstBookId, setActiveBookId]);

  const { loading, failure } = useRequest(
    () => (activeBookId === null ? loadBooks() : loadChapters(activeBookId)),
    [activeBookId],
    [sectionsRevision],
  );
  return { book: books.find(({ id }) => id === activeBookId), isOneOfSeveral: books.length > 1, loading, failure };
}

/** The chapters of the active book with the variants kept beside them, and the way to more of both. */
export function Manuscript() {
  const { book, isOneOfSeveral, loading, failure } = useActiveBook();
  const { activeBookId, chapters, roster, bumpSections } = useProductionStore();
  const [dialog, setDialog] = useState<'chapter' | 'book' | null>(null);
  const [doomed, setDoomed] = useState<RosterEntry | null>(null);
  const close = (): void => setDialog(null);

  const deleting = useAction(
    async ({ chapterId }: RosterEntry) => {
      await taleweft.chapter.delete(chapterId);
      bumpSections();
    },
    (sentence) => `Delete failed: ${sentence}`,
  );

  const statuses = new Map(chapters.map(({ id, status }) => [id, status]));
  return (
    <section aria-labelledby="manuscript">
      <header className="flex flex-wrap items-center gap-3 border-b border-border pb-3">
        <h2 id="manuscript" className="text-xl font-semibold text-text-strong">
          Manuscript
        </h2>
        {isOneOfSeveral && <p className="min-w-0 grow truncate font-serif text-lg text-muted">{book?.title}</p>}
        <div className="ml-auto flex gap-3">
          <Button tone="primary" onClick={() => setDialog('chapter')}>{`+ ${SECTION_NOUN}`}</Button>
          <Button onClick={() => setDialog('book')}>+ Book</Button>
        </div>
      </header>
      <Failure sentence={failure} />
      {roster.length === 0 && !loading && !failure && (
        <p className="py-6 text-muted">No chapters yet. Create one to get started.</p>
      )}
      <ul>
        {roster.map((entry) => (
          <RosterRow
            key={entry.chapterId}
            entry={entry}
            status={statuses.get(entry.chapterId)}
            onDelete={() => setDoomed(entry)}
          />
        ))}
      </ul>
      <CreateChapterDialog open={dialog === 'chapter'} onClose={close} bookId={activeBookId} />
      {dialog === 'book' && <CreateBookDialog onClose={close} />}
      {doomed && (
        <ConfirmDialog
          open
          onOpenChange={() => setDoomed(null)}
          title={`Delete this ${noun}`}
          description={`Delete "${doomed.title}"? This removes ALL scenes and their data.`}
          onConfirm={async () => {
            await deleting.run(doomed);
            setDoomed(null);
          }}
          loading={deleting.busy}
        />
      )}
      <NoticeDialog
        open={deleting.failure !== null}
        onClose={() => deleting.setFailure(null)}
        title="That did not work"
        message={deleting.failure ?? ''}
        tone="problem"
      />
    </section>
  );
}

function RosterRow({
  entry: { chapterId, title, position, inArrangement, isVariant, branchReason },
  status,
  onDelete,
}: {
  entry: RosterEntry;
  /** Only a chapter of the book itself has one. */
  status: string | undefined;
  onDelete(): void;
}) {
  const navigate = useNavigate();
  return (
    <li className="group relative border-b border-border hover:bg-border/40">
      <button
        type="button"
        onClick={() => navigate(`/chapter/${chapterId}`)}
        className="flex w-full items-baseline gap-4 rounded-sm px-2 py-2 text-left"
      >
        <span className={`min-w-0 grow font-serif ${inArrangement ? 'text-text-strong' : 'text-muted'}`}>
          {position !== null && <span className="text-muted tabular-nums">{`${SECTION_NOUN} ${position}: `}</span>}
          {title}
          {isVariant && branchReason !== '' && (
            <span className="block text-sm text-muted italic">{`variant — ${branchReason}`}</span>
          )}
        </span>
        {!inArrangement && <span className="shrink-0 text-sm text-warning-text">{NOT_IN_ARRANGEMENT_LABEL}</span>}
        {status && <span className="inline-block shrink-0 text-sm text-muted first-letter:uppercase">{status}</span>}
      </button>
      <GlyphButton
        glyph="×"
        tone="quietDanger"
        title="Delete chapter"
        aria-label={`Delete “${title}”`}
        onClick={onDelete}
        className="absolute top-0.5 left-full opacity-0 group-hover:opacity-100 focus-visible:opacity-100 [@media(hover:none)]:opacity-100"
      />
    </li>
  );
}
