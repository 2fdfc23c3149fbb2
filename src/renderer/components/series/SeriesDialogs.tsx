/*
 * Shows whichever series dialog the store holds, or nothing when it holds none. Callers elsewhere
 * set the dialog in the store; here it is mapped to its component, and both the boundary and the
 * dialog get the same way to close it.
 */
import { type SeriesDialog, useSeriesDialogs } from '../../stores/seriesDialogs';
import { ImportBundleDialog } from '../exchange/ImportBundleDialog';
import { SaveCollectionDialog } from '../exchange/SaveCollectionDialog';
import { DialogBoundary } from '../shared/dialogs/DialogBoundary';
import { CreateSeriesDialog } from './CreateSeriesDialog';
import { DeleteSeriesDialog } from './DeleteSeriesDialog';

export function SeriesDialogs() {
  const { dialog, close } = useSeriesDialogs();
  if (!dialog) return null;
  // A dialog that was cancelled while it worked ends later, and another may stand there by then.
  const closeThis = (): void => {
    // Names the dialog this render was made for, not simply the one on screen now.
    close(dialog);
    if (dialog.kind === 'import') dialog.onClosed?.();
  };
  return (
    <DialogBoundary onClose={closeThis}>
      <ShownDialog dialog={dialog} onClose={closeThis} />
    </DialogBoundary>
  );
}

function ShownDialog({ dialog, onClose }: { dialog: SeriesDialog; onClose(): void }) {
  switch (dialog.kind) {
    case 'delete':
      return <DeleteSeriesDialog series={dialog.series} onClose={onClose} />;
    case 'collection':
      return <SaveCollectionDialog series={dialog.series} onClose={onClose} />;
    case 'import':
      return <ImportBundleDialog shelfCopy={dialog.shelfCopy} onClose={onClose} />;
    default:
      // The remaining kinds are passed on as the mode of the create dialog, so a new kind needs
      // its own case above unless it is such a mode.
      return <CreateSeriesDialog mode={dialog.kind} onClose={onClose} />;
  }
}
