import { useProductionStore } from '../../../stores/productionStore';
import { useWritingStore } from '../../../stores/writingStore';

/** Listens for the page's life: the ghostwriter goes on, and waits for answers, wherever the author is. */
export function followGhostwriter(): void {
  const store = useWritingStore.getState;
  taleweft.on('writing:stateChanged', ({ state }) => store().setWriting(state === 'thinking'));
  taleweft.on('writing:message', store().addMessage);

  taleweft.on('writing:approval', (approval) => {
    store().addApproval(approval);
    // After a reload, the question comes with the conversation that led to it.
    if (store().selectedChapterId === null) void store().loadHistory(approval.sceneId);
  });

  taleweft.on('writing:toolCall', ({ sceneId, ...toolCall }) => {
    const caller = store().writingMessages.findLast(({ role }) => role === 'assistant');
    if (caller?.sceneId === sceneId) store().updateToolCall(caller.id, toolCall);
    // An editor opened on the list as it was would show the record without the change.
    if (toolCall.status === 'completed' && toolCall.name.startsWith('update_')) void store().loadWorldData();
  });

  taleweft.on('writing:draftSaved', () => {
    void store().loadWorldData();
    // A plan gives its chapter a title.
    useProductionStore.getState().bumpSections();
  });
}
