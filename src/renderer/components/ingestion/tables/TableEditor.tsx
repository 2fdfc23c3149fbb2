/*
 * Lays a table out as a grid of text boxes and keeps nothing of it itself. Every change builds a
 * new table and hands it to `onChange`; the boxes show it once it comes back as `value`. The
 * header decides how many cells a row shows.
 */
import type { GfmTable } from '../../../../shared/ingestion/gfmTable';
import { Button, IconButton } from '../../shared/buttons/Button';
import { Field } from '../../shared/fields/Field';
import { Stack } from '../../shared/layout/Stack';
import { Grid } from '../../shared/lists/Grid';

/** As wide as its text and its padding, within limits: a box shows only one line. */
const cellBox = (label: string, value: string, onChange: (text: string) => void) => (
  <div key={label} className="font-normal" style={{ minWidth: `clamp(8rem, ${value.length + 6}ch, 22rem)` }}>
    <Field hideLabel label={label} value={value} onChange={onChange} />
  </div>
);

/**
 * Copies with `with`, `toSpliced` and spreads, so the `value` it was given is never changed in
 * place.
 */
export function TableEditor({ value, onChange }: { value: GfmTable; onChange(table: GfmTable): void }) {
  const { header, rows } = value;
  // A cell beyond the header was never shown, and mustn't turn up in a column that is added.
  const fitted = (row: readonly string[]): string[] => header.map((_, column) => row[column] ?? '');
  // Rows are fitted first, so that the blank lands under the new heading: with two headings, ['a',
  // 'b', 'c'] becomes ['a', 'b', ''].
  const addColumn = () => onChange({ header: [...header, ''], rows: rows.map((row) => [...fitted(row), '']) });
  // Typing in a cell fits only its own row; the others keep their length. The boxes' keys come
  // from their position, not their text, so a box keeps the focus while its text changes.
  return (
    <Stack>
      <Grid
        label="The table being edited"
        head={[
          ...header.map((heading, column) =>
            cellBox(`Column ${column + 1} heading`, heading, (text) =>
              onChange({ rows, header: header.with(column, text) }),
            ),
          ),
          <IconButton key="add" small icon="+" label="Add column" onClick={addColumn} />,
        ]}
        rows={rows.map((row, at) => [
          ...fitted(row).map((cell, column) =>
            cellBox(`Row ${at + 1}, column ${column + 1}`, cell, (text) =>
              onChange({ header, rows: rows.with(at, fitted(row).with(column, text)) }),
            ),
          ),
          <IconButton
            key="delete"
            small
            icon="×"
            label="Delete row"
            onClick={() => onChange({ header, rows: rows.toSpliced(at, 1) })}
          />,
        ])}
      />
      <Button small onClick={() => onChange({ header, rows: [...rows, fitted([])] })}>
        Add row
      </Button>
    </Stack>
  );
}
