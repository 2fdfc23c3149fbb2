import { useState } from 'react';
import { unwrapIpcMessage } from '../../../shared/ai/runOutcome';
import { seriesHolding } from '../../../shared/exchange/exchangeWords';
import { useRequest } from '../../hooks/useRequest';
import type { ShelfCopy } from '../../stores/seriesDialogs';
import { useSeriesStore } from '../../stores/seriesStore';
import { Button } from '../shared/buttons/Button';
import { Modal } from '../shared/dialogs/Modal';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { BundleImportForm } from './BundleImportForm';
import { type Imported, ImportedDialog } from './ImportedDialog';
import { ReadableImportForm } from './ReadableImportForm';

/** Null when the author picked no file. */
async function previewFile(file: string | undefined) {
  try {
    const preview = await (file === undefined ? taleweft.series.previewBundle() : taleweft.series.previewBundle(file));
    if ('cancelled' in preview) return null;
    // A name is judged against the list, which not every page has read.
    await useSeriesStore.getState().loadSeries();
    if ('readable' in preview) return { readable: preview };
    const texts = preview.manifest.collection?.texts ?? [];
    if (texts.length === 0) return { bundle: preview, holding: [] };
    const heldTexts = await taleweft.series.alreadyHave(texts.map(({ contentHash }) => contentHash));
    return { bundle: preview, holding: seriesHolding(texts, heldTexts) };
  } catch (failure) {
    throw new Error(unwrapIpcMessage(failure) || 'Could not read that bundle');
  }
}

/** Brings a file in as a new series: one that the author picks, or the copy of a collection fetched from a shelf. */
export function ImportBundleDialog({ shelfCopy, onClose }: { shelfCopy?: ShelfCopy; onClose(): void }) {
  const file = shelfCopy?.file;
  const [imported, setImported] = useState<Imported | null>(null);
  const { data, failure } = useRequest(async () => {
    const preview = await previewFile(file);
    if (!preview) onClose();
    return preview;
  }, [file]);

  function close(): void {
    if (file !== undefined) taleweft.shelves.discard(file).catch(console.error);
    onClose();
  }

  const bundleTitle = shelfCopy ? 'Install a collection' : 'Import a series bundle';
  const frame = { title: data?.readable ? 'Import a readable file' : bundleTitle, onClose: close };
  if (imported) return <ImportedDialog {...frame} imported={imported} />;
  if (data?.readable) return <ReadableImportForm {...frame} preview={data.readable} onImported={setImported} />;
  if (data) {
    const { bundle, holding } = data;
    return <BundleImportForm {...frame} {...{ holding, shelfCopy }} preview={bundle} onImported={setImported} />;
  }
  return (
    <Modal {...frame} open strict width="medium" actions={failure && <Button onClick={close}>Close</Button>}>
      {failure ? <Failure sentence={failure} /> : <Note role="status">Reading the file…</Note>}
    </Modal>
  );
}
