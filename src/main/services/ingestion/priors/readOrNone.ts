import { messageOf } from '../../../../shared/common/unknownValues';

/** A steer is only advice to the model: a table that can't be read makes it poorer, and never fails the reading. */
export function readOrNone<Rows>(readRows: () => Rows): Rows | never[] {
  try {
    return readRows();
  } catch (failure) {
    console.warn(`[prior] a table could not be read and is left out: ${messageOf(failure)}`);
    return [];
  }
}
