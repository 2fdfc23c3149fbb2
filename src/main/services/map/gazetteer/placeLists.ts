/*
 * Turns the text of a CSV or GeoJSON file into gazetteer entries. Each format has a parser that
 * checks the outer shape and then hands its own row reader to one shared loop, which numbers the
 * rows and drops the unusable ones. A wrong shape or too many rows is thrown for the caller to
 * explain, whereas a bad row costs only itself.
 */
import { csvCells, csvLines, csvNumber } from '../../../../shared/common/csv';
import { asList, asRecord } from '../../../../shared/common/unknownValues';
import type { GazetteerEntryInput } from '../../../../shared/types/map/gazetteer';

/** Reads the author's own lists of place names. A row without a name or a point on the globe is skipped and counted. */

export interface PlaceList {
  entries: GazetteerEntryInput[];
  skipped: number;
}

type Row = Omit<GazetteerEntryInput, 'lat' | 'lon'> & { lat: number | null; lon: number | null };

/** A list is written in one transaction, and the window waits for it. */
const MOST_ROWS = 250_000;

/**
 * Zero is a real coordinate, hence the comparison with null. Both limits are included, so 90 and
 * -180 pass.
 */
const isUsable = (row: Row | null): row is GazetteerEntryInput =>
  !!row?.name && row.lat !== null && row.lon !== null && Math.abs(row.lat) <= 90 && Math.abs(row.lon) <= 180;

function readRows<Given>(rows: readonly Given[], readRow: (row: Given, fallbackId: string) => Row | null): PlaceList {
  if (rows.length > MOST_ROWS) throw new Error(`it has ${rows.length} rows, and a list can hold ${MOST_ROWS}`);
  // Rows are numbered before the filter, so a made-up id keeps its place in the file: if the
  // second of three is bad, row:1 and row:3 remain and one is skipped.
  const entries = rows.map((row, index) => readRow(row, `row:${index + 1}`)).filter(isUsable);
  return { entries, skipped: rows.length - entries.length };
}

const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
/**
 * Nothing is converted: a coordinate written as the text "51.5" is passed over, and its row ends
 * up skipped.
 */
const firstNumber = (...values: unknown[]): number | null => values.find(isFiniteNumber) ?? null;
/**
 * The first text wins even when it is empty, so a blank name hides a filled NAME. A numeric id of
 * 0 becomes "0", which is kept.
 */
const firstText = (...values: unknown[]): string =>
  String(values.find((value) => typeof value === 'string' || isFiniteNumber(value)) ?? '');

function readFeature(feature: unknown, fallbackId: string): Row | null {
  const { id, geometry, properties } = asRecord(feature);
  const { type, coordinates } = asRecord(geometry);
  if (type !== 'Point') return null;
  // GeoJSON puts the longitude first.
  const [lon, lat] = asList(coordinates);
  const fields = asRecord(properties);
  return {
    extId: firstText(id) || fallbackId,
    name: firstText(fields.name, fields.NAME).trim(),
    classRaw: firstText(fields.featurecla, fields.class, fields.kind),
    country: firstText(fields.country, fields.adm0name),
    region: firstText(fields.region, fields.adm1name),
    lat: firstNumber(lat),
    lon: firstNumber(lon),
    popMax: firstNumber(fields.popMax, fields.pop_max),
  };
}

export function parseGeoJson(text: string): PlaceList {
  const { type, features } = asRecord(JSON.parse(text));
  if (type !== 'FeatureCollection' || !Array.isArray(features)) throw new Error('not a GeoJSON FeatureCollection');
  return readRows(features, readFeature);
}

/** What a header may call each column; the first that it has counts. */
const COLUMN_NAMES = {
  name: ['name', 'place', 'title'],
  lat: ['lat', 'latitude'],
  lon: ['lon', 'lng', 'long', 'longitude'],
  id: ['id', 'ext_id'],
  class: ['class', 'kind', 'featurecla', 'type'],
  country: ['country', 'adm0name'],
  region: ['region', 'adm1name', 'state'],
  population: ['pop', 'pop_max', 'population'],
};

export function parseCsv(text: string): PlaceList {
  const [headerLine = '', ...lines] = csvLines(text);
  if (lines.length === 0) throw new Error('CSV has no data rows');
  const header = csvCells(headerLine.toLowerCase());
  // The order of the names decides, not that of the columns: with the header title,place,lat,lng
  // the name comes from place, column 1, though title is column 0.
  const columns = new Map(
    Object.entries(COLUMN_NAMES).map(([column, names]) => [
      column,
      names.map((name) => header.indexOf(name)).find((at) => at >= 0),
    ]),
  );
  // Compared with undefined because column 0 is a valid find.
  if (['name', 'lat', 'lon'].some((column) => columns.get(column) === undefined)) {
    throw new Error('CSV header must name at least: name, lat, lon');
  }
  return readRows(lines, (line, fallbackId) => {
    const cells = csvCells(line);
    // A column the header lacks is looked up one past the last cell, which gives empty text, as
    // does a row that is too short.
    const cell = (column: keyof typeof COLUMN_NAMES): string => cells[columns.get(column) ?? cells.length] ?? '';
    return {
      extId: cell('id') || fallbackId,
      name: cell('name'),
      classRaw: cell('class'),
      country: cell('country'),
      region: cell('region'),
      lat: csvNumber(cell('lat')),
      lon: csvNumber(cell('lon')),
      popMax: csvNumber(cell('population')),
    };
  });
}
