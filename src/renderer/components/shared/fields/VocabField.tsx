import { Choice, type ChoiceProps } from './Choice';

/** A word of a vocabulary, or none. A stored word that the vocabulary has lost stays until another is picked. */
export function VocabField({ value, options, ...props }: ChoiceProps<string>) {
  const isListed = value === '' || options.some((option) => option.value === value);
  const extras = isListed ? [] : [{ value, label: `${value} (not in list)` }];
  return (
    <Choice wide {...props} value={value} options={[{ value: '', label: '— not stated —' }, ...options, ...extras]} />
  );
}
