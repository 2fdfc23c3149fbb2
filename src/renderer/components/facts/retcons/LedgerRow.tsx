import { formatWhen } from '../../../../shared/history/historyWords';
import { shownValue, withLabel } from '../../../../shared/history/savedValues';
import type { RetconLedgerRow } from '../../../../shared/types/facts/superseded';
import { Absent, ValueText } from '../../history/Value';
import { Badge } from '../../shared/status/Chip';
import { OriginBadge } from '../OriginBadge';
import { RowHead } from '../RowHead';
import { StandingBadge } from '../StandingBadge';

/** A list is stored as text. */
function inOneText({ subjectRef, field }: RetconLedgerRow, value: string | null): string | null {
  const display = shownValue(value, subjectRef, field);
  if (display.kind === 'list') return display.items.join(', ');
  return value && (display.kind === 'empty' ? '' : withLabel(field, value));
}

/** What a text said is someone else's only where the whole story is: most authors read in their own novel. */
export function LedgerRow({ row, isOthersWork }: { row: RetconLedgerRow; isOthersWork: boolean }) {
  const { origin, evidenceCount, contextCount } = row;
  const stands = row.currentValue === row.supersededValue;
  const pointers = contextCount > 0 ? `, plus ${contextCount} context pointer(s)` : '';
  return (
    <div className="space-y-2">
      <RowHead kind={row.subjectKind} name={row.subjectRef} field={row.field}>
        {origin ? (
          <OriginBadge origin={origin} />
        ) : (
          <Badge hint="This field never carried a bible_fact — array columns are refused provenance, so the archived value has none to show.">
            NO FACT
          </Badge>
        )}
        {stands && <StandingBadge />}
        {isOthersWork && row.wasImportedCanon && (
          <Badge tone="warning" hint="The replaced value came from imported canon — someone else's material.">
            WAS IMPORTED CANON
          </Badge>
        )}
        {evidenceCount > 0 && (
          <Badge hint={`${evidenceCount} citation(s) travelled into the archive with this value${pointers}.`}>
            {`${evidenceCount} cited`}
          </Badge>
        )}
        <span className="ml-auto tabular-nums">{`${formatWhen(row.supersededAt)} · by ${row.supersededBy}`}</span>
      </RowHead>
      {stands ? (
        <ValueCell tone="now" value={inOneText(row, row.currentValue)} />
      ) : (
        <div className="grid grid-cols-[minmax(0,1fr)_auto_minmax(0,1fr)] gap-x-4">
          <ValueCell tone="was" value={inOneText(row, row.supersededValue)} />
          <span aria-hidden="true" className="pt-4 text-muted">
            →
          </span>
          <ValueCell tone="now" value={inOneText(row, row.currentValue)} />
        </div>
      )}
    </div>
  );
}

function ValueCell({ value, tone }: { value: string | null; tone: 'was' | 'now' }) {
  return (
    <div>
      <p className="text-xs text-muted">{tone}</p>
      {value === null && (
        <p title="The current value could not be resolved — this subject kind has no live-value resolver, or the row or column no longer exists. This is not the same as an empty value.">
          <Absent>current value unavailable</Absent>
        </p>
      )}
      {value === '' && (
        <p title="The field is empty now.">
          <Absent>(empty)</Absent>
        </p>
      )}
      {value && tone === 'was' && (
        <s className="block font-serif wrap-anywhere whitespace-pre-wrap text-muted">{value}</s>
      )}
      {value && tone === 'now' && <ValueText text={value} />}
    </div>
  );
}
