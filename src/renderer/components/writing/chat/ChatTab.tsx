import type { ComponentProps } from 'react';
import { useWritingStore } from '../../../stores/writingStore';
import { DataUseLine } from '../../ai/DataUseLine';
import { Stack } from '../../shared/layout/Stack';
import { Empty } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { WritingConversation } from './WritingConversation';

/** The conversation of the chapter that is chosen in the writers' room. */
export function ChatTab(planning: Omit<ComponentProps<typeof WritingConversation>, 'chapterId'>) {
  const chapterId = useWritingStore((store) => store.selectedChapterId);
  const isGraphReady = useWritingStore((store) => store.neo4jState === 'connected');
  if (chapterId === null) {
    return (
      <Empty>
        <p className="font-semibold text-text">Writer's Room</p>
        <p>Select a chapter to start writing.</p>
        {!isGraphReady && <p>The knowledge base isn’t loaded yet.</p>}
      </Empty>
    );
  }
  return (
    <>
      <Stack>
        <Note>
          A chapter-scoped conversation. It runs on the provider and models you chose in Settings; a paid provider asks
          before it sends anything.
        </Note>
        <DataUseLine provider="chosen" />
      </Stack>
      <WritingConversation key={chapterId} chapterId={chapterId} {...planning} />
    </>
  );
}
