import { NumberField } from '../../shared/fields/Field';

/** A whole number that counts from 1, as chapters do. A box that is emptied, or holds 0, falls back to 1. */
export function OrdinalField({
  label,
  value,
  onChange,
}: {
  label: string;
  value: number;
  onChange(value: number): void;
}) {
  return (
    <NumberField label={label} step={1} value={value} onChange={(typed) => onChange(Math.trunc(typed ?? 0) || 1)} />
  );
}
