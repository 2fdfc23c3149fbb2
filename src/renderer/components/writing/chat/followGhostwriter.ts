import { placedRelativeIn } from '../../../../shared/sections/sectionLineage';
import type { RosterEntry } from '../../../../shared/types/sections/section';
import { useProductionStore } from '../../../stores/productionStore';
import { forgetUnsentText, messageBox } from '../../../stores/unsentTexts';
import { useWritingStore } from '../../../stores/writingStore';

/**
 * The room is about a chapter of the active book: what is written there must not go to a chapter that no list on the
 * page names. Whichever of the two the author has chosen last stays.
 */
async function agreeOnBook(chosenLast: 'chapter' | 'book'): Promise<void> {
  const { selectedChapterId, setSelectedChapterId } = useWritingStore.getState();
  const { roster, setActiveBookId } = useProductionStore.getState();
  if (selectedChapterId === null || roster.some(({ chapterId }) => chapterId === selectedChapterId)) return;
  const chapter = await taleweft.section.get(selectedChapterId);
  if (useWritingStore.getState().selectedChapterId !== selectedChapterId) return;
  if (chapter?.bookId === useProductionStore.getState().activeBookId) return;
  if (chosenLast === 'book') setSelectedChapterId(null);
  else if (chapter) setActiveBookId(chapter.bookId);
}

/**
 * When another version takes the place of the room's chapter in the book, the room goes on with that one: the next scene
 * would else be written, and paid for, without the text in the book. A version that had no place stays chosen.
 */
async function goOnWithText(bookId: string, rosterBefore: readonly RosterEntry[], rosterNow: readonly RosterEntry[]) {
  const { selectedChapterId: chosen, loadHistory } = useWritingStore.getState();
  const hasPlaceIn = (roster: readonly RosterEntry[]) =>
    roster.some(({ chapterId, position }) => chapterId === chosen && position !== null);
  if (chosen === null || !hasPlaceIn(rosterBefore) || hasPlaceIn(rosterNow)) return;
  const successor = placedRelativeIn(await taleweft.section.lineage(bookId))(chosen);
  if (successor && useWritingStore.getState().selectedChapterId === chosen) await loadHistory(successor.id);
}

/** Listens for the page's life: the ghostwriter goes on, and waits for answers, wherever the author is. */
export function followGhostwriter(): void {
  const store = useWritingStore.getState;
  let isAnsweringElsewhere = false;
  taleweft.on('writing:stateChanged', ({ state }) => {
    store().setWriting(state === 'thinking');
    if (state !== 'idle') return;
    // The version that has taken the chapter's place meanwhile goes on with this very conversation.
    const { selectedChapterId: chapterId, loadHistory } = store();
    if (isAnsweringElsewhere && chapterId !== null) void loadHistory(chapterId);
    isAnsweringElsewhere = false;
  });
  taleweft.on('writing:message', (message) => {
    isAnsweringElsewhere ||= message.sceneId !== store().selectedChapterId;
    store().addMessage(message);
  });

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

  useWritingStore.subscribe(({ selectedChapterId: chosen }, oldState) => {
    if (chosen !== oldState.selectedChapterId) agreeOnBook('chapter').catch(console.error);
  });
  useProductionStore.subscribe(({ roster, chaptersOf }, oldState) => {
    if (roster === oldState.roster) return;
    agreeOnBook('book').catch(console.error);
    if (chaptersOf === null || chaptersOf !== oldState.chaptersOf) return;
    goOnWithText(chaptersOf, oldState.roster, roster).catch(console.error);
    const ids = new Set(roster.map(({ chapterId }) => chapterId));
    for (const { chapterId } of oldState.roster) if (!ids.has(chapterId)) forgetUnsentText(messageBox(chapterId));
  });
}
