/*
 * Offers the ways to carry a series out of the application and back in: a whole bundle, a
 * shareable collection, a readable Markdown file, and the import. The two exports run here as
 * actions that share one result note and one failure line, so each clears the traces of both
 * before it starts. Collection and import only open their dialogs through the dialog store. The
 * export and collection buttons act on the active series and are disabled without one.
 */
import { useState } from 'react';
import type { SeriesRecord } from '../../../shared/types/app/series';
import { useAction } from '../../hooks/useAction';
import { useSeriesDialogs } from '../../stores/seriesDialogs';
import { useSeriesStore } from '../../stores/seriesStore';
import { Button } from '../shared/buttons/Button';
import { Card } from '../shared/layout/Card';
import { Section } from '../shared/layout/Section';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { ResultLine } from '../shared/status/ResultLine';
import { bundleNote, readableNote } from './exportNotes';

export function TakeItWithYouSection() {
  const series = useSeriesStore(({ activeSeries }) => activeSeries);
  const showDialog = useSeriesDialogs(({ show }) => show);
  // Holds the sentence of the last finished export, whichever of the two it was.
  const [note, setNote] = useState<string | null>(null);

  // Names `bundle` and `readable` before their declarations, which works because it is only called
  // once an action runs, after both exist. Both failures must go: the markup shows
  // `bundle.failure` first, so an old one would hide a new failure of the readable export or stand
  // beside its success.
  function forgetLastExport(): void {
    setNote(null);
    bundle.setFailure(null);
    readable.setFailure(null);
  }
  // Gets the series as an argument, so the note names the one that was exported even if another is
  // opened during the wait.
  const bundle = useAction(async ({ id, name }: SeriesRecord) => {
    forgetLastExport();
    const outcome = await taleweft.series.exportBundle(id);
    // Cancelling writes no note, and the previous one is already gone by then.
    if (!('cancelled' in outcome)) setNote(bundleNote(name, outcome));
    return outcome;
  }, 'Export');
  // Follows the same steps as `bundle`, but its outcome has other fields and so needs its own
  // wording.
  const readable = useAction(async ({ id, name }: SeriesRecord) => {
    forgetLastExport();
    const outcome = await taleweft.series.exportReadable(id);
    if (!('cancelled' in outcome)) setNote(readableNote(name, outcome));
    return outcome;
  }, 'Export');

  // Gives a button its hint together with either a click handler or the disabled state. The
  // handler passes on a series known to be present, so `act` needs no null check. Callers build
  // their hint before this runs; with no series it would read "Export undefined as one file", but
  // that text is dropped for "Open a series first".
  const onSeries = (hint: string, act: (open: SeriesRecord) => unknown) =>
    series ? { hint, onClick: () => act(series) } : { hint: 'Open a series first', disabled: true };
  // Import sits outside `onSeries` because it needs no open series. Each export shows its own busy
  // label, while the note and the failure line below are common to both.
  return (
    <Section
      title="Take it with you"
      actions={<Button onClick={() => showDialog({ kind: 'import' })}>Import a series…</Button>}
    >
      <Card>
        <Explanation />
        <Stack>
          <Toolbar>
            <Button {...onSeries(`Export ${series?.name} as one file`, bundle.run)} busy={bundle.busy && 'Exporting…'}>
              Export this series…
            </Button>
            <Button
              {...onSeries(`Save ${series?.name} as a collection to share`, (open) =>
                showDialog({ kind: 'collection', series: open }),
              )}
            >
              Save as a collection…
            </Button>
            <Button
              {...onSeries(`Export ${series?.name} as one Markdown file another AI can read`, readable.run)}
              busy={readable.busy && 'Exporting…'}
            >
              Export as a readable file…
            </Button>
          </Toolbar>
          <Note>
            {series ? `This series: ${series.name}` : 'No series is open, so there is nothing to export yet.'}
          </Note>
          {note && <ResultLine ok>{note}</ResultLine>}
          <Failure sentence={bundle.failure ?? readable.failure} />
        </Stack>
      </Card>
    </Section>
  );
}

/**
 * Takes no props and reads no state, so the wording stays the same whether or not a series is
 * open.
 */
const Explanation = () => (
  <Stack>
    <Note tone="plain">
      One file holds a whole series: everything in the Writer's Room, every save in each record's History, the pictures
      and the manuscripts. Import it on this computer or another, and it arrives as a new series; it never changes one
      you already have. It does not carry writing runs, or where your manuscripts were on disk. To take your notes to
      another writer or tool, use <em>Export the notes…</em> in the Writer's Room.
    </Note>
    <Note tone="plain">
      A collection is the same file with a name and a license (MIT or Commercial), made to share a read so others can
      install it without reading the book again.
    </Note>
    <Note tone="plain">
      A readable file is one Markdown file another writer or AI can read and edit: every record, each as a short heading
      and its details. It does not carry History, pictures, or where each value came from in the book; the series file
      above carries those. Import a series… opens it too, as a new series; anything in it that is new waits for your
      approval in Ingestion Review.
    </Note>
  </Stack>
);
