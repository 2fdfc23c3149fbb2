import { getRawDatabase } from '../../../db/database';

/** Plain questions to the series in force. Values go in as parameters. */

export const selectRows = <Row>(query: string, ...values: unknown[]): Row[] =>
  getRawDatabase()
    .prepare<unknown[], Row>(query)
    .all(...values);

/** `source` is a table, with a condition if there is one. */
export const countIn = (source: string, ...values: unknown[]): number =>
  selectRows<{ count: number }>(`SELECT count(*) AS count FROM ${source}`, ...values)[0]?.count ?? 0;
