import { type ReactNode, useState } from 'react';
import { asText } from '../../../../shared/common/unknownValues';
import { BIBLE_FIELDS, fieldNames, isCatalogued } from '../../../../shared/facts/bibleFields';
import { fieldLabel } from '../../../../shared/history/fieldLabels';
import { claimsOf, inJson, typedText } from '../../../../shared/ingestion/candidatePayload';
import { tieInWords } from '../../../../shared/records/kinship';
import type { IngestionCandidate } from '../../../../shared/types/ingestion/candidate';
import { useRequest } from '../../../hooks/useRequest';
import type { ChoiceProps } from '../../shared/fields/Choice';
import { Field } from '../../shared/fields/Field';
import { VocabField } from '../../shared/fields/VocabField';
import { Fold } from '../../shared/layout/Fold';
import { Loaded } from '../../shared/status/Loaded';

/** What a tie can't do without, also where the AI gave it none. */
const OF_A_TIE = ['from', 'to', 'type'];

/** What a candidate says, with a box for each field that the bible keeps of its kind. */
export function PayloadFields({
  candidate,
  onChange,
}: {
  candidate: IngestionCandidate;
  onChange(payload: IngestionCandidate['payload']): void;
}) {
  const { candidateType: kind, payload } = candidate;
  const isTie = kind === 'relationship';
  // A field stays in its place while she types in it or clears it.
  const [fields] = useState(() => [
    ...new Set([...(isTie ? OF_A_TIE : []), ...claimsOf(candidate).map(({ field }) => field)]),
  ]);
  const catalogue = isCatalogued(kind) ? BIBLE_FIELDS[kind] : [];
  const moreFields = fieldNames(catalogue).filter((field) => !fields.includes(field));

  function drawField(field: string): ReactNode {
    const value = payload[field];
    const text = typedText(value);
    const isList = Array.isArray(value) || fieldNames(catalogue, 'array').includes(field);
    const box = {
      label: fieldLabel(kind, field),
      value: text ?? inJson(value),
      onChange: (typed: string) => onChange({ ...payload, [field]: isList ? typed.split('\n') : typed }),
    };
    if (isTie && field === 'type') return <TieType key={field} {...box} ends={payload} />;
    const note = text === null ? 'Can be changed as JSON.' : isList && 'One on each line.';
    return <Field wraps key={field} {...box} note={note} code={text === null} readOnly={text === null} />;
  }

  return (
    <>
      {fields.map(drawField)}
      {moreFields.length > 0 && <Fold title="More fields">{moreFields.map(drawField)}</Fold>}
    </>
  );
}

/** Only a type of the vocabulary can be promoted. */
function TieType({
  ends: { from, to },
  ...choice
}: { ends: IngestionCandidate['payload'] } & Omit<ChoiceProps<string>, 'options'>) {
  const request = useRequest(() => taleweft.writing.listRelationshipTypes(), []);
  return (
    <Loaded request={request}>
      {(types) => (
        <VocabField
          {...choice}
          options={types.map(({ type, label }) => ({
            value: type,
            label: tieInWords(asText(from), label, asText(to)),
          }))}
        />
      )}
    </Loaded>
  );
}
