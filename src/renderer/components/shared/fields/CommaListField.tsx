import { useState } from 'react';
import { Field, type FieldProps } from './Field';

const asText = (values: readonly string[]): string => values.join(', ');

const fromText = (text: string): string[] =>
  text
    .split(',')
    .map((piece) => piece.trim())
    .filter((piece) => piece !== '');

/**
 * A list typed as one line with commas. Only a line that was changed is split: a stored "Edmund, Earl of Gloster" is
 * one entry for as long as the line reads as it did.
 */
export function CommaListField({
  values,
  onChange,
  ...field
}: Omit<FieldProps, 'value' | 'onChange'> & { values: string[]; onChange(values: string[]): void }) {
  // The line as typed, with its blanks and its last comma, holds until another list comes from outside.
  const [line, setLine] = useState({ stored: values, entries: values, text: asText(values) });
  if (asText(line.entries) !== asText(values)) setLine({ stored: values, entries: values, text: asText(values) });

  function type(text: string): void {
    const entries = text === asText(line.stored) ? line.stored : fromText(text);
    setLine({ ...line, entries, text });
    onChange(entries);
  }
  return <Field {...field} value={line.text} onChange={type} />;
}
