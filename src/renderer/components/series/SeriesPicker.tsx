/*
 * Renders the button with the open series' name and the popover that lists all series. Opening,
 * creating, importing and deleting go through choose, which closes the popover and leaves the act
 * to the closing hook. Exporting does not: it runs with the popover open, since its progress mark,
 * note and failure appear inside. A failed switch is told in a notice outside the popover's
 * content, so it can still be seen once the list is gone.
 */
import { Popover } from 'radix-ui';
import { useState } from 'react';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { useAction } from '../../hooks/useAction';
import { useSeriesDialogs } from '../../stores/seriesDialogs';
import { useSeriesStore } from '../../stores/seriesStore';
import { shortBundleNote } from '../exchange/exportNotes';
import { Button, IconButton } from '../shared/buttons/Button';
import { POPUP, useAfterClosing } from '../shared/buttons/Menu';
import { NoticeDialog } from '../shared/dialogs/NoticeDialog';
import { RowText } from '../shared/lists/RowText';
import { VirtualList } from '../shared/lists/VirtualList';
import { Failure } from '../shared/status/Failure';
import { ResultLine } from '../shared/status/ResultLine';
import { folderOfNamesake } from './folderOfNamesake';

/**
 * Joins the parts that exist. The description "Sea saga" and the folder "tides-2" give "Sea saga ·
 * stored in tides-2"; with neither, the result is an empty string.
 */
function detailOf(series: SeriesRecord, allSeries: readonly SeriesRecord[]): string {
  const folder = folderOfNamesake(series, allSeries);
  return [series.description, folder && `stored in ${folder}`].filter(Boolean).join(' · ');
}

/** Switches the open series, and leads to making, exporting, importing and deleting one. */
export function SeriesPicker({ onCreateNew }: { onCreateNew(): void }) {
  const { series, activeSeries, loading, switchSeries } = useSeriesStore();
  const showDialog = useSeriesDialogs(({ show }) => show);
  const [open, setOpen] = useState(false);
  const afterClosing = useAfterClosing();

  // The act is handed over before the popover is told to close, because afterClosing.closed is
  // what Radix calls when the popover gives up the focus. A dialog opened while the popover is
  // still there would compete with it for the focus.
  function choose(act: () => void): void {
    afterClosing.choose(act);
    setOpen(false);
  }

  // Its failure is both the text of the notice and the reason it is open, so closing the notice
  // means setting the failure back to null.
  const switching = useAction(switchSeries);
  function openSeries(id: string): void {
    // Choosing the series that is already open just closes the list and loads nothing again.
    if (id !== activeSeries?.id) void switching.run(id);
  }

  // The id tells which row is being exported, and the note is the success line under the list. An
  // entry without a note means an export that is running, was cancelled or failed.
  const [exported, setExported] = useState<{ id: string; note?: string } | null>(null);
  const exporting = useAction(async ({ id, name }: SeriesRecord) => {
    // Set before the wait, so the right row shows its mark at once. It also drops the note of the
    // export before: after series A was exported, starting B removes the line about A.
    setExported({ id });
    const outcome = await taleweft.series.exportBundle(id);
    // On a cancel the entry keeps no note, so no success line appears.
    if (!('cancelled' in outcome)) setExported({ id, note: shortBundleNote(name, outcome) });
    return outcome;
  }, 'Export');

  // Stands in the button and its tooltip while no series is open.
  const name = activeSeries?.name ?? 'No Series';
  return (
    <Popover.Root open={open} onOpenChange={setOpen}>
      <NoticeDialog
        open={switching.failure !== null}
        onClose={() => switching.setFailure(null)}
        title="This story did not open"
        message={switching.failure ?? ''}
        tone="problem"
      />
      <Popover.Trigger asChild>
        <Button title={name} busy={loading && 'Opening…'}>
          <span className="max-w-48 truncate font-serif">{name}</span>
          <span aria-hidden="true" className="text-xs text-muted">
            {open ? '▲' : '▼'}
          </span>
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          align="end"
          sideOffset={6}
          aria-label="Series"
          collisionPadding={8}
          onCloseAutoFocus={afterClosing.closed}
          className={`${POPUP} flex max-h-(--radix-popover-content-available-height) w-[22rem] max-w-[90vw] flex-col`}
        >
          <div className="min-h-0 overflow-y-auto">
            <VirtualList
              label="Series"
              look="plain"
              rows={series}
              rowKey={({ id }) => id}
              chosen={activeSeries?.id}
              renderRow={(one) => <RowText title={one.name} detail={detailOf(one, series)} />}
              onOpen={({ id }) => choose(() => openSeries(id))}
              actions={(record) => (
                <>
                  <IconButton
                    small
                    icon={exporting.busy && exported?.id === record.id ? '…' : '⤓'}
                    disabled={exporting.busy && exported?.id !== record.id}
                    label={`Export ${record.name} as a portable bundle`}
                    onClick={() => exporting.run(record)}
                  />
                  <IconButton
                    small
                    icon="×"
                    disabled={record.id === activeSeries?.id}
                    label={record.id === activeSeries?.id ? 'Switch to another series first' : `Delete ${record.name}`}
                    onClick={() => choose(() => showDialog({ kind: 'delete', series: record }))}
                  />
                </>
              )}
            />
          </div>
          <div className="px-2.5 not-empty:pt-2">
            {exported?.note && <ResultLine ok>{exported.note}</ResultLine>}
            <Failure sentence={exporting.failure} />
          </div>
          <div className="mt-2 flex flex-wrap justify-between border-t border-border pt-2">
            <Button tone="quiet" onClick={() => choose(onCreateNew)}>
              + New Series
            </Button>
            <Button tone="quiet" onClick={() => choose(() => showDialog({ kind: 'import' }))}>
              Import a bundle…
            </Button>
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
