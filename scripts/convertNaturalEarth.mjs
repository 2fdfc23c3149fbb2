// Converts a published Natural Earth file, a shapefile or GeoJSON, into the form that ships with the application.
// The populated places that ship are ne_10m_populated_places_simple.shp, version 2.0.0, of Debian's libmagics++-data.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { geoArea } from 'd3-geo';
import { read as readShapefile } from 'shapefile';

const USAGE = `Usage: node scripts/convertNaturalEarth.mjs places ne_10m_populated_places_simple.shp [target]
       node scripts/convertNaturalEarth.mjs seas ne_50m_geography_marine_polys.shp [target]`;

async function readCollection(path) {
  if (!/\.shp$/i.test(path)) return JSON.parse(readFileSync(path, 'utf8'));
  // Newer releases name their encoding in a file beside the shapes.
  const codePage = path.replace(/shp$/i, 'cpg');
  const encoding = existsSync(codePage) ? readFileSync(codePage, 'utf8').trim() : 'windows-1252';
  return readShapefile(path, undefined, { encoding });
}

/** A shapefile pads its texts, some with zero bytes. */
const cleaned = (value) =>
  String(value ?? '')
    .replace(/[\s\0]+/g, ' ')
    .trim();

/** Releases differ in the case of their field names, and the older ones give a feature no id but its number. */
function toRecord({ properties, geometry }, index) {
  const fields = Object.entries(properties ?? {}).map(([field, value]) => [field.toLowerCase(), cleaned(value)]);
  const record = Object.fromEntries(fields);
  return { ...record, id: record.ne_id || String(index + 1), geometry };
}

/** To about ten metres. */
const rounded = (point) => point.slice(0, 2).map((degrees) => Number(degrees.toFixed(4)));

function placeLine({ id, name, featurecla, adm0name, adm1name, pop_max: population, geometry }) {
  // A negative population stands for an unknown one.
  const popMax = Number(population) >= 0 ? population : '';
  return [id, name, featurecla, adm0name, adm1name, ...rounded(geometry.coordinates), popMax].join('\t');
}

/** On a sphere a ring encloses what lies to its right: the other way round, a sea would be all the rest of the globe. */
function clockwise(rings) {
  const isInsideOut = geoArea({ type: 'Polygon', coordinates: rings }) > 2 * Math.PI;
  return rings.map((ring) => (isInsideOut ? ring.toReversed() : ring).map(rounded));
}

function seaLine({ id, name, featurecla, geometry }) {
  const polygons = geometry.type === 'Polygon' ? [geometry.coordinates] : geometry.coordinates;
  return JSON.stringify({
    id,
    properties: { name, featurecla: featurecla || undefined },
    geometry: { type: 'MultiPolygon', coordinates: polygons.map(clockwise) },
  });
}

const KINDS = {
  places: { shapes: ['Point'], toLine: placeLine, file: 'gazetteer/populatedPlaces.tsv' },
  seas: { shapes: ['Polygon', 'MultiPolygon'], toLine: seaLine, file: 'frames/basemaps/marineAreas.jsonl' },
};

const [kind, source, target] = process.argv.slice(2);
if (!Object.hasOwn(KINDS, kind) || !source) {
  console.error(USAGE);
  process.exit(1);
}
const { shapes, toLine, file } = KINDS[kind];
const { features } = await readCollection(source);
const kept = features.map(toRecord).filter(({ name, geometry }) => name && shapes.includes(geometry?.type));
if (kept.length === 0) {
  console.error(`${source} holds no named ${kind}. Nothing was written.`);
  process.exit(1);
}
const path = target ?? join(import.meta.dirname, '../src/main/services/map', file);
writeFileSync(path, kept.map((record) => `${toLine(record)}\n`).join(''));
console.log(`Wrote ${kept.length} of ${features.length} ${kind} to ${path}.`);
if (kind === 'places') console.log(`CITIES_EXPECTED_ENTRIES in gazetteerSeed.ts has to be ${kept.length}.`);
