import { useMemo, useState } from 'react';
import { CREATE_KEY_LABEL, CREATE_KINDS, type CreateKind } from '../../shared/records/keyChords';
import { ChapterPane } from '../components/room/ChapterPane';
import { KnowledgeColumn } from '../components/room/KnowledgeColumn';
import { NewRecordChooser, useCreateKey } from '../components/room/NewRecordChooser';
import { OpenRecordEditor } from '../components/room/OpenRecordEditor';
import { QuestionDialog } from '../components/room/QuestionDialog';
import { cancelPlanningQuestion, deleteQuestion, type Question } from '../components/room/questions';
import type { OpenEditor, RoomActions } from '../components/room/roomActions';
import { useRecordLink } from '../components/room/useRecordLink';
import { Button } from '../components/shared/buttons/Button';
import { NoticeDialog } from '../components/shared/dialogs/NoticeDialog';
import { Page } from '../components/shared/layout/Page';
import { SplitPane } from '../components/shared/layout/SplitPane';
import { useWritingStore } from '../stores/writingStore';

/** Where the author keeps the story bible, beside the chapter that she is working on. */
export function WritersRoomPage() {
  const isGraphReady = useWritingStore(({ neo4jState }) => neo4jState === 'connected');
  const hasSeriesBible = useWritingStore(({ seriesBible }) => seriesBible !== null);
  const [editor, openEditor] = useState<OpenEditor | null>(null);
  const [question, setQuestion] = useState<Question | null>(null);
  const [isChooserOpen, setChooserOpen] = useState(false);
  const [lastCreated, setLastCreated] = useState<CreateKind | null>(null);
  const link = useRecordLink(openEditor);
  useCreateKey(isGraphReady, setChooserOpen);

  // Always the same, so that opening a dialog doesn't draw the sidebar's lists again.
  const actions = useMemo<RoomActions>(
    () => ({
      openEditor,
      createRecord(kind) {
        setLastCreated(kind);
        openEditor({ kind });
      },
      askToDelete: (kind, name) => setQuestion(deleteQuestion(kind, name)),
    }),
    [],
  );

  return (
    <Page
      fill
      title="Writer's Room"
      actions={
        <Button tone="primary" hint={CREATE_KEY_LABEL} disabled={!isGraphReady} onClick={() => setChooserOpen(true)}>
          New record
        </Button>
      }
    >
      <SplitPane wide label="Knowledge Base" side={<KnowledgeColumn actions={actions} />}>
        <ChapterPane openEditor={openEditor} onCancelPlanning={(id) => setQuestion(cancelPlanningQuestion(id))} />
      </SplitPane>
      <NewRecordChooser
        open={isChooserOpen}
        onOpenChange={setChooserOpen}
        offered={CREATE_KINDS.map(({ kind }) => kind).filter((kind) => kind !== 'series_bible' || !hasSeriesBible)}
        last={lastCreated}
        onPick={actions.createRecord}
      />
      {editor && <OpenRecordEditor editor={editor} onClose={() => openEditor(null)} />}
      {question && <QuestionDialog question={question} onClose={() => setQuestion(null)} />}
      <NoticeDialog
        open={link.problem !== ''}
        onClose={link.dismiss}
        title="Nothing was opened"
        message={link.problem}
      />
    </Page>
  );
}
