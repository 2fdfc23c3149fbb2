import { useEffect, useRef, useState } from 'react';
import { useParams } from 'react-router';
import { counted } from '../../shared/common/counted';
import { divergenceLabel } from '../../shared/sections/sectionDivergence';
import { type LineageRow, SECTION_NOUN, type SectionRow, sectionOriginLabel } from '../../shared/types/section';
import { LineagePanel } from '../components/chapter/LineagePanel';
import { SectionEditor } from '../components/chapter/SectionEditor';
import { SpawnPanel } from '../components/chapter/SpawnPanel';
import { useChapterChanges } from '../components/chapter/useChapterChanges';
import { Button } from '../components/shared/Button';
import { ConfirmDialog } from '../components/shared/ConfirmDialog';
import { EmptyPage } from '../components/shared/EmptyPage';
import { Loading } from '../components/shared/Loading';
import { NoticeDialog } from '../components/shared/NoticeDialog';
import { Prose, placeInView, showPlace } from '../components/shared/Prose';
import { useRequest } from '../hooks/useRequest';
import { useUnsavedTyping } from '../hooks/useUnsavedTyping';
import { useProductionStore } from '../stores/productionStore';

const noun = SECTION_NOUN.toLowerCase();

interface ReadChapter {
  id: string;
  /** That of the book's sections when the reading began. */
  revision: number;
  section: SectionRow | null;
  lineage: LineageRow[];
}

async function readChapter(id: string, revision: number): Promise<ReadChapter> {
  const section = await taleweft.section.get(id);
  return { id, revision, section, lineage: section ? await taleweft.section.lineage(section.bookId) : [] };
}

function deleteQuestion({ id, title }: SectionRow, lineage: LineageRow[]): string {
  const variants = lineage.filter(({ parentId }) => parentId === id).length;
  const kept = variants === 0 ? '' : ` Its ${counted(variants, 'variant')} will be kept, no longer linked to it.`;
  return `Delete "${title}"? Its prose is deleted with it. The manuscript it came from is not.${kept}`;
}

/** One chapter, to read and to write, beside all the others of its book. */
export function ChapterPage() {
  const { chapterId = '' } = useParams();
  const { sectionsRevision, bumpSections, setActiveChapterId } = useProductionStore();
  // The list stays until that of the next chapter is read; a text never shows under another's address.
  const { data, failure } = useRequest(
    () => readChapter(chapterId, sectionsRevision),
    [],
    [chapterId, sectionsRevision],
  );
  const lineage = data?.lineage ?? [];

  // What was saved shows until it is read again: an editor that opened on the text before it would bring that back.
  const [saved, setSaved] = useState<{ section: SectionRow; revision: number } | null>(null);
  const isNewer = saved?.section.id === chapterId && saved.revision > (data?.revision ?? 0);
  const section = isNewer ? saved.section : data?.id === chapterId ? data.section : null;

  const [edited, setEdited] = useState<SectionRow | null>(null);
  if (edited && edited.id !== chapterId) setEdited(null);
  // Where in the text the author reads or types: she stays there when the one turns into the other.
  const [place, setPlace] = useState({ id: chapterId, at: 0 });
  const startAt = place.id === chapterId ? place.at : 0;
  function turnTo(next: SectionRow | null, at: number): void {
    setPlace({ id: chapterId, at });
    setEdited(next);
  }
  function keepSaved(written: SectionRow): void {
    bumpSections();
    setSaved({ section: written, revision: useProductionStore.getState().sectionsRevision });
    // A save that failed half-way leaves the editor open, on what is stored by now.
    setEdited((now) => now && written);
  }

  // The header already names the chapter that was chosen there.
  const typing = useUnsavedTyping({ onStay: () => setActiveChapterId(chapterId) });
  const changes = useChapterChanges();
  // The chapter that was asked about, whatever page has opened behind the question since.
  const [doomed, setDoomed] = useState<SectionRow | null>(null);

  const shown = edited ?? section;
  if (!data) return failure ? <EmptyPage text={failure} /> : <Loading />;
  if (!shown && data.id === chapterId) return <EmptyPage text={`${SECTION_NOUN} not found.`} />;
  return (
    <div className="flex h-full">
      <LineagePanel
        lineage={lineage}
        shownId={chapterId}
        canMove={!edited}
        onMove={(by) => shown && changes.move(shown, by)}
        onNew={() => shown && changes.add(shown)}
        onDelete={() => setDoomed(shown)}
      />
      <div className="min-w-0 grow">
        {edited && (
          <SectionEditor
            key={chapterId}
            section={edited}
            startAt={startAt}
            typing={typing}
            onSaved={keepSaved}
            onClose={(at) => turnTo(null, at)}
          />
        )}
        {!edited && section && (
          <SectionView
            key={chapterId}
            section={section}
            startAt={startAt}
            busy={changes.busy}
            onEdit={(at) => turnTo(section, at)}
            onPlace={() => changes.putInBook(section)}
            onSpawn={(reason) => changes.spawn(section, reason)}
          />
        )}
        {!shown && (failure ? <EmptyPage text={failure} /> : <Loading />)}
      </div>
      {doomed && (
        <ConfirmDialog
          open
          onOpenChange={() => setDoomed(null)}
          title={`Delete this ${noun}`}
          description={deleteQuestion(doomed, lineage)}
          onConfirm={async () => {
            await changes.remove(doomed, () => typing.mark(false));
            setDoomed(null);
          }}
          loading={changes.busy}
        />
      )}
      <NoticeDialog
        open={changes.failure !== null}
        onClose={changes.forgetFailure}
        title="That did not work"
        message={changes.failure ?? ''}
        tone="problem"
      />
    </div>
  );
}

function SectionView({
  section,
  startAt,
  busy,
  onEdit,
  onPlace,
  onSpawn,
}: {
  section: SectionRow;
  startAt: number;
  busy: boolean;
  /** Told which place in the prose is in view. */
  onEdit(place: number): void;
  onPlace(): void;
  onSpawn(reason: string): void;
}) {
  const { number, title, intent, origin, body, authoredBody, documentId, branchReason, inBook, divergence } = section;
  const [isSpawning, setSpawning] = useState(false);
  const source = [
    sectionOriginLabel(origin),
    ...(authoredBody && documentId !== null ? ['edited here'] : []),
    ...(divergence.isVariant ? [divergenceLabel(divergence)] : []),
  ];
  const sheet = useRef<HTMLElement>(null);
  useEffect(() => {
    if (sheet.current && startAt > 0) showPlace(sheet.current, startAt);
  }, [startAt]);

  return (
    <article ref={sheet} className="h-full overflow-y-auto">
      <div className="mx-auto max-w-[42rem] px-8 py-8">
        <h1 className="font-serif text-3xl font-semibold break-words text-text-strong">
          {inBook ? `${SECTION_NOUN} ${number}: ${title}` : title}
        </h1>
        <div className="mt-2 space-y-3">
          <div className="text-sm text-muted">
            <p>{source.join(' · ')}</p>
            {branchReason !== '' && <p>{`Branched because: ${branchReason}`}</p>}
          </div>
          {intent.trim() === '' ? (
            <p className="text-muted italic">{`No intent recorded — a brief for this ${noun} will say so.`}</p>
          ) : (
            <p>{`For: ${intent}`}</p>
          )}
        </div>
        <div className="sticky top-0 z-10 mt-2 mb-4 flex flex-wrap gap-3 bg-bg py-3">
          <Button tone="primary" onClick={() => onEdit(sheet.current ? placeInView(sheet.current, body) : 0)}>
            Edit
          </Button>
          <Button
            title="Copy this as it stands now and edit the copy — the original is left alone"
            onClick={() => setSpawning(true)}
          >
            Spawn a variant
          </Button>
          {!inBook && (
            <Button
              disabled={busy}
              title="Make this the version in the book. The one currently there keeps its prose and moves to the roster, out of the running order — you can put it back at any time."
              onClick={onPlace}
            >
              Make this the version in the book
            </Button>
          )}
        </div>
        <div className="space-y-6">
          {isSpawning && <SpawnPanel busy={busy} onSpawn={onSpawn} onCancel={() => setSpawning(false)} />}
          {!inBook && (
            <p className="rounded-sm border-l-[0.125rem] border-info-text bg-surface px-4 py-3 text-sm">
              This variant is <strong>not in the book</strong>
              {` — it is kept beside ${divergence.isVariant ? 'the variant it was branched from' : 'the rest of your chapters'} and is not part of the manuscript. `}
              <strong>Reading or editing it changes nothing</strong> about which variant the book contains; only{' '}
              <strong>Put in the book</strong> does that.
            </p>
          )}
          {body === '' ? (
            <p className="text-muted">{`Nothing written yet. Choose Edit to start this ${noun}.`}</p>
          ) : (
            <Prose text={body} />
          )}
        </div>
      </div>
    </article>
  );
}
