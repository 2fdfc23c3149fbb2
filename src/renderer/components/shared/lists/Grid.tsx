import type { ReactNode } from 'react';

const CELL = 'px-2 py-1.5 text-left align-baseline';
const FIRST_COLUMN_STAYS =
  'scroll-pl-32 [&_td:first-child]:sticky [&_td:first-child]:z-1 [&_th:first-child]:z-2 [&_tr>:first-child]:left-0 [&_tr>:first-child]:bg-surface';

/** Cells that are known by their place alone, be they texts or boxes. Unlike a `Table`, its headings may repeat. */
export function Grid({
  label,
  head,
  rows,
  namesRows = false,
}: {
  label: string;
  head: readonly ReactNode[];
  /** Each is drawn exactly as wide as the head. */
  rows: readonly (readonly ReactNode[])[];
  /** The first column says what a row is, and stays in view. */
  namesRows?: boolean;
}) {
  const columns = [...head.keys()];
  return (
    <div className={`isolate max-h-[70dvh] scroll-pt-14 overflow-auto ${namesRows ? FIRST_COLUMN_STAYS : ''}`}>
      <table aria-label={label} className="w-full border-separate border-spacing-0 text-sm">
        <thead>
          <tr>
            {columns.map((column) => (
              <th
                key={column}
                scope="col"
                className={`sticky top-0 z-1 border-b border-edge/60 bg-surface font-semibold text-text-strong ${CELL}`}
              >
                {head[column]}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {[...rows.keys()].map((row) => (
            <tr key={row}>
              {columns.map((column) => (
                <td key={column} className={`border-b border-border ${CELL}`}>
                  {rows[row]?.[column]}
                </td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}
