/**
 * The rows of a write that answers with them. `get()` would stop at the first and never ask for the end, which is where
 * SQLite commits: a full disk would look like a saved record.
 */

type ReturningWrite<Row> = { all(): Row[] };

export function insertedRow<Row>(insert: ReturningWrite<Row>): Row {
  const [row] = insert.all();
  if (row === undefined) throw new Error('Nothing was saved: the new row was not stored.');
  return row;
}

/** Null: there was no such row. */
export const updatedRow = <Row>(update: ReturningWrite<Row>): Row | null => update.all()[0] ?? null;
