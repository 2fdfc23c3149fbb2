import { useNavigate } from 'react-router';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { useAction } from '../../hooks/useAction';
import { useSeriesStore } from '../../stores/seriesStore';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { Callout } from '../shared/status/Callout';

export interface Imported {
  series: SeriesRecord;
  sentence: string;
  /** How many candidates wait for the author. */
  queued: number;
}

/** Says what has arrived. The new series opens only when the author asks for it. */
export function ImportedDialog({ title, imported, onClose }: { title: string; imported: Imported; onClose(): void }) {
  const { series, sentence, queued } = imported;
  const navigate = useNavigate();
  const opening = useAction(async (route?: string) => {
    if (!(await useSeriesStore.getState().switchSeries(series.id))) return false;
    onClose();
    if (route) await navigate(route);
    return true;
  });
  return (
    <Modal
      {...{ title, onClose }}
      open
      strict
      width="medium"
      failure={opening.failure}
      actions={
        <>
          <Button disabled={opening.busy} onClick={onClose}>
            Close
          </Button>
          {queued > 0 && (
            <Button disabled={opening.busy} onClick={() => opening.run('/ingestion')}>
              Open it in Ingestion Review
            </Button>
          )}
          <Button tone="primary" data-focus-first busy={opening.busy && 'Opening…'} onClick={() => opening.run()}>
            Open it
          </Button>
        </>
      }
    >
      <Callout tone="success" role="status">
        {sentence}
      </Callout>
      {queued === 1 && <p>One thing waits for your approval in Ingestion Review.</p>}
      {queued > 1 && <p>{queued} things wait for your approval in Ingestion Review.</p>}
    </Modal>
  );
}
