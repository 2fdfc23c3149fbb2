import { useEffect } from 'react';
import { useNavigate, useParams } from 'react-router';
import { STORY_ELEMENT_KINDS, storyReadiness } from '../../../shared/records/storyReadiness';
import { NOT_IN_ARRANGEMENT_LABEL } from '../../../shared/types/arrangement';
import type { ChapterRecord } from '../../../shared/types/book';
import type { RosterEntry } from '../../../shared/types/section';
import { useAction } from '../../hooks/useAction';
import { useProductionStore } from '../../stores/productionStore';
import { LIST_FIELD } from '../../stores/recordWrites';
import { useWritingStore } from '../../stores/writingStore';
import { Button } from '../shared/buttons/Button';
import { Choice } from '../shared/fields/Choice';
import { PageColumn } from '../shared/layout/Page';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { Badge } from '../shared/status/Chip';
import { Failure } from '../shared/status/Failure';
import { Empty } from '../shared/status/Loaded';
import { ChapterStatusBar } from './ChapterStatusBar';
import type { RoomActions } from './roomActions';
import { StoryReadiness } from './StoryReadiness';

const statusOf = (chapter: ChapterRecord): string => chapter.writingStatus || 'concept';

function rosterLabel({ position, title, inArrangement, isVariant, branchReason }: RosterEntry, isPlanning: boolean) {
  return [
    `${position === null ? '—' : `Ch ${position}`} — ${title}`,
    inArrangement ? '' : ` · ${NOT_IN_ARRANGEMENT_LABEL}`,
    isVariant && branchReason !== '' ? ` · variant — ${branchReason}` : '',
    isPlanning ? ' [planning]' : '',
  ].join('');
}

/** The side of the room that is about one chapter of the active book. */
export function ChapterPane({
  openEditor,
  onCancelPlanning,
}: Pick<RoomActions, 'openEditor'> & { onCancelPlanning(chapterId: string): void }) {
  const store = useWritingStore();
  const { setSelectedChapterId } = store;
  const chapter = useProductionStore(({ chapters }) => chapters.find(({ id }) => id === store.selectedChapterId));
  const navigate = useNavigate();

  // Only a change of the address selects: following the selection too would take back every choice in the bar.
  const { chapterId: routed } = useParams();
  useEffect(() => {
    if (routed) setSelectedChapterId(routed);
  }, [routed, setSelectedChapterId]);

  const counts = Object.fromEntries(STORY_ELEMENT_KINDS.map((kind) => [kind, store[LIST_FIELD[kind]].length]));
  return (
    <PageColumn>
      <Stack>
        <ChapterBar chapter={chapter} onCancelPlanning={onCancelPlanning} />
        {chapter && <ChapterStatusBar currentStatus={statusOf(chapter)} />}
      </Stack>
      {!chapter && (
        <Empty>
          <p>Select a chapter to start writing.</p>
          {store.neo4jState !== 'connected' && <p>The knowledge base isn’t loaded yet.</p>}
        </Empty>
      )}
      {chapter?.writingStatus === 'planning' && (
        <StoryReadiness
          readiness={storyReadiness(counts)}
          onCreate={(kind) => openEditor({ kind: kind === 'arc' ? 'story_arc' : kind })}
          onOpenTimeline={() => navigate('/timeline')}
        />
      )}
      {chapter && <Button onClick={() => navigate(`/chapter/${chapter.id}`)}>Open this chapter</Button>}
    </PageColumn>
  );
}

function ChapterBar({
  chapter,
  onCancelPlanning,
}: {
  chapter: ChapterRecord | undefined;
  onCancelPlanning(chapterId: string): void;
}) {
  const { chapters, roster, ensureActiveBook, bumpSections } = useProductionStore();
  const { neo4jState, setSelectedChapterId, startChapterCreation } = useWritingStore();
  const creating = useAction(async () => {
    await startChapterCreation(await ensureActiveBook());
    bumpSections();
  });

  const inPlanning = new Set(chapters.filter(({ writingStatus }) => writingStatus === 'planning').map(({ id }) => id));
  const options = roster.map((entry) => ({
    value: entry.chapterId,
    label: rosterLabel(entry, inPlanning.has(entry.chapterId)),
  }));
  return (
    <>
      <Toolbar
        field={
          <Choice
            wide
            hideLabel
            label="Chapter"
            value={chapter?.id ?? ''}
            options={[{ value: '', label: roster.length === 0 ? 'No chapters yet' : 'Select Chapter...' }, ...options]}
            onChange={(id) => id && setSelectedChapterId(id)}
          />
        }
      >
        <Button
          hint="Make a new, empty chapter to write into"
          disabled={neo4jState !== 'connected'}
          busy={creating.busy && 'Creating...'}
          onClick={() => creating.run()}
        >
          + New chapter
        </Button>
      </Toolbar>
      <Failure sentence={creating.failure} />
      {chapter && (
        <div className="flex min-h-7 items-center justify-between gap-3">
          <Badge tone={inPlanning.has(chapter.id) ? 'info' : 'muted'}>{statusOf(chapter)}</Badge>
          {inPlanning.has(chapter.id) && (
            <Button small tone="quietDanger" onClick={() => onCancelPlanning(chapter.id)}>
              Cancel Planning
            </Button>
          )}
        </div>
      )}
    </>
  );
}
