import type { ReactNode } from 'react';

/** Fields of a record under each other, each with one value or with several to compare. */
export function FieldRows({
  heads,
  rows,
}: {
  /** The first stands above the labels. */
  heads?: string[];
  rows: { field: string; label: ReactNode; values: ReactNode[] }[];
}) {
  return (
    <table className="w-full table-fixed">
      <colgroup>
        <col className="w-1/4" />
      </colgroup>
      {heads && (
        <thead>
          <tr className="border-b border-edge/60">
            {heads.map((head) => (
              <th key={head} scope="col" className="pb-1.5 text-left text-xs font-medium tracking-wide text-muted">
                {head}
              </th>
            ))}
          </tr>
        </thead>
      )}
      <tbody>
        {rows.map(({ field, label, values }) => (
          <tr key={field} className="border-b border-border align-baseline">
            <th scope="row" className="py-2 pr-4 text-left text-sm font-normal wrap-anywhere text-muted">
              {label}
            </th>
            {values.map((value, column) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a column is known by its place
              <td key={column} className="py-2 not-last:pr-4">
                {value}
              </td>
            ))}
          </tr>
        ))}
      </tbody>
    </table>
  );
}
