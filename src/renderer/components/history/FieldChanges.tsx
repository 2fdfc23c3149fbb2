import { fieldLabel } from '../../../shared/history/fieldLabels';
import type { RestorePreview } from '../../../shared/types/facts/history';
import { FieldRows } from './FieldRows';
import { Value } from './Value';

/** Fields as they were beside what they are now. Ties are told from the name that the record had at each time. */
export function FieldChanges({
  kind,
  changes,
  thenHead,
  nameThen,
  nameNow,
}: {
  kind: string;
  changes: RestorePreview['changes'];
  thenHead: string;
  nameThen: string;
  nameNow: string;
}) {
  const rows = changes.map(({ field, then: valueThen, now: valueNow }) => ({
    field,
    label: fieldLabel(kind, field),
    values: [
      <Value key="then" v={valueThen} selfName={nameThen} field={field} />,
      <Value key="now" v={valueNow} selfName={nameNow} field={field} />,
    ],
  }));
  return <FieldRows heads={['FIELD', thenHead, 'NOW']} rows={rows} />;
}
