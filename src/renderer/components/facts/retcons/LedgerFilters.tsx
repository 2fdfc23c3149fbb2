import { useMemo } from 'react';
import { byCodeUnits, inNameOrder } from '../../../../shared/common/collator';
import { fieldLabel, kindInWords } from '../../../../shared/history/fieldLabels';
import type { RetconLedger, RetconLedgerFilter } from '../../../../shared/types/facts/superseded';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { SearchChoice } from '../../shared/fields/SearchChoice';
import { Segments } from '../../shared/fields/Segments';
import { Tooltip } from '../../shared/status/Tooltip';

/** What the filter is narrowed by, in words; nothing when it isn't. */
export const narrowingsOf = ({ query, subjectKind, subjectRef, field }: RetconLedgerFilter): string[] =>
  [
    query && `“${query}”`,
    subjectKind && `kind ${kindInWords(subjectKind)}`,
    subjectRef && `name ${subjectRef}`,
    field && `field ${fieldLabel(subjectKind ?? '', field)}`,
  ].flatMap((words) => words || []);

const sorted = (counts: Record<string, number> = {}, order = byCodeUnits) =>
  Object.entries(counts).sort(([one], [other]) => order(one, other));

function optionsWith(allLabel: string, counts: [string, number][], inWords = (name: string) => name) {
  const option = (value: string, name: string, count: number) => ({
    value,
    label: `${name} (${count.toLocaleString()})`,
  });
  return [option('', allLabel, counts.length), ...counts.map(([name, count]) => option(name, inWords(name), count))];
}

export function LedgerFilters({
  filter,
  ledger,
  onChange,
}: {
  filter: RetconLedgerFilter;
  ledger: RetconLedger | null;
  onChange(filter: RetconLedgerFilter): void;
}) {
  const names = useMemo(() => optionsWith('All names', sorted(ledger?.bySubject, inNameOrder)), [ledger]);
  const kinds = sorted(ledger?.byKind).map(([kind, count]) => ({ value: kind, label: kindInWords(kind), count }));
  const allKinds = { value: '', label: 'All kinds', count: kinds.reduce((sum, { count }) => sum + count, 0) };
  const isNarrowed = narrowingsOf(filter).length > 0;
  const choose = (entry: keyof RetconLedgerFilter) => (value: string) =>
    onChange({ ...filter, [entry]: value || undefined });
  return (
    <>
      <div className="grid gap-3 @2xl:grid-cols-3">
        <Field
          hideLabel
          label="Search"
          placeholder="Search name or field…"
          value={filter.query ?? ''}
          onChange={(query) => onChange({ subjectKind: filter.subjectKind, query: query || undefined })}
        />
        <SearchChoice
          wide
          hideLabel
          label="Name"
          noun={{ one: 'name', many: 'names' }}
          value={filter.subjectRef ?? ''}
          options={names}
          onChange={choose('subjectRef')}
        />
        <Choice
          wide
          hideLabel
          label="Field"
          value={filter.field ?? ''}
          options={optionsWith('All fields', sorted(ledger?.byField), (field) =>
            fieldLabel(filter.subjectKind ?? '', field),
          )}
          onChange={choose('field')}
        />
      </div>
      <Segments
        quiet
        hideLabel
        label="Kind"
        value={filter.subjectKind ?? ''}
        options={[allKinds, ...kinds]}
        onChange={choose('subjectKind')}
      />
      <div className="flex min-h-7 items-center justify-between gap-3">
        {ledger && <Count ledger={ledger} isNarrowed={isNarrowed} />}
        {isNarrowed && (
          <Button small tone="quiet" onClick={() => onChange({})}>
            Clear filters
          </Button>
        )}
      </div>
    </>
  );
}

function Count({ ledger: { rows, total }, isNarrowed }: { ledger: RetconLedger; isNarrowed: boolean }) {
  const noun = `${isNarrowed ? 'matching ' : ''}${total === 1 ? 'retcon' : 'retcons'}`;
  return (
    <p role="status" className="text-sm text-muted tabular-nums">
      {`showing ${rows.length.toLocaleString()} of ${total.toLocaleString()} ${noun} `}
      {total > rows.length && (
        <Tooltip text="Older records exist beyond what has been loaded.">
          <span>{`(${(total - rows.length).toLocaleString()} older not shown)`}</span>
        </Tooltip>
      )}
    </p>
  );
}
