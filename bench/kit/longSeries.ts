import { createHash, randomUUID } from 'node:crypto';
import { existsSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import {
  closeDatabase,
  getRawDatabase,
  initDatabase,
  inTransaction,
  type RawDatabase,
} from '../../src/main/db/database';
import { columnNameOf } from '../../src/main/db/tables/table';
import { BIBLE_FIELDS, factFields } from '../../src/shared/facts/bibleFields';

/** Raise it when the series below changes, so that nobody measures an older one. */
export const SERIES_EDITION = 2;

const BOOKS = 10;
const CHAPTERS_A_BOOK = 30;
const PASSAGES_A_BOOK = 500;
const WORDS_A_PASSAGE = 300;
const CHARACTERS = 2_000;
const LOCATIONS = 2_000;
const TIES = 5_000;
const FACTS = 100_000;

/** Stands in every passage but the first of each book, which holds the rare word instead. */
export const COMMON_WORD = 'harbour';
export const RARE_WORD = 'astrolabe';

/** The path of a series that is made once and kept in the temporary folder. `make` opens it at the given path. */
export function cachedSeries(name: string, make: (path: string) => void): string {
  const path = join(tmpdir(), `taleweft-${name}.db`);
  if (existsSync(path)) return path;
  console.log(`Making ${name} …`);
  const staged = `${path}.${process.pid}`;
  make(staged);
  getRawDatabase().pragma('wal_checkpoint(TRUNCATE)');
  closeDatabase();
  renameSync(staged, path);
  for (const rest of ['-wal', '-shm']) rmSync(staged + rest, { force: true });
  return path;
}

/** Ten books with their records, facts and candidates; `world.ts` adds the scenes. Measure on a copy. */
export const longSeries = (): string =>
  cachedSeries(`long-series-${SERIES_EDITION}`, (path) => {
    initDatabase(path);
    inTransaction(() => fill(getRawDatabase()));
  });

/** Gives the same numbers each time, so that two measurements are of one series. */
export function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
}
const roll = dice(1872);
const pick = <T>(list: readonly T[]): T => list[roll(list.length)] as T;

const SYLLABLES = 'ba ke li mo nu ra se ti vo wen dar fel gor hin jas kel lor mar nor quin ros tor vas'.split(' ');
const SHORT_WORDS = 'the of and a to in he she it was that his her with had for on at as not but they from'.split(' ');

const madeUp = (syllables: number): string => Array.from({ length: syllables }, () => pick(SYLLABLES)).join('');
const vocabulary = Array.from({ length: 20_000 }, () => madeUp(2 + roll(3)));
/** As in any prose, a few short words are half of the text, and of the others some are far more frequent than the rest. */
const word = (): string => (roll(2) === 0 ? pick(SHORT_WORDS) : (vocabulary[roll(1 + roll(vocabulary.length))] ?? ''));
const words = (count: number): string => Array.from({ length: count }, word).join(' ');

/** Made-up words here would give the vocabularies an entry for each character. */
const GENDERS = [
  { gender: 'FEMALE', pronouns: 'SHE_HER' },
  { gender: 'MALE', pronouns: 'HE_HIM' },
];

type Row = Record<string, string | number>;
export type Insert = (table: string, row: Row) => void;

export function inserter(raw: RawDatabase): Insert {
  const statements = new Map<string, ReturnType<RawDatabase['prepare']>>();
  return (table, row) => {
    const columns = Object.keys(row);
    const text = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})`;
    const statement = statements.get(text) ?? raw.prepare(text);
    statements.set(text, statement);
    statement.run(row);
  };
}

function fill(raw: RawDatabase): void {
  const insert = inserter(raw);
  const passages = Array.from({ length: BOOKS }, (_, at) => writeBook(insert, at + 1, writePassages())).flat();
  writeBible(insert, passages);
}

interface Passage {
  document_id: string;
  chunk_id: string;
  start: number;
  text: string;
}

const writePassages = (): string[] =>
  Array.from(
    { length: PASSAGES_A_BOOK },
    (_, at) => `${at === 0 ? RARE_WORD : COMMON_WORD} ${words(WORDS_A_PASSAGE - 1)}.`,
  );

export function writeBook(insert: Insert, number: number, texts: readonly string[]): Passage[] {
  const [book_id, document_id] = [randomUUID(), randomUUID()];
  const title = `Book ${number}`;
  const content = texts.join('\n\n');
  const content_hash = createHash('sha256').update(content).digest('hex');
  insert('books', { id: book_id, number, title });
  insert('documents', { id: document_id, title, content, content_hash, codepoint_length: content.length });

  const startOf = (chapter: number) => Math.floor((content.length * chapter) / CHAPTERS_A_BOOK);
  for (let at = 0; at < CHAPTERS_A_BOOK; at += 1) {
    const span = { document_id, char_start: startOf(at), char_end: startOf(at + 1) };
    insert('chapters', { id: randomUUID(), book_id, number: at + 1, title: `Chapter ${at + 1}`, ...span });
  }

  let start = 0;
  const passages = texts.map((text, ordinal) => {
    const passage = { document_id, chunk_id: randomUUID(), start, text };
    const span = { document_id, ordinal, char_start: start, char_end: start + text.length };
    insert('ingestion_chunks', { id: passage.chunk_id, ...span, text, chunk_hash: passage.chunk_id });
    start += text.length + 2;
    return passage;
  });
  // The manuscript can be searched once something that was read from it has entered the bible.
  const source = { document_id, source_chunk_id: passages[0]?.chunk_id ?? '', promoted_at: new Date().toISOString() };
  insert('ingestion_candidates', { id: randomUUID(), candidate_type: 'character', status: 'approved', ...source });
  return passages;
}

function writeBible(insert: Insert, passages: readonly Passage[]): void {
  let facts = 0;
  const writeFact = (subject: Row, value: string) => {
    if (facts === FACTS) return;
    facts += 1;
    const [fact_id, { text, start, ...source }] = [randomUUID(), pick(passages)];
    const from = roll(text.length - 80);
    const span = { quote: text.slice(from, from + 80), char_start: start + from, char_end: start + from + 80 };
    insert('bible_facts', { id: fact_id, ...subject, asserted_value: value, origin: 'revealed' });
    insert('bible_fact_evidence', { id: randomUUID(), fact_id, ...source, ...span });
  };
  const writeRecord = (
    table: string,
    kind: keyof typeof BIBLE_FIELDS,
    keys: Row,
    chosen: Record<string, string> = {},
  ) => {
    const madeUpValues = Object.fromEntries(factFields(BIBLE_FIELDS[kind]).map((field) => [field, words(8)]));
    const values = { ...madeUpValues, ...chosen };
    const columns = Object.entries(values).map(([field, value]) => [columnNameOf(field), value]);
    insert(table, { ...keys, ...Object.fromEntries(columns) });
    const subject = { subject_kind: kind, subject_ref: Object.values(keys).join('|') };
    for (const [field, value] of Object.entries(values)) writeFact({ ...subject, field }, value);
  };

  const people = Array.from({ length: CHARACTERS }, (_, at) => `${madeUp(2)} ${madeUp(3)} ${at}`);
  for (const [at, name] of people.entries()) {
    writeRecord('character_profiles', 'character', { name }, GENDERS[at % GENDERS.length]);
  }
  for (let at = 0; at < TIES; at += 1) {
    const from_ref = people[at % CHARACTERS] ?? '';
    // Further on in each round, so that no two are tied twice.
    const to_ref = people[(at + 1 + Math.floor(at / CHARACTERS)) % CHARACTERS] ?? '';
    writeRecord('character_relationships', 'relationship', { from_ref, to_ref, rel_type: 'KNOWS' });
  }
  for (let at = 0; at < LOCATIONS; at += 1) {
    const name = `${madeUp(3)} ${at}`;
    writeRecord('location_profiles', 'location', { name });
    insert('map_places', { id: randomUUID(), name, place_kind: 'settlement', position_source: 'derived' });
  }
}
