import { useMemo } from 'react';
import { counted } from '../../../shared/common/counted';
import { groupBy } from '../../../shared/common/groupBy';
import { inQuotes } from '../../../shared/common/inQuotes';
import { fieldLabel } from '../../../shared/history/fieldLabels';
import { formatWhen, stampInWords } from '../../../shared/history/historyWords';
import type { EarlierValuesView, SupersededRecord } from '../../../shared/types/facts/superseded';
import { useRequest } from '../../hooks/useRequest';
import { Absent, Value } from '../history/Value';
import { VirtualList } from '../shared/lists/VirtualList';
import { Badge } from '../shared/status/Chip';
import { Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { OriginBadge } from './OriginBadge';
import { StandingBadge } from './StandingBadge';

const useSuperseded = (subjectKind: string, subjectRef: string | null | undefined) =>
  useRequest(
    async () => (subjectRef ? taleweft.bible.supersededFor({ subjectKind, subjectRef }) : null),
    [subjectKind, subjectRef],
  );

export const useSupersededCount = (subjectKind: string, subjectRef: string | null | undefined): number =>
  useSuperseded(subjectKind, subjectRef).data?.records.length ?? 0;

/** The values that a record held before they were replaced, field by field. */
export function SupersededPanel({ subjectKind, subjectRef }: { subjectKind: string; subjectRef: string }) {
  const request = useSuperseded(subjectKind, subjectRef);
  return (
    <Loaded
      request={request}
      isEmpty={({ records }) => records.length === 0}
      empty="Nothing has been replaced on this entry yet. Whenever you change a value this entry already held, the previous one is kept here — written before the replacement lands, so it is never lost."
    >
      {(answer) => <EarlierValues {...answer} />}
    </Loaded>
  );
}

function EarlierValues({ records, fieldsWithHistory, standing }: EarlierValuesView) {
  const groups = useMemo(() => groupBy(records, ({ field }) => field), [records]);
  const rows = useMemo(() => [...groups.values()].flat(), [groups]);
  return (
    <div>
      <Note>
        {`${counted(records.length, 'earlier value')} across ${counted(fieldsWithHistory, 'field')}, newest first. These are reference material — they are no longer current, and nothing here can be edited.`}
      </Note>
      <VirtualList
        label="Earlier values"
        look="lines"
        rows={rows}
        rowKey={({ id }) => id}
        renderRow={(record) => {
          const group = groups.get(record.field);
          return (
            <>
              {group?.[0] === record && (
                <h3 className="pt-3 pb-1 font-semibold text-text-strong">
                  {fieldLabel(record.subjectKind, record.field)}{' '}
                  <span className="pl-1 text-sm font-normal text-muted">{counted(group.length, 'earlier value')}</span>
                </h3>
              )}
              <RecordCard record={record} stands={standing.includes(record.id)} />
            </>
          );
        }}
      />
    </div>
  );
}

function RecordCard({ record, stands }: { record: SupersededRecord; stands: boolean }) {
  const { origin, inCanon, supersededValue, supersededAt, supersededBy, reasoning, evidence, context } = record;
  return (
    <article className="my-0.5 space-y-1.5 rounded-md border border-border px-4 py-3">
      <div className="flex flex-wrap items-baseline gap-x-2 gap-y-1 text-xs text-muted">
        {fieldLabel(record.subjectKind, record.field)}
        {origin ? (
          <OriginBadge origin={origin} />
        ) : (
          <Badge hint="This field never carried a provenance record — array columns are refused one deliberately, because the live-value resolver reads scalar text only.">
            NO FACT
          </Badge>
        )}
        {stands && <StandingBadge />}
        {inCanon && <span>was canon</span>}
        <span className="ml-auto tabular-nums">
          {`${stands ? 'kept' : 'replaced'} ${formatWhen(supersededAt)} by ${stampInWords(supersededBy)}`}
        </span>
      </div>
      {supersededValue ? (
        <Value v={supersededValue} selfName={record.subjectRef} field={record.field} />
      ) : (
        <Absent>(empty)</Absent>
      )}
      {reasoning && <p className="text-sm wrap-anywhere text-muted italic">{reasoning}</p>}
      {evidence.map(({ id, quote, locator }) => (
        <p key={id} className="border-l-2 border-border pl-3 font-serif text-sm wrap-anywhere">
          {inQuotes(quote)} <span className="font-sans text-xs text-muted uppercase">{locator}</span>
        </p>
      ))}
      {context.length > 0 && (
        <Note>{`+ ${counted(context.length, 'context pointer')} (no quote — not a citation)`}</Note>
      )}
    </article>
  );
}
