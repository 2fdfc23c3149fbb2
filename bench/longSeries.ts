import { createHash, randomUUID } from 'node:crypto';
import { existsSync, renameSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase, type RawDatabase } from '../src/main/db/database';
import { columnNameOf } from '../src/main/db/tables/table';
import { BIBLE_FIELDS, factFields } from '../src/shared/bibleFields';

/** Raise it when the series below changes, so that nobody measures an older one. */
const EDITION = 1;

const BOOKS = 10;
const CHAPTERS_A_BOOK = 30;
const PASSAGES_A_BOOK = 500;
const WORDS_A_PASSAGE = 300;
const CHARACTERS = 2_000;
const LOCATIONS = 2_000;
const TIES = 5_000;
const FACTS = 100_000;

/** Stands in nearly every passage, and in a handful of them. */
export const COMMON_WORD = 'harbour';
export const RARE_WORD = 'astrolabe';

/**
 * The path of a series as long as any that an author writes: ten books with everything a reading finds in them. It is
 * made once and kept in the temporary folder; measure on a copy.
 */
export function longSeries(): string {
  const path = join(tmpdir(), `taleweft-long-series-${EDITION}.db`);
  if (existsSync(path)) return path;
  console.log('Making the long series …');
  const staged = `${path}.${process.pid}`;
  initDatabase(staged);
  const raw = getRawDatabase();
  raw.transaction(() => fill(raw))();
  raw.pragma('wal_checkpoint(TRUNCATE)');
  closeDatabase();
  renameSync(staged, path);
  for (const rest of ['-wal', '-shm']) rmSync(staged + rest, { force: true });
  return path;
}

/** Gives the same numbers each time, so that two measurements are of one series. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * sides);
  };
}
const roll = dice(1872);
const pick = <T>(list: readonly T[]): T => list[roll(list.length)] as T;

const SYLLABLES = 'ba ke li mo nu ra se ti vo wen dar fel gor hin jas kel lor mar nor pel quin ros sal tor vas'.split(
  ' ',
);
const SHORT_WORDS = 'the of and a to in he she it was that his her with had for on at as not but they from'.split(' ');

const madeUp = (syllables: number): string => Array.from({ length: syllables }, () => pick(SYLLABLES)).join('');
const vocabulary = Array.from({ length: 20_000 }, () => madeUp(2 + roll(3)));
/** As in any prose, a few short words are half of the text, and of the others some are far more frequent than the rest. */
const word = (): string => (roll(2) === 0 ? pick(SHORT_WORDS) : (vocabulary[roll(1 + roll(vocabulary.length))] ?? ''));
const words = (count: number): string => Array.from({ length: count }, word).join(' ');

type Row = Record<string, string | number>;

function inserter(raw: RawDatabase): (table: string, row: Row) => void {
  const statements = new Map<string, ReturnType<RawDatabase['prepare']>>();
  return (table, row) => {
    const columns = Object.keys(row);
    const text = `INSERT INTO ${table} (${columns.join(', ')}) VALUES (${columns.map((column) => `@${column}`).join(', ')})`;
    const statement = statements.get(text) ?? raw.prepare(text);
    statements.set(text, statement);
    statement.run(row);
  };
}

interface Passage {
  document_id: string;
  chunk_id: string;
  start: number;
  text: string;
}

function writeBook(insert: (table: string, row: Row) => void, number: number): Passage[] {
  const [book, document] = [randomUUID(), randomUUID()];
  const title = `Book ${number}`;
  const texts = Array.from({ length: PASSAGES_A_BOOK }, (_, at) => {
    const first = at === 0 ? RARE_WORD : COMMON_WORD;
    return `${first} ${words(WORDS_A_PASSAGE - 1)}.`;
  });
  const content = texts.join('\n\n');
  const content_hash = createHash('sha256').update(content).digest('hex');
  insert('books', { id: book, number, title });
  insert('documents', { id: document, title, content, content_hash, codepoint_length: content.length });
  for (let chapter = 0; chapter < CHAPTERS_A_BOOK; chapter += 1) {
    insert('chapters', {
      id: randomUUID(),
      book_id: book,
      number: chapter + 1,
      title: `Chapter ${chapter + 1}`,
      document_id: document,
      char_start: Math.floor((content.length * chapter) / CHAPTERS_A_BOOK),
      char_end: Math.floor((content.length * (chapter + 1)) / CHAPTERS_A_BOOK),
    });
  }
  let start = 0;
  return texts.map((text, ordinal) => {
    const passage = { document_id: document, chunk_id: randomUUID(), start, text };
    const span = { char_start: start, char_end: start + text.length };
    insert('ingestion_chunks', {
      id: passage.chunk_id,
      document_id: document,
      ordinal,
      ...span,
      text,
      chunk_hash: passage.chunk_id,
    });
    start += text.length + 2;
    return passage;
  });
}

function fill(raw: RawDatabase): void {
  const insert = inserter(raw);
  const passages = Array.from({ length: BOOKS }, (_, at) => writeBook(insert, at + 1)).flat();
  for (const { document_id, chunk_id } of passages.filter((_, at) => at % PASSAGES_A_BOOK === 0)) {
    // The manuscript can be searched once something that was read from it has entered the bible.
    const promoted = { status: 'approved', promoted_at: new Date().toISOString() };
    const source = { document_id, source_chunk_id: chunk_id };
    insert('ingestion_candidates', { id: randomUUID(), candidate_type: 'character', ...source, ...promoted });
  }

  let facts = 0;
  /** Writes a record with all its texts and, as long as there are some left, a quoted fact behind each. */
  const writeSubject = (table: string, kind: keyof typeof BIBLE_FIELDS, keys: Row) => {
    const fields = factFields(BIBLE_FIELDS[kind]).map((field) => ({ field, value: words(8) }));
    insert(table, { ...keys, ...Object.fromEntries(fields.map(({ field, value }) => [columnNameOf(field), value])) });
    for (const { field, value } of fields) {
      if (facts === FACTS) return;
      facts += 1;
      const [id, { text, start, ...source }] = [randomUUID(), pick(passages)];
      const from = roll(text.length - 80);
      const span = { quote: text.slice(from, from + 80), char_start: start + from, char_end: start + from + 80 };
      const subject_ref = Object.values(keys).join('|');
      insert('bible_facts', { id, subject_kind: kind, subject_ref, field, asserted_value: value, origin: 'revealed' });
      insert('bible_fact_evidence', { id: randomUUID(), fact_id: id, ...source, ...span });
    }
  };

  const people = Array.from({ length: CHARACTERS }, (_, at) => `${madeUp(2)} ${madeUp(3)} ${at}`);
  for (const name of people) writeSubject('character_profiles', 'character', { name });
  for (let at = 0; at < TIES; at += 1) {
    const from_ref = people[at % CHARACTERS] as string;
    const to_ref = people[(at * 7 + 1 + Math.floor(at / CHARACTERS)) % CHARACTERS] as string;
    writeSubject('character_relationships', 'relationship', { from_ref, to_ref, rel_type: 'KNOWS' });
  }
  for (let at = 0; at < LOCATIONS; at += 1) {
    const name = `${madeUp(3)} ${at}`;
    writeSubject('location_profiles', 'location', { name });
    insert('map_places', { id: randomUUID(), name, place_kind: 'settlement', position_source: 'derived' });
  }
}
