/*
 * Opens the system's file and folder pickers for the page. A file request without filters gets
 * DEFAULT_FILTERS, with the screenplay formats first.
 */
import { getHandlerContext, handle } from './frame';

const DEFAULT_FILTERS = [
  { name: 'Screenplay', extensions: ['md', 'txt', 'fountain'] },
  { name: 'All Files', extensions: ['*'] },
];

export function registerDialogChannels(): void {
  handle('dialog:openFile', (filters) =>
    getHandlerContext().window.chooseFile({ filters: filters ?? DEFAULT_FILTERS }),
  );
  handle('dialog:openDirectory', () => getHandlerContext().window.chooseFolder({}));
}
