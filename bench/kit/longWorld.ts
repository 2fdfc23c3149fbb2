import { randomUUID } from 'node:crypto';
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { cachedSeries, type Insert, inserter, longSeries, SERIES_EDITION } from './longSeries';

/** Raise it when the world below changes, so that nobody measures an older one. */
const EDITION = 1;

const SCENES = 5_000;
const PLACES = 3_000;
const RELATIONS = 10_000;
/** One place in so many was placed by the author; the others have a derived position, but for one in ten. */
const PLACED_ONE_IN = 20;
const BEARINGS = ['north', 'south-east', 'west', 'north-east'];

const namesIn = (table: string): string[] =>
  getRawDatabase().prepare(`SELECT name FROM ${table} ORDER BY rowid`).pluck().all() as string[];

/** A place for each location, and for a key feature of every second one. */
function writePlaces(insert: Insert): string[] {
  const raw = getRawDatabase();
  const locations = namesIn('location_profiles');
  const setFeature = raw.prepare('UPDATE location_profiles SET key_features = json_array(?) WHERE name = ?');
  const features = locations.slice(0, PLACES - locations.length).map((name) => {
    setFeature.run(`${name} gate`, name);
    return `${name} gate`;
  });
  raw.exec('DELETE FROM map_places');
  const names = [...locations, ...features];
  names.forEach((name, at) => {
    const point = at % 10 === 9 ? null : { lat: ((at * 37) % 1200) / 10 - 60, lon: ((at * 91) % 3400) / 10 - 170 };
    const position_source = at % PLACED_ONE_IN === 0 ? 'manual' : 'derived';
    const id = `derived:place:${name.replaceAll(' ', '-')}`;
    insert('map_places', { id, name, place_kind: 'settlement', position_source, ...point });
  });
  return names;
}

function writeRelations(insert: Insert, places: readonly string[]): void {
  for (let at = 0; at < RELATIONS; at += 1) {
    // Further on in each round, so that no two are related twice.
    const to = at + 1 + 7 * Math.floor(at / PLACES);
    const ends = { from_ref: places[at % PLACES] ?? '', to_ref: places[to % PLACES] ?? '' };
    const bearing = BEARINGS[at % BEARINGS.length] ?? '';
    insert('place_relations', { id: randomUUID(), ...ends, relation_kind: 'direction', bearing });
  }
}

/** Each has a stretch of its chapter; one in five is set at words that are no place's name. */
function writeScenes(insert: Insert, places: readonly string[]): void {
  const people = namesIn('character_profiles');
  type Chapter = { id: string; document_id: string; char_start: number; char_end: number };
  const chapters = getRawDatabase().prepare('SELECT * FROM chapters ORDER BY rowid').all() as Chapter[];
  const perChapter = Math.ceil(SCENES / chapters.length);
  for (let at = 0; at < SCENES; at += 1) {
    const { id, document_id, char_start, char_end } = chapters[Math.floor(at / perChapter)] as Chapter;
    const length = Math.floor((char_end - char_start) / perChapter);
    const start = char_start + length * (at % perChapter);
    const place = places[(at * 7) % PLACES] ?? '';
    // The first fifty people are the main cast: two of them are in every scene.
    const cast = [at % 25, 25 + ((at * 3) % 25), 50 + (at % 900), 950 + (at % 1000)];
    insert('scene_profiles', {
      name: `Scene ${at + 1}`,
      synopsis: `What happens in scene ${at + 1}.`,
      setting: at % 5 === 4 ? `a lane behind ${place}` : place,
      participants: JSON.stringify(cast.map((person) => people[person])),
      chapter_id: id,
      document_id,
      char_start: start,
      char_end: start + length,
    });
  }
}

/** The long series with its scenes, places and relations. It has no events until its timeline is derived. */
export const longWorld = (): string =>
  cachedSeries(`long-world-${SERIES_EDITION}.${EDITION}`, (path) => {
    copyFileSync(longSeries(), path);
    initDatabase(path);
    inTransaction(() => {
      const insert = inserter(getRawDatabase());
      const places = writePlaces(insert);
      writeRelations(insert, places);
      writeScenes(insert, places);
    });
  });

/** Runs `job` with a copy of the long world open. */
export const withLongWorld = <T>(job: (dbPath: string) => T | Promise<T>): Promise<T> =>
  withTemporaryFolder(async (folder) => {
    const dbPath = join(folder, 'taleweft.db');
    copyFileSync(longWorld(), dbPath);
    initDatabase(dbPath);
    try {
      return await job(dbPath);
    } finally {
      closeDatabase();
    }
  });
