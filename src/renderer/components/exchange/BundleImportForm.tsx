import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import {
  alreadyHaveLine,
  bundleCountHeading,
  formatBytes,
  INSTALL_WITH_NEW_NAME,
  LICENSE_MEANING,
  LICENSE_NOT_ENFORCED,
  licenseDisagreement,
  NOT_MIT_NOTICE,
  orderedBundleCounts,
} from '../../../shared/exchange/exchangeWords';
import type { BundleImportPreview, CollectionSettings } from '../../../shared/types/exchange/exchange';
import type { ShelfCopy } from '../../stores/seriesDialogs';
import { useSeriesStore } from '../../stores/seriesStore';
import { FormDialog } from '../shared/dialogs/FormDialog';
import { Callout } from '../shared/status/Callout';
import { Note } from '../shared/status/Note';
import { readByLine, textsLine } from './collectionLines';
import {
  exportedOn,
  FileSummary,
  freeNameFor,
  type ImportFormProps,
  SeriesNameField,
  useImport,
  useIsNameTaken,
} from './importForm';

/** `holding` names the series that already hold one of the file's texts. */
export function BundleImportForm({
  preview,
  holding,
  shelfCopy,
  onImported,
  ...frame
}: ImportFormProps & { preview: BundleImportPreview; holding: string[]; shelfCopy?: ShelfCopy }) {
  const { file, manifest, proposedSlug, slugChanged } = preview;
  const { series, collection } = manifest;
  const isTaken = useIsNameTaken();
  // Asked once: after the import the list holds the new series too.
  const [isNamesake] = useState(() => isTaken(series.name));
  const isHeld = holding.length > 0;
  const needsName = isHeld || isNamesake;
  const [name, setName] = useState(() =>
    isHeld
      ? freeNameFor(`${series.name} (${collection?.models[0] ?? 'shared'})`, isTaken)
      : freeNameFor(series.name, isTaken),
  );
  // A series that its author has renamed is filed by its new name, whatever is here.
  const isSlugTaken = useSeriesStore((state) => state.series.some(({ slug }) => slug === series.slug));
  const importing = useImport(async () => {
    const { importBundle } = taleweft.series;
    const outcome = await (needsName ? importBundle(file, name.trim()) : importBundle(file));
    const done = shelfCopy ? 'I’ve done it. Installed' : 'Imported';
    const filed = outcome.slugChanged ? ` (filed as “${outcome.series.slug}”)` : '';
    const broken = outcome.leftOut > 0 ? ` ${counted(outcome.leftOut, 'damaged record')} left out.` : '';
    return { series: outcome.series, sentence: `${done} “${outcome.series.name}”${filed}.${broken}`, queued: 0 };
  }, onImported);

  const canImport = !needsName || (name.trim() !== '' && !isTaken(name));
  const submit = () => canImport && importing.run();
  const plainLabel = shelfCopy ? 'Install' : 'Import';
  const disagreement = shelfCopy && licenseDisagreement(shelfCopy.licenseListed, collection?.license);
  return (
    <FormDialog
      {...frame}
      width={collection ? 'editor' : 'medium'}
      action={importing}
      canSubmit={canImport}
      submitLabel={isHeld ? INSTALL_WITH_NEW_NAME : plainLabel}
      busyLabel="Importing…"
      onSubmit={submit}
    >
      {disagreement && <Callout tone="warning">{disagreement}</Callout>}
      {collection && <CollectionTerms collection={collection} />}
      {shelfCopy && !collection && <Callout tone="muted">This file names no license. {NOT_MIT_NOTICE}</Callout>}
      <BundleSummary preview={preview} />
      {slugChanged && isSlugTaken && !needsName && (
        <Note>{`A series named “${series.slug}” already exists here, so this one will be filed as “${proposedSlug}”. Nothing you already have is changed.`}</Note>
      )}
      {isHeld && <Callout>{alreadyHaveLine(holding)}</Callout>}
      {isNamesake && !isHeld && (
        <Note>{`You already have a series named “${series.name}”, so this one needs a name of its own.`}</Note>
      )}
      {needsName && <SeriesNameField label="New name" value={name} onChange={setName} onEnter={submit} />}
    </FormDialog>
  );
}

function CollectionTerms({ collection: { name, license, models, texts } }: { collection: CollectionSettings }) {
  const isMit = license === 'MIT';
  return (
    <Callout tone="accent" title={`Collection: ${name}`}>
      <p>
        License: {license}. {isMit && <span className="text-muted">{LICENSE_MEANING.MIT}</span>}
      </p>
      {!isMit && <p>{NOT_MIT_NOTICE}</p>}
      <p>{models.length > 0 ? readByLine(models) : 'It names no model: no read was recorded when it was saved.'}</p>
      <p>{textsLine(texts)}</p>
      <Note>{LICENSE_NOT_ENFORCED}</Note>
    </Callout>
  );
}

function BundleSummary({ preview: { manifest, fileBytes } }: { preview: BundleImportPreview }) {
  const { series, entries, exportedAt, appVersion } = manifest;
  const counts = orderedBundleCounts(manifest.counts).map(([table, records]) => ({
    table,
    label: bundleCountHeading(table),
    records,
  }));
  return (
    <FileSummary name={series.name} description={series.description} counts={counts}>
      {`${counted(entries.length, 'file')} · ${formatBytes(fileBytes)}${exportedOn(exportedAt)} by Taleweft ${appVersion}`}
    </FileSummary>
  );
}
