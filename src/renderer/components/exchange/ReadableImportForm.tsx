import { useState } from 'react';
import { formatBytes } from '../../../shared/exchange/exchangeWords';
import { quoteLines } from '../../../shared/exchange/readable/problems';
import type { ReadableImportPreview } from '../../../shared/types/exchange/readable';
import { FormDialog } from '../shared/dialogs/FormDialog';
import { Callout } from '../shared/status/Callout';
import {
  exportedOn,
  FileSummary,
  freeNameFor,
  type ImportFormProps,
  SeriesNameField,
  useImport,
  useIsNameTaken,
} from './importForm';

const surpriseLine = ({ what, name, lines }: ReadableImportPreview['surprises'][number]): string =>
  what === 'missing'
    ? `“${name}” is named (${quoteLines(lines)}) but has no record of its own: a new one?`
    : `“${name}” appears twice (lines ${lines.join(' and ')}): the second waits, to add to the first or keep as new.`;

export function ReadableImportForm({
  preview: { file, fileBytes, series, description, exportedAt, madeBy, counts, problems, surprises, needsUpdate },
  onImported,
  ...frame
}: ImportFormProps & { preview: ReadableImportPreview }) {
  const isTaken = useIsNameTaken();
  const [name, setName] = useState(() => freeNameFor(series || 'Imported series', isTaken));
  const importing = useImport(async () => {
    const outcome = await taleweft.series.importReadable(file, name.trim());
    const unplaced = outcome.unplaced.map(
      (title) =>
        ` “${title}” has more or fewer chapter headings than before, so its chapters begin where they did: look them over.`,
    );
    const sentence = `Imported “${outcome.series.name}”: ${outcome.records.toLocaleString()} records.${unplaced.join('')}`;
    return { ...outcome, sentence };
  }, onImported);

  const isSound = problems.length === 0;
  const canImport = isSound && name.trim() !== '' && !isTaken(name);
  const submit = () => canImport && importing.run();
  const remedy = needsUpdate
    ? 'A newer Taleweft made it: update this one'
    : `Fix ${problems.length === 1 ? 'this line' : 'these lines'}`;
  const things = surprises.length === 1 ? 'One thing' : `${surprises.length} things`;
  return (
    <FormDialog
      {...frame}
      width="medium"
      action={importing}
      canSubmit={canImport}
      submitLabel="Import"
      busyLabel="Importing…"
      onSubmit={submit}
    >
      <FileSummary name={series || 'A series with no name'} description={description} counts={counts}>
        {formatBytes(fileBytes)}
        {exportedOn(exportedAt)}
        {madeBy && ` by ${madeBy}`}. It arrives as a new series; nothing you already have is changed. It carries no
        History and no pictures.
      </FileSummary>
      {!isSound && (
        <Callout tone="danger" title={`This file cannot be imported as written. ${remedy} and try again:`}>
          <Lines lines={problems} />
        </Callout>
      )}
      {isSound && surprises.length > 0 && (
        <Callout
          tone="accent"
          title={`${things} in this file will wait for your approval in Ingestion Review. Approve, rename or reject each one there.`}
        >
          <Lines lines={surprises.map(surpriseLine)} />
        </Callout>
      )}
      {isSound && <SeriesNameField label="Name of the new series" value={name} onChange={setName} onEnter={submit} />}
    </FormDialog>
  );
}

/** One text for all of them: a file from another version can have a problem in each of ten thousand records. */
const Lines = ({ lines }: { lines: string[] }) => <p className="max-h-48 overflow-y-auto">{lines.join('\n')}</p>;
