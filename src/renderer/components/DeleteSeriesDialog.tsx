import { useState } from 'react';
import { counted } from '../../shared/common/counted';
import type { SeriesExportSummary } from '../../shared/types/ipc/series';
import type { SeriesRecord } from '../../shared/types/series';
import { useAction } from '../hooks/useAction';
import { useSeriesStore } from '../stores/seriesStore';
import { Button } from './shared/Button';
import { Failure } from './shared/Failure';
import { Field } from './shared/Field';
import { Modal } from './shared/Modal';

const exportedSentence = ({ documentCount, bibleFiles, destPath }: SeriesExportSummary): string =>
  `Exported ${counted(documentCount, 'source file')} + ${counted(bibleFiles.length, 'bible file')} to ${destPath}`;

/** Deletes a series that isn't open, once its name was typed. A copy can be saved first. */
export function DeleteSeriesDialog({ series: { id, name }, onClose }: { series: SeriesRecord; onClose(): void }) {
  const { deleteSeries, exportSeries } = useSeriesStore();
  const [typed, setTyped] = useState('');
  const [exported, setExported] = useState<SeriesExportSummary | null>(null);

  const exporting = useAction(
    async () => {
      deleting.setFailure(null);
      const summary = await exportSeries(id);
      setExported('cancelled' in summary ? null : summary);
    },
    (sentence) => `Export failed: ${sentence}`,
  );
  const deleting = useAction(
    () => deleteSeries(id),
    (sentence) => sentence || 'Failed to delete series',
  );

  // A copy that is still being written would lose the rest of what it copies.
  const armed = typed.trim() === name.trim() && !exporting.busy;
  async function remove(): Promise<void> {
    if (!armed) return;
    exporting.setFailure(null);
    if (await deleting.run()) onClose();
  }

  return (
    <Modal
      open
      strict
      onClose={onClose}
      title={`Delete “${name}”`}
      tone="danger"
      width="medium"
      actions={
        <>
          <Button disabled={deleting.busy} onClick={onClose}>
            Cancel
          </Button>
          <Button tone="danger" disabled={!armed} busy={deleting.busy && 'Deleting…'} onClick={remove}>
            Delete permanently
          </Button>
        </>
      }
    >
      <p>
        <strong>Review this material before deleting.</strong>
        {` This permanently removes the entire corpus for “${name}” — the ingested manuscript and everything extracted from it (characters, facts, relationships, skills) — from disk. `}
        <strong>This cannot be undone.</strong>
      </p>
      <p>Export it first if there is any chance you'll want it back. Re-ingesting is expensive.</p>
      <div className="space-y-3 rounded-sm border border-border p-4">
        <div className="flex flex-wrap items-center justify-between gap-3">
          <p className="text-sm">Save a copy first (source + bible → Markdown)</p>
          <Button disabled={deleting.busy} busy={exporting.busy && 'Exporting…'} onClick={exporting.run}>
            Export first
          </Button>
        </div>
        {exported && (
          <p role="status" className="text-sm break-words text-success-text">
            {exportedSentence(exported)}
          </p>
        )}
      </div>
      <Field
        focusFirst
        label={
          <>
            Type the series name (<span className="text-text-strong">{name}</span>) to confirm
          </>
        }
        placeholder={name}
        value={typed}
        onChange={setTyped}
        onEnter={remove}
      />
      <Failure sentence={exporting.failure ?? deleting.failure} />
    </Modal>
  );
}
