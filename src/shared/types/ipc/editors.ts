import { channel } from './channel';

export const EDITOR_CHANNELS = {
  /** Whether any editor of the page holds typing that a reload or a close would lose. */
  'editor:setUnsavedTyping': channel<(value: boolean) => void>()(),
};
