import type { ReactNode } from 'react';
import { useAction } from '../../hooks/useAction';
import { useSeriesStore } from '../../stores/seriesStore';
import { Field } from '../shared/fields/Field';
import { Card } from '../shared/layout/Card';
import { Stack } from '../shared/layout/Stack';
import { Note } from '../shared/status/Note';
import type { Imported } from './ImportedDialog';

/** What the form for a bundle and the form for a readable file have in common. */

export interface ImportFormProps {
  title: string;
  onImported(imported: Imported): void;
  onClose(): void;
}

export const useImport = (importFile: () => Promise<Imported>, onImported: ImportFormProps['onImported']) =>
  useAction(
    async () => {
      onImported(await importFile());
      // The series is there by now, so a list that can't be read is no failed import.
      useSeriesStore.getState().loadSeries().catch(console.error);
    },
    (sentence) => sentence || 'Import failed',
  );

export function useIsNameTaken(): (name: string) => boolean {
  const series = useSeriesStore((state) => state.series);
  const folded = (name: string): string => name.trim().toLowerCase();
  return (name) => series.some((other) => folded(other.name) === folded(name));
}

/** The name itself, or else "Salt (imported)", "Salt (imported 2)" and so on: the first that no series has. */
export function freeNameFor(name: string, isTaken: (name: string) => boolean): string {
  let free = name;
  for (let number = 1; isTaken(free); number += 1)
    free = `${name} (${number === 1 ? 'imported' : `imported ${number}`})`;
  return free;
}

export function SeriesNameField(props: {
  label: string;
  value: string;
  onChange(name: string): void;
  onEnter(): void;
}) {
  const isTaken = useIsNameTaken()(props.value);
  return <Field {...props} error={isTaken ? 'You already have a series with that name.' : null} />;
}

/** Nothing for a file that gives no date, or none that can be read. */
export function exportedOn(exportedAt: string): string {
  const date = new Date(exportedAt);
  return Number.isNaN(date.getTime()) ? '' : ` · exported ${date.toLocaleDateString()}`;
}

/** What a file holds, with a line about the file itself beneath. */
export function FileSummary({
  name,
  description,
  counts,
  children,
}: {
  name: string;
  description: string;
  counts: { table: string; label: string; records: number }[];
  children: ReactNode;
}) {
  return (
    <Card title={<span className="font-serif text-lg">{name}</span>}>
      <Stack>
        {description && <Note tone="plain">{description}</Note>}
        {counts.length > 0 && (
          <dl className="grid grid-cols-[repeat(auto-fill,minmax(10rem,1fr))] gap-x-8 gap-y-1 text-sm">
            {counts.map(({ table, label, records }) => (
              <div key={table} className="flex justify-between gap-3">
                <dt className="wrap-anywhere text-muted">{label}</dt>
                <dd className="text-text-strong tabular-nums">{records.toLocaleString()}</dd>
              </div>
            ))}
          </dl>
        )}
        <Note>{children}</Note>
      </Stack>
    </Card>
  );
}
