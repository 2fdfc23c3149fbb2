/*
 * Passes on whether the page holds unsaved typing; only a strict true counts.
 */
import { setUnsavedTyping } from '../services/app/unsavedTyping';
import { handle } from './frame';

export function registerEditorChannels(): void {
  handle('editor:setUnsavedTyping', (value) => setUnsavedTyping(value === true));
}
