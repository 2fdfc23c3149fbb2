import { useSeriesDialogs } from '../../stores/seriesDialogs';
import { DialogBoundary } from '../shared/dialogs/DialogBoundary';
import { CreateSeriesDialog } from './CreateSeriesDialog';
import { DeleteSeriesDialog } from './DeleteSeriesDialog';

export function SeriesDialogs() {
  const { shown, close } = useSeriesDialogs();
  if (!shown) return null;
  // A dialog that was cancelled while it worked ends later, and another may stand there by then.
  const closeThis = (): void => close(shown);
  return (
    <DialogBoundary onClose={closeThis}>
      {shown.kind === 'delete' ? (
        <DeleteSeriesDialog series={shown.series} onClose={closeThis} />
      ) : (
        <CreateSeriesDialog mode={shown.kind} onClose={closeThis} />
      )}
    </DialogBoundary>
  );
}
