import { existsSync, mkdirSync, readdirSync } from 'node:fs';
import { cp } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { inGroupsOf } from '../../../shared/common/inGroupsOf';
import { safeName } from '../../../shared/common/safeName';
import type { SeriesRecord } from '../../../shared/types/app/series';
import type { SeriesExportSummary } from '../../../shared/types/ipc/series';
import { type DocumentText, type ReadableTables, readTables } from '../../db/queries/exchange/readableTables';
import { followLinks } from '../../files/followLinks';
import { isInside } from '../../files/isInside';
import { streamWhole } from '../../files/writeWhole';
import { forEachInSlices } from '../tasks/inSlices';

/** A copy for people, as Markdown and pictures. It is never read back. */

/** Each table with the heading of its file and the columns that can head a row, the first with a text first. */
const BIBLE_DOMAINS = [
  {
    table: 'character_profiles',
    label: 'Characters',
    file: 'characters.md',
    heading: ['name', 'character', 'subject'],
  },
  { table: 'location_profiles', label: 'Locations', file: 'locations.md', heading: ['name', 'location', 'subject'] },
  { table: 'prop_profiles', label: 'Props', file: 'props.md', heading: ['name', 'prop', 'subject'] },
  { table: 'secret_profiles', label: 'Secrets', file: 'secrets.md', heading: ['name', 'title', 'secret', 'subject'] },
  { table: 'bible_facts', label: 'Bible Facts', file: 'bible-facts.md', heading: ['subject', 'character', 'field'] },
  {
    table: 'character_relationships',
    label: 'Relationships',
    file: 'relationships.md',
    heading: ['subject', 'character'],
  },
  {
    table: 'character_skills',
    label: 'Skills',
    file: 'skills.md',
    heading: ['character', 'skill_name', 'skill', 'subject'],
  },
  { table: 'lexicon_terms', label: 'Lexicon', file: 'lexicon.md', heading: ['name', 'term', 'subject'] },
];
type BibleDomain = (typeof BIBLE_DOMAINS)[number];

export const BIBLE_DOMAINS_FOR_TEST: readonly BibleDomain[] = BIBLE_DOMAINS;

const isEmpty = (value: unknown): boolean =>
  value === null || value === undefined || (typeof value === 'string' && value.trim() === '');

/** Writes `<destDir>/<slug>`. It succeeds only when all is there: the author deletes the series next. */
export async function exportSeries(series: SeriesRecord, destDir: string): Promise<SeriesExportSummary> {
  const destPath = join(destDir, series.slug);
  const seriesFolder = dirname(series.dbPath);
  const landsInSeries = (part: string): boolean =>
    isInside(followLinks(seriesFolder), followLinks(join(destPath, part, 'any file')));
  if (['source', 'bible', 'media'].some(landsInSeries)) {
    throw new Error(`"${series.name}" would be deleted together with a copy in its own folder. Choose another folder.`);
  }
  const tables = readTables(series.dbPath);
  try {
    const documentCount = await writeSources(tables, join(destPath, 'source'));
    const bibleFiles = await writeBible(tables, join(destPath, 'bible'));
    const imageCount = await copyPictures(join(seriesFolder, 'media'), join(destPath, 'media'));
    return { destPath, documentCount, bibleFiles, imageCount };
  } finally {
    tables.close();
  }
}

/** What the author wrote here is in no document: her chapters in reading order, with what each of them is for. */
function writtenChapters(tables: ReadableTables): DocumentText[] {
  if (!tables.has('chapters')) return [];
  const books = new Map([...tables.rowsOf('books')].map(({ id, number }) => [id, Number(number)]));
  // The number 0 stands for a variant outside the book: those come last.
  const placeOf = ({ number }: Record<string, unknown>): number => Number(number) || Number.MAX_SAFE_INTEGER;
  return [...tables.rowsOf('chapters')]
    .sort((one, other) => placeOf(one) - placeOf(other))
    .sort((one, other) => (books.get(one.book_id) ?? 0) - (books.get(other.book_id) ?? 0))
    .map(({ id, title, synopsis, body_text: text }) => ({
      id: String(id),
      title: String(title),
      content: [isEmpty(synopsis) ? '' : `For: ${synopsis}`, text].filter((part) => !isEmpty(part)).join('\n\n'),
    }))
    .filter(({ content }) => content !== '');
}

function* sourcesOf(tables: ReadableTables): Iterable<DocumentText> {
  yield* tables.documents();
  yield* writtenChapters(tables);
}

const SECTIONS_A_PIECE = 500;

/** It is on the disk when this answers, and nobody waits for the disk meanwhile. */
const writeText = (path: string, pieces: Iterable<string>): Promise<void> =>
  streamWhole(path, (file) => pipeline(pieces, file));

async function writeSources(tables: ReadableTables, folder: string): Promise<number> {
  mkdirSync(folder, { recursive: true });
  let count = 0;
  for (const { id, title, content } of sourcesOf(tables)) {
    count += 1;
    const name = `${String(count).padStart(2, '0')}-${safeName(title, id)}.md`;
    await writeText(join(folder, name), [`# ${title?.trim() || id}\n\n${content ?? ''}\n`]);
  }
  return count;
}

async function writeBible(tables: ReadableTables, folder: string): Promise<string[]> {
  mkdirSync(folder, { recursive: true });
  const fileNames: string[] = [];
  for (const domain of BIBLE_DOMAINS) {
    if (!tables.has(domain.table)) continue;
    const sections = await sectionsOf(tables, domain);
    if (sections.length === 0) continue;
    const entries = sections.length === 1 ? '1 entry' : `${sections.length} entries`;
    await writeText(join(folder, domain.file), piecesOf(`# ${domain.label}\n\n_${entries}._\n`, sections));
    fileNames.push(domain.file);
  }
  return fileNames;
}

/** Joined only as they are written: all facts of a long series are one long text. */
function* piecesOf(head: string, sections: string[]): Iterable<string> {
  yield head;
  for (const group of inGroupsOf(sections, SECTIONS_A_PIECE)) yield `\n${group.join('\n\n')}\n`;
}

async function sectionsOf(tables: ReadableTables, { table, heading }: BibleDomain): Promise<string[]> {
  const sections: string[] = [];
  await forEachInSlices(tables.rowsOf(table), (row) => sections.push(renderRow(row, heading, sections.length)));
  return sections;
}

function renderRow(row: Record<string, unknown>, heading: string[], index: number): string {
  const titled = heading.find((column) => !isEmpty(row[column]));
  const lines = Object.entries(row)
    .filter(([, value]) => !isEmpty(value))
    .map(([column, value]) => `- **${column}**: ${String(value).replace(/\r?\n/g, ' ')}`);
  return [`## ${titled ? row[titled] : `Row ${index + 1}`}`, ...lines].join('\n');
}

async function copyPictures(from: string, to: string): Promise<number> {
  if (!existsSync(from)) return 0;
  await cp(from, to, { recursive: true });
  return readdirSync(to).length;
}
