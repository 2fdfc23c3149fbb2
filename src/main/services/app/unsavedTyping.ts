import type { DesktopWindow, Leaving, MessageQuestion } from '../../../../desktop';
import type { TypedChapter } from '../../../shared/types/sections/section';
import { forgetTypedChapter, putTypedChapter } from '../../db/queries/sections/typedChapters';
import { createLogger } from './logger';

const log = createLogger('Typing');

/** Whether an editor of the page holds typing that isn't saved. */
let unsaved = false;

export function setUnsavedTyping(value: boolean): void {
  unsaved = value;
}

/** The chapter that this document has typing of. What an earlier one left behind is not its own to discard. */
let typedInto: string | null = null;

/** Keeps what is being typed into a chapter, in case the application ends; null once it is saved or given up. */
export function keepTyped(chapterId: string, typed: TypedChapter | null): void {
  typedInto = typed && chapterId;
  if (typed) putTypedChapter(chapterId, typed);
  else forgetTypedChapter(chapterId);
}

const LOSSES: Record<Leaving, { discard: string; detail: string }> = {
  reload: {
    discard: 'Discard and reload',
    detail: 'Reloading the window throws away what you typed in the open editor and have not saved.',
  },
  close: {
    discard: 'Discard and close',
    detail: 'Closing the window throws away what you typed in the open editor and have not saved.',
  },
};

const questionBefore = (leaving: Leaving): MessageQuestion => ({
  title: 'Discard what you typed?',
  message: 'Discard what you typed?',
  detail: LOSSES[leaving].detail,
  buttons: ['Keep typing', LOSSES[leaving].discard],
  kind: 'warning',
  defaultButton: 0,
  cancelButton: 0,
});

/** What can't be forgotten, with the story's file moved away, is no reason to keep the window open. */
function discardTyped(): void {
  try {
    if (typedInto) keepTyped(typedInto, null);
  } catch (failure) {
    log.warn('The typing that was discarded is still kept', failure);
  }
}

/** Asks before a reload or a close would throw typing away. A new document begins with none. */
export function guardUnsavedTyping(window: DesktopWindow): void {
  window.onDocument(() => {
    setUnsavedTyping(false);
    typedInto = null;
  });
  window.beforeLeaving((leaving) => (unsaved ? questionBefore(leaving) : null), discardTyped);
}
