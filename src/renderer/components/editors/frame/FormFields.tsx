import { ChipInput } from '../../shared/fields/ChipInput';
import { Choice, type Option } from '../../shared/fields/Choice';
import { CommaListField } from '../../shared/fields/CommaListField';
import { Field } from '../../shared/fields/Field';
import { VocabField } from '../../shared/fields/VocabField';
import type { StagedForm } from './useStagedForm';

/** One field of an editor. Whether it is a text or a list is read from its value. */
export interface FormField<Form> {
  field: keyof Form & string;
  label: string;
  /** Shares its row with a neighbour. */
  half?: boolean;
  /** A text of several lines. */
  multiline?: boolean;
  /** A text that is one of these. */
  options?: readonly Option[];
  /** A text that is one of these, or not stated. */
  vocabulary?: readonly Option[];
  /** A list that is typed as one line, in place of chips. */
  commaSeparated?: boolean;
  placeholder?: string;
  /** Stands beneath the box. */
  note?: string;
  /** Shown under the pointer. */
  hint?: string;
}

interface BoundField<Form> {
  spec: FormField<Form>;
  form: StagedForm<Form>;
}

function ScalarField<Form>({ spec, form }: BoundField<Form>) {
  const { field, label, note, options, vocabulary } = spec;
  const control = {
    label,
    note,
    value: String(form.values[field] ?? ''),
    onChange: (text: string) => form.set({ [field]: text } as Partial<Form>),
  };
  if (vocabulary) return <VocabField {...control} options={vocabulary} />;
  if (options) return <Choice wide {...control} options={options} />;
  return <Field {...control} placeholder={spec.placeholder} lines={spec.multiline ? 3 : 1} />;
}

function ArrayField<Form>({ spec, form }: BoundField<Form>) {
  const { field, label, placeholder } = spec;
  const control = {
    label,
    placeholder,
    values: form.values[field] as string[],
    onChange: (list: string[]) => form.set({ [field]: list } as Partial<Form>),
  };
  if (spec.commaSeparated) return <CommaListField {...control} note={spec.note} />;
  return <ChipInput {...control} onDraft={form.draftFor(field)} />;
}

/** Draws a list of fields, each bound to the form. In a narrow dialog no two share a row. */
export function FormFields<Form>({ form, fields }: { form: StagedForm<Form>; fields: readonly FormField<Form>[] }) {
  return (
    <div className="@container">
      <div className="grid grid-cols-2 gap-4">
        {fields.map((spec) => (
          <div key={spec.field} title={spec.hint} className={`col-span-2 min-w-0 ${spec.half ? '@md:col-span-1' : ''}`}>
            {Array.isArray(form.values[spec.field]) ? (
              <ArrayField spec={spec} form={form} />
            ) : (
              <ScalarField spec={spec} form={form} />
            )}
          </div>
        ))}
      </div>
    </div>
  );
}
