import type { ReactNode } from 'react';

export interface Column<Row> {
  heading: string;
  cell(row: Row): ReactNode;
  /** Figures keep to the right, digit under digit. */
  numeric?: boolean;
}

const cellLook = ({ numeric }: { numeric?: boolean }): string =>
  `px-2 py-2 align-baseline @md:px-3 ${numeric ? 'text-right whitespace-nowrap tabular-nums' : 'text-left'}`;

/**
 * Figures to compare, with the first column naming the row. It draws every row: what the author works through, or what
 * can grow to thousands, belongs in a `VirtualList`.
 */
export function Table<Row>({
  label,
  columns,
  rows,
  rowKey,
}: {
  label: string;
  columns: readonly Column<Row>[];
  rows: readonly Row[];
  rowKey(row: Row): string;
}) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by keyboard
    <section aria-label={label} tabIndex={0} className="@container max-h-[70dvh] overflow-auto">
      <table aria-label={label} className="w-full border-separate border-spacing-0 text-sm">
        <thead>
          <tr>
            {columns.map((column) => (
              <th
                key={column.heading}
                scope="col"
                className={`sticky top-0 border-b border-edge/60 bg-surface font-medium text-muted ${cellLook(column)}`}
              >
                {column.heading}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map((row) => (
            <tr key={rowKey(row)} className="hover:bg-border/40">
              {columns.map((column, at) => {
                const Cell = at === 0 ? 'th' : 'td';
                return (
                  <Cell
                    key={column.heading}
                    scope={at === 0 ? 'row' : undefined}
                    className={`border-b border-border font-normal first:text-text-strong ${cellLook(column)}`}
                  >
                    {column.cell(row)}
                  </Cell>
                );
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}
