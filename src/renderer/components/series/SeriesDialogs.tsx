import { type SeriesDialog, useSeriesDialogs } from '../../stores/seriesDialogs';
import { ImportBundleDialog } from '../exchange/ImportBundleDialog';
import { SaveCollectionDialog } from '../exchange/SaveCollectionDialog';
import { DialogBoundary } from '../shared/dialogs/DialogBoundary';
import { CreateSeriesDialog } from './CreateSeriesDialog';
import { DeleteSeriesDialog } from './DeleteSeriesDialog';

export function SeriesDialogs() {
  const { shown, close } = useSeriesDialogs();
  if (!shown) return null;
  // A dialog that was cancelled while it worked ends later, and another may stand there by then.
  const closeThis = (): void => {
    close(shown);
    if (shown.kind === 'import') shown.onClosed?.();
  };
  return (
    <DialogBoundary onClose={closeThis}>
      <ShownDialog shown={shown} onClose={closeThis} />
    </DialogBoundary>
  );
}

function ShownDialog({ shown, onClose }: { shown: SeriesDialog; onClose(): void }) {
  switch (shown.kind) {
    case 'delete':
      return <DeleteSeriesDialog series={shown.series} onClose={onClose} />;
    case 'collection':
      return <SaveCollectionDialog series={shown.series} onClose={onClose} />;
    case 'import':
      return <ImportBundleDialog shelfCopy={shown.shelfCopy} onClose={onClose} />;
    default:
      return <CreateSeriesDialog mode={shown.kind} onClose={onClose} />;
  }
}
