import { isUtf8 } from 'node:buffer';
import { createReadStream } from 'node:fs';
import { readFile, stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { APP_VERSION } from '../../../../shared/app/appVersion';
import { withoutPiles } from '../../../../shared/common/withoutPiles';
import { labelFor, READABLE_MAX_BYTES } from '../../../../shared/exchange/readable/format';
import { parseBlocks, readBlocks } from '../../../../shared/exchange/readable/parse';
import { describeProblem } from '../../../../shared/exchange/readable/problems';
import { type Review, reviewRecords } from '../../../../shared/exchange/readable/review';
import { compareReleases } from '../../../../shared/support/releaseList';
import type {
  ParsedReadable,
  ReadableImportPreview,
  ReadablePreview,
  ReadableProblem,
} from '../../../../shared/types/exchange/readable';
import { thisBuildSchema } from '../../../db/queries/exchange/readableRows';
import { letOthersWork } from '../../tasks/inSlices';
import { mapInSlices } from './mapInSlices';

const inMegabytes = (bytes: number): number => Math.round(bytes / 1024 ** 2);

async function readLines(file: string): Promise<string[]> {
  const lines = [''];
  for await (const piece of createReadStream(file, 'utf8') as AsyncIterable<string>) {
    const [restOfLast, ...nextLines] = piece.split('\n');
    lines.push(`${lines.pop()}${restOfLast}`);
    // Only whole lines: a name stands in several, and has to stay the same in all of them.
    for (const line of nextLines) lines.push(withoutPiles(lines.pop() ?? ''), line);
  }
  return lines;
}

/** An editor may have saved the file in another encoding, and every “é” would arrive as the mark for a lost letter. */
async function findEncodingProblems(file: string, lines: string[]): Promise<ReadableProblem[]> {
  const at = lines.findIndex((line) => line.includes('\uFFFD'));
  if (at < 0 || isUtf8(await readFile(file))) return [];
  return [{ line: at + 1, message: 'This line has letters that are not UTF-8. Save the file as UTF-8 text.' }];
}

async function parseFile(file: string): Promise<ParsedReadable> {
  const { size } = await stat(file);
  if (size <= READABLE_MAX_BYTES) {
    const lines = await readLines(file);
    const parsed = parseBlocks(await mapInSlices(readBlocks(lines), (block) => block));
    if (parsed.header) parsed.problems.push(...(await findEncodingProblems(file, lines)));
    return parsed;
  }
  const message = `This file is ${inMegabytes(size)} MB; a readable file may be at most ${inMegabytes(READABLE_MAX_BYTES)} MB.`;
  return { header: null, records: [], problems: [{ line: 1, message }] };
}

/** The preview with the records behind it, so that an import writes exactly what it has checked. */
export async function reviewFile(file: string): Promise<{ preview: ReadablePreview; review: Review }> {
  const parsedFile = await parseFile(file);
  await letOthersWork();
  const review = reviewRecords(parsedFile.records, thisBuildSchema(), basename(file));
  const counts = Array.from(review.usable, ([table, { length }]) => ({
    table,
    label: labelFor(table),
    records: length,
  }));
  const problems = [...parsedFile.problems, ...review.problems].sort((one, other) => one.line - other.line);
  return { preview: { file, header: parsedFile.header, counts, problems, surprises: review.surprises }, review };
}

/** What a file holds and what is wrong with it. Nothing is written. */
export const previewReadable = async (file: string): Promise<ReadablePreview> => (await reviewFile(file)).preview;

/** A file may claim to be made by anything, at any length. */
const LONGEST_RELEASE = 100;

function isMadeByNewer(madeBy: string): boolean {
  const release = /\d+\.\d+\.\d+(-[\w.-]+)?$/.exec(madeBy.slice(-LONGEST_RELEASE))?.[0];
  return release !== undefined && compareReleases(release, APP_VERSION) > 0;
}

/** The preview as the import dialog shows it. */
export async function assembleReadablePreview(file: string): Promise<ReadableImportPreview> {
  const { header, counts, problems, surprises } = await previewReadable(file);
  const { series = '', description = '', exportedAt = '', madeBy = '' } = header ?? {};
  return {
    readable: true,
    file,
    fileBytes: (await stat(file)).size,
    series,
    description,
    exportedAt,
    madeBy,
    counts,
    problems: problems.map(describeProblem),
    needsUpdate: problems.length > 0 && isMadeByNewer(madeBy) && problems.every(({ isUnknown }) => isUnknown),
    surprises: surprises.map(({ what, label, name, lines }) => ({ what, label, name, lines })),
  };
}
