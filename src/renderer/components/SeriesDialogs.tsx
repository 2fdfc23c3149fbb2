import { useSeriesDialogs } from '../stores/seriesDialogs';
import { CreateSeriesDialog } from './CreateSeriesDialog';
import { DeleteSeriesDialog } from './DeleteSeriesDialog';

export function SeriesDialogs() {
  const { shown, close } = useSeriesDialogs();
  if (!shown) return null;
  if (shown.kind === 'delete') return <DeleteSeriesDialog series={shown.series} onClose={close} />;
  return <CreateSeriesDialog mode={shown.kind} onClose={close} />;
}
