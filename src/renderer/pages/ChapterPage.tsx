import { useEffect, useState } from 'react';
import { useParams } from 'react-router';
import { counted } from '../../shared/common/counted';
import { placedRelativeIn } from '../../shared/sections/sectionLineage';
import {
  type LineageRow,
  SECTION_NOUN,
  SECTION_NOUN_PLURAL,
  type SectionRow,
  type TypedChapter,
} from '../../shared/types/sections/section';
import { LineagePanel } from '../components/chapter/LineagePanel';
import { SectionEditor } from '../components/chapter/SectionEditor';
import { SectionView } from '../components/chapter/SectionView';
import { useChapterChanges } from '../components/chapter/useChapterChanges';
import { useNumberLeft } from '../components/sections/useNumberLeft';
import { ConfirmDialog } from '../components/shared/dialogs/ConfirmDialog';
import { NoticeDialog } from '../components/shared/dialogs/NoticeDialog';
import { EmptyPage } from '../components/shared/layout/EmptyPage';
import { PageColumn } from '../components/shared/layout/Page';
import type { Place } from '../components/shared/prose/readingPlace';
import { SheetPane } from '../components/shared/prose/SheetPane';
import { Failure } from '../components/shared/status/Failure';
import { Loading } from '../components/shared/status/Loading';
import { useRequest } from '../hooks/useRequest';
import { useProductionStore } from '../stores/productionStore';
import { askBeforeLeaving } from '../stores/typing';

const noun = SECTION_NOUN.toLowerCase();

interface ReadChapter {
  id: string;
  /** That of the book's sections when the reading began. */
  revision: number;
  section: SectionRow | null;
  lineage: LineageRow[];
  /** What was typed here and neither saved nor given up, because the application ended. */
  typed: TypedChapter | null;
}

async function readChapter(id: string, revision: number): Promise<ReadChapter> {
  const [section, typed] = await Promise.all([taleweft.section.get(id), taleweft.section.getTyped(id)]);
  return { id, revision, section, lineage: section ? await taleweft.section.lineage(section.bookId) : [], typed };
}

function deleteQuestion({ id, title, documentId }: SectionRow, lineage: LineageRow[]): string {
  const variants = lineage.filter(({ parentId }) => parentId === id).length;
  const kept = variants === 0 ? '' : ` Its ${counted(variants, 'variant')} will be kept, no longer linked to it.`;
  const manuscript = documentId === null ? '' : ' The manuscript it came from is not.';
  return `Delete "${title}"? Its prose is deleted with it.${manuscript}${kept}`;
}

/** One chapter, to read and to write, beside all the others of its book. */
export function ChapterPage() {
  const { chapterId = '' } = useParams();
  const { sectionsRevision, bumpSections, setActiveBookId } = useProductionStore();
  // The list stays until that of the next chapter is read; a text never shows under another's address.
  const request = useRequest(() => readChapter(chapterId, sectionsRevision), [], [chapterId, sectionsRevision]);
  const { data } = request;
  const lineage = data?.lineage ?? [];

  // What was saved shows until it is read again: an editor that opened on the text before it would bring that back.
  const [saved, setSaved] = useState<{ section: SectionRow; revision: number } | null>(null);
  const isNewer = saved?.section.id === chapterId && saved.revision > (data?.revision ?? 0);
  const section = isNewer ? saved.section : data?.id === chapterId ? data.section : null;

  // The way back, a notification or a reload can lead into another book than the active one.
  const bookId = section?.bookId;
  useEffect(() => {
    if (bookId) setActiveBookId(bookId);
  }, [bookId, setActiveBookId]);

  const [edited, setEdited] = useState<SectionRow | null>(null);
  if (edited && edited.id !== chapterId) setEdited(null);
  // Where in the text the author reads or types: she stays there when the one turns into the other.
  const [place, setPlace] = useState<{ id: string; at: Place | null } | null>(null);
  if (place && place.id !== chapterId) setPlace(null);
  const startAt = place?.at ?? null;
  function turnTo(next: SectionRow | null, at: Place | null): void {
    setPlace({ id: chapterId, at });
    setEdited(next);
  }
  // An editor closes when its typing is saved or given up; the page may have been read before that.
  const [settled, setSettled] = useState('');
  const recovered = data?.id === chapterId && settled !== chapterId ? data.typed : null;
  function keepSaved(written: SectionRow): void {
    bumpSections();
    setSaved({ section: written, revision: useProductionStore.getState().sectionsRevision });
    // A save that failed half-way leaves the editor open, on what is stored by now.
    setEdited((now) => now && written);
  }

  const changes = useChapterChanges();
  // The chapter that was asked about, whatever page has opened behind the question since.
  const [doomed, setDoomed] = useState<SectionRow | null>(null);
  const numberLeft = useNumberLeft(doomed?.id);

  const shown = edited ?? section;
  const unread = (
    <PageColumn>
      {request.failure ? <Failure sentence={request.failure} onRetry={request.reload} /> : <Loading />}
    </PageColumn>
  );
  if (!data) return unread;
  if (!shown && data.id === chapterId) return <EmptyPage text={`${SECTION_NOUN} not found.`} />;
  return (
    <SheetPane
      label={SECTION_NOUN_PLURAL}
      side={
        <LineagePanel
          lineage={lineage}
          shownId={chapterId}
          canMove={!edited}
          onMove={(by) => shown && changes.move(shown, by)}
          onNew={() => shown && askBeforeLeaving({ leave: () => void changes.add(shown) })}
          onDelete={() => setDoomed(shown)}
        />
      }
    >
      {edited && (
        <SectionEditor
          key={chapterId}
          section={edited}
          recovered={recovered}
          startAt={startAt}
          onSaved={keepSaved}
          onClose={(at) => {
            setSettled(chapterId);
            turnTo(null, at);
          }}
        />
      )}
      {!edited && section && (
        <SectionView
          key={chapterId}
          section={section}
          hasRecovered={recovered !== null}
          startAt={startAt}
          busy={changes.busy}
          onEdit={(at) => turnTo(section, at)}
          standing={placedRelativeIn(lineage)(section.id)}
          onPlace={() => changes.putInBook(section)}
          onAppend={() => changes.append(section)}
          onSpawn={(reason) => changes.spawn(section, reason)}
        />
      )}
      {!shown && unread}
      {doomed && (
        <ConfirmDialog
          open
          onOpenChange={() => setDoomed(null)}
          title={`Delete this ${noun}`}
          description={deleteQuestion(doomed, lineage) + numberLeft}
          onConfirm={async () => {
            await changes.remove(doomed, () => setEdited((now) => (now?.id === doomed.id ? null : now)));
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
    </SheetPane>
  );
}
