/*
 * Shows the form that deletes one series, with an optional export on the way. Two separate
 * actions, export and delete, share the dialog: each clears the other's failure before it starts,
 * because the form has a single place for a failure. Submitting is possible only while the typed
 * name matches and no export runs, and the export button is disabled while the deletion runs. The
 * dialog closes itself only after a deletion that succeeded.
 */
import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import type { SeriesRecord } from '../../../shared/types/app/series';
import type { SeriesExportSummary } from '../../../shared/types/ipc/series';
import { useAction } from '../../hooks/useAction';
import { useSeriesStore } from '../../stores/seriesStore';
import { Button } from '../shared/buttons/Button';
import { FormDialog } from '../shared/dialogs/FormDialog';
import { Field } from '../shared/fields/Field';
import { Callout } from '../shared/status/Callout';
import { ResultLine } from '../shared/status/ResultLine';
import { folderOfNamesake } from './folderOfNamesake';

/**
 * Builds the line shown after a finished export. With 3 documents and 5 bible files it counts 3
 * source files and 5 bible files, then names the destination.
 */
const exportedSentence = ({ documentCount, bibleFiles, destPath }: SeriesExportSummary): string =>
  `Exported ${counted(documentCount, 'source file')} + ${counted(bibleFiles.length, 'bible file')} to ${destPath}. The bundle beside them can be imported again.`;

/** Deletes a series that isn't open, once its name was typed. A copy can be saved first. */
export function DeleteSeriesDialog({ series, onClose }: { series: SeriesRecord; onClose(): void }) {
  const { id, name } = series;
  const { deleteSeries, exportSeries, series: allSeries } = useSeriesStore();
  // Null unless another series has the same name. Only then does the dialog add the paragraph that
  // tells which of the namesakes is about to go.
  const folder = folderOfNamesake(series, allSeries);
  // Compared with the name after both are trimmed, and case counts: " Ember " confirms "Ember",
  // but "ember" does not.
  const [typed, setTyped] = useState('');
  const [exported, setExported] = useState<SeriesExportSummary | null>(null);

  // Refers to deleting, which is declared further down. That works because this body runs on a
  // click, after the render has set both constants.
  const exporting = useAction(async () => {
    deleting.setFailure(null);
    const summary = await exportSeries(id);
    // A cancelled export also clears the result of an earlier one, so no old success line stays on
    // screen.
    setExported('cancelled' in summary ? null : summary);
    return summary;
  }, 'Export');
  // When the failure comes with an empty sentence, the fallback keeps the dialog from failing
  // without a word.
  const deleting = useAction(
    () => deleteSeries(id),
    (sentence) => sentence || 'Failed to delete series',
  );

  // A copy that is still being written would lose the rest of what it copies.
  const armed = typed.trim() === name.trim() && !exporting.busy;
  async function remove(): Promise<void> {
    // Enter in the name field calls this directly and does not pass through canSubmit, so the
    // condition has to be tested here too.
    if (!armed) return;
    // The form shows exporting.failure ahead of deleting.failure. An old export failure left in
    // place would hide why the deletion failed.
    exporting.setFailure(null);
    if (await deleting.run()) onClose();
  }

  return (
    <FormDialog
      title={`Delete “${name}”`}
      tone="danger"
      width="medium"
      action={{ busy: deleting.busy, failure: exporting.failure ?? deleting.failure }}
      canSubmit={armed}
      submitLabel="Delete permanently"
      busyLabel="Deleting…"
      onSubmit={remove}
      onClose={onClose}
    >
      <p>
        <strong>Review this material before deleting.</strong>
        {` This permanently removes the entire corpus for “${name}” — the ingested manuscript and everything extracted from it (characters, facts, relationships, skills) — from disk. The chapters, records and timeline that you made here go with it. `}
        <strong>This cannot be undone.</strong>
      </p>
      {folder && <p>{`Another series has the same name. This is the one that is stored in ${folder}.`}</p>}
      <p>Export it first if there is any chance you'll want it back. Re-ingesting is expensive.</p>
      <Callout
        tone="muted"
        actions={
          <Button small disabled={deleting.busy} busy={exporting.busy && 'Exporting…'} onClick={exporting.run}>
            Export first
          </Button>
        }
      >
        Save a copy first: the source and the bible as Markdown, and a bundle that can be imported again
      </Callout>
      {exported && <ResultLine ok>{exportedSentence(exported)}</ResultLine>}
      <Field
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
    </FormDialog>
  );
}
