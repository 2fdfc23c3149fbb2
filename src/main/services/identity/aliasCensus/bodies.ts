import { isRecord, parseJson } from '../../../../shared/common/unknownValues';
import { nullProseMarker } from '../../../../shared/identity/fieldContest';
import { countFilled, filledText } from '../../../../shared/identity/filledValues';
import { fieldOfColumn, PROFILE_TABLE } from '../../../../shared/identity/nameSites';
import type { TableRow } from '../../../../shared/types/identity/identityLedger';
import { getProfileRow } from '../../../db/queries/identity/profileRows';
import { rowsOf, tableExists } from '../../../db/queries/identity/tableRows';
import { listSuspectRows } from '../nameTriage';

/** How well the series describes bodies, by which two faces of one person are told apart. */

export const BODY_COLUMNS = ['build', 'distinctive_features', 'movement_style', 'wardrobe_tendency'];

export interface BodyValue {
  subject: string;
  column: string;
  value: string;
  /** The value opens by saying that it has nothing to say; with a rider, it then says something anyway. */
  proseNull: boolean;
  proseNullWithRider: boolean;
}

function bodyValue(subject: string, column: string, value: string): BodyValue {
  const marker = nullProseMarker(value);
  const proseNull = marker !== null;
  return { subject, column, value, proseNull, proseNullWithRider: proseNull && value.length > marker.trim().length };
}

export const countBodyValues = (values: readonly BodyValue[]) => ({
  filled: values.length,
  proseNull: values.filter((value) => value.proseNull).length,
  proseNullWithRider: values.filter((value) => value.proseNullWithRider).length,
});

const countsIn = (column: string, values: readonly BodyValue[]) =>
  countBodyValues(values.filter((value) => value.column === column));

const rowsIfThere = (table: string, where?: TableRow): TableRow[] => (tableExists(table) ? rowsOf(table, where) : []);

const presentIn = (content: readonly string[]): string[] => BODY_COLUMNS.filter((column) => content.includes(column));

export function censusBody(content: readonly string[]) {
  const [rows, presentColumns] = [rowsIfThere(PROFILE_TABLE.character), presentIn(content)];
  const rowsWithAny = rows.filter((row) => countFilled(row, presentColumns) > 0).length;
  const columns = BODY_COLUMNS.map((column) => {
    const absent = !presentColumns.includes(column);
    return { column, filled: absent ? 0 : rows.filter((row) => filledText(row[column])).length, absent };
  });
  return { columns, rowsWithAny, rowsWithNone: rows.length - rowsWithAny };
}

export function censusBodyKind(content: readonly string[]) {
  const presentColumns = presentIn(content);
  const values = rowsIfThere(PROFILE_TABLE.character).flatMap((row) =>
    presentColumns.flatMap((column) => {
      const text = filledText(row[column]);
      return text ? bodyValue(String(row.name || '(unnamed row)'), column, text) : [];
    }),
  );
  const columns = BODY_COLUMNS.map((column) => ({
    column,
    absent: !presentColumns.includes(column),
    ...countsIn(column, values),
  }));
  return { columns, values };
}

export type BodyCandidates = ReturnType<typeof censusBodyCandidates>;

/** The same four fields as the reading proposed them. */
export function censusBodyCandidates() {
  const candidates = rowsIfThere('ingestion_candidates', { candidate_type: 'character' });
  let unparseablePayloads = 0;
  let nonStringValues = 0;
  const bodies = candidates.map(({ title, payload }) => {
    const fields = parseJson(payload);
    if (!isRecord(fields)) {
      unparseablePayloads += 1;
      return [];
    }
    return BODY_COLUMNS.flatMap((column) => {
      const value = fields[fieldOfColumn(column)];
      if (!filledText(value)) return [];
      if (typeof value === 'string') return bodyValue(String(title || '(untitled candidate)'), column, value.trim());
      nonStringValues += 1;
      return [];
    });
  });
  const values = bodies.flat();
  return {
    candidates: candidates.length,
    columns: BODY_COLUMNS.map((column) => ({ column, payloadKey: fieldOfColumn(column), ...countsIn(column, values) })),
    values,
    candidatesWithAnyFilled: bodies.filter((body) => body.length > 0).length,
    candidatesWithAnyAsserting: bodies.filter((body) => body.some((value) => !value.proseNull)).length,
    unparseablePayloads,
    nonStringValues,
  };
}

function compareBodies(outer: TableRow, inner: TableRow, columns: readonly string[]) {
  const compared = { differ: [] as string[], agree: [] as string[], oneSided: [] as string[] };
  for (const column of columns) {
    const [outerText, innerText] = [filledText(outer[column]), filledText(inner[column])];
    if (outerText && innerText) compared[outerText === innerText ? 'agree' : 'differ'].push(column);
    else if (outerText || innerText) compared.oneSided.push(column);
  }
  return compared;
}

/** The records whose parenthesis names another record. Each pair is in one tally only, the first that fits. */
export function censusUnlinkedBodies(content: readonly string[]) {
  const pairs = listSuspectRows('character').flatMap(({ ref, inner, innerIsKnown }) => {
    const [outerRow, innerRow] = [ref, inner].map((name) => innerIsKnown && getProfileRow('character', name));
    return outerRow && innerRow ? { outer: ref, inner, ...compareBodies(outerRow, innerRow, presentIn(content)) } : [];
  });
  const tallies = { withDiffering: 0, withAgreeing: 0, withOneSided: 0, withNoBodyEitherSide: 0 };
  for (const { differ, agree, oneSided } of pairs) {
    if (differ.length > 0) tallies.withDiffering += 1;
    else if (agree.length > 0) tallies.withAgreeing += 1;
    else if (oneSided.length > 0) tallies.withOneSided += 1;
    else tallies.withNoBodyEitherSide += 1;
  }
  return { pairs, ...tallies };
}
