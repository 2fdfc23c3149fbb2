/*
 * Turns the text of a settlement CSV into place candidates and warnings. The text is split into
 * rows lazily: the first row becomes the header, and the same generator then supplies the data
 * rows, which end either as a place or as a warning. The result is the generator's return value,
 * and it pauses after each data row. A bad row doesn't stop the import; an empty text or a missing
 * required column does.
 */
import { csvNumber } from '../../common/csv';
import type { Steps } from '../../common/steps';
import type { ImportPlaceCandidate, ImportReading } from '../../types/map/terrain';

/** Reads a map generator's list of settlements, which it calls burgs. */

const REQUIRED_COLUMNS = ['burg', 'longitude', 'latitude'];

/** The rows that aren't blank. A quote may open anywhere in a cell, and may span lines. */
export function* parseCsvRows(text: string): Generator<string[]> {
  let row: string[] = [];
  let cell = '';
  let isQuoted = false;
  // The loop runs one place past the end, where `sign` is undefined, so the last row is flushed
  // without a final newline, even inside an open quote.
  for (let at = 0; at <= text.length; at += 1) {
    const sign = text[at];
    if (sign === undefined || (!isQuoted && (sign === ',' || sign === '\n'))) {
      row.push(cell);
      cell = '';
      if (sign === ',') continue;
      if (row.some((held) => held.trim() !== '')) yield row;
      row = [];
    } else if (sign !== '"') {
      if (isQuoted || sign !== '\r') cell += sign;
    } else if (isQuoted && text[at + 1] === '"') {
      cell += '"';
      at += 1;
    } else {
      isQuoted = !isQuoted;
    }
  }
}

/**
 * A doubled quote flips the state twice, so plain parity agrees with the row parser.
 */
function endsInsideQuotes(text: string): boolean {
  let isQuoted = false;
  for (let at = text.indexOf('"'); at >= 0; at = text.indexOf('"', at + 1)) isQuoted = !isQuoted;
  return isQuoted;
}

const truthyFlag = (value: string): boolean => !['', '0', 'false', 'no'].includes(value.trim().toLowerCase());

function describe(cellOf: (column: string) => string): string {
  const population = csvNumber(cellOf('population')) ?? 0;
  const parts = [
    truthyFlag(cellOf('capital')) && cellOf('state') !== '' && `Capital of ${cellOf('state')}`,
    population > 0 && `pop ≈ ${Math.round(population)}`,
    truthyFlag(cellOf('port')) && 'port',
  ];
  // A port of 1200.4 people that is no capital gives "pop ≈ 1200 · port"; the false entries drop
  // out.
  return parts.filter(Boolean).join(' · ');
}

/** The settlement of one row, or the warning about it. */
function readBurg(header: string[], columns: string[], row: string[], index: number): ImportPlaceCandidate | string {
  const cells = row.map((cell) => cell.trim());
  const cellOf = (column: string): string => cells[columns.indexOf(column)] ?? '';
  const where = `burgs CSV row ${index + 2}`;
  const name = cellOf('burg');
  if (name === '') return `${where}: missing Burg name — skipped`;
  const [importX, importY] = [csvNumber(cellOf('longitude')), csvNumber(cellOf('latitude'))];
  if (importX === null || importY === null) {
    return `${where} ("${name}"): missing/non-numeric Longitude/Latitude — skipped`;
  }
  // Cells beyond the header have no key and are cut off.
  const filled = cells.slice(0, header.length).flatMap((cell, at) => (cell === '' ? [] : [[header[at], cell]]));
  const description = describe(cellOf);
  return {
    name,
    placeKind: 'settlement',
    importX,
    importY,
    sourceId: `burgs:${cellOf('id') || index}`,
    properties: Object.fromEntries(filled),
    ...(description !== '' && { description }),
  };
}

export function* parseBurgsCsv(csv: string): Steps<Omit<ImportReading, 'features'>> {
  const rows = parseCsvRows(csv);
  const first = rows.next();
  if (first.done) return { places: [], warnings: ['burgs CSV: empty — nothing to import'] };
  const header = first.value.map((cell) => cell.trim());
  const columns = header.map((cell) => cell.toLowerCase());
  if (!REQUIRED_COLUMNS.every((column) => columns.includes(column))) {
    const warning = 'burgs CSV: missing required header (need Burg, Longitude, Latitude) — not a burgs export, skipped';
    return { places: [], warnings: [warning] };
  }
  const places: ImportPlaceCandidate[] = [];
  const warnings: string[] = [];
  // Moves on for rejected rows too, so it stays the row's position. It gives the reported row
  // number (0 is row 2, after the header) and stands in for an empty id cell.
  let index = 0;
  for (const row of rows) {
    const burg = readBurg(header, columns, row, index);
    if (typeof burg === 'string') warnings.push(burg);
    else places.push(burg);
    index += 1;
    yield;
  }
  // With three data rows `index` ends at 3, and the row that swallowed the rest is row 4, header
  // included.
  if (endsInsideQuotes(csv)) {
    warnings.push(`burgs CSV row ${index + 1}: a quotation mark is never closed — no row after it could be read`);
  }
  return { places, warnings };
}
