import type { DesktopWindow, Leaving, MessageQuestion } from '../../../../desktop';

/** Whether an editor of the page holds typing that isn't saved. */
let unsaved = false;

export function setUnsavedTyping(value: boolean): void {
  unsaved = value;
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

/** Asks before a reload or a close would throw typing away. A new document begins with none. */
export function guardUnsavedTyping(window: DesktopWindow): void {
  window.onDocument(() => setUnsavedTyping(false));
  window.beforeLeaving((leaving) => (unsaved ? questionBefore(leaving) : null));
}
