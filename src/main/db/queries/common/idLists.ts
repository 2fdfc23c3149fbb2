import { type SQL, sql } from 'drizzle-orm';

// A query takes only so many values. As one JSON text, a list of ids can have any length.

export const idsIn = (ids: readonly (string | number)[]): SQL =>
  sql`(SELECT value FROM json_each(${JSON.stringify(ids)}))`;

/** The ids that a prepared query is given each time it runs, as the JSON text `ids`. */
export const idsGiven = sql`(SELECT value FROM json_each(${sql.placeholder('ids')}))`;
