/*
 * Copies each chosen series into a fresh report folder, measures the legs on the copy, and writes
 * all rows together as JSON and Markdown. The live database is watched from before the copying
 * until after the measuring, so a change in it is reported. The answer is 1 when a file changed, a
 * series was not found or a tally does not add up, and 0 otherwise.
 */
import { join } from 'node:path';
import { writeWhole } from '../../../../files/writeWhole';
import {
  AUTHORS_SERIES,
  comparedFileLines,
  copySeriesInto,
  failingAs,
  findLiveSeries,
  isIntact,
  listIn,
  liveSeriesRoot,
  makeReportFolder,
  printLines,
  watchDatabases,
  when,
  writeJson,
} from '../../../kit/realSeries';
import { toMarkdown } from './markdown';
import { type Census, type MapTally, measureCopy } from './measureCopy';

const DEFAULT_SERIES = [AUTHORS_SERIES.main, AUTHORS_SERIES.second, 'choreography-demo'];

/** Every pair falls into one class, and every finding belongs to a pair. */
const isSound = ({ pairs, moving, stationary, sameScene, findings, findingsJoined }: MapTally): boolean =>
  moving + stationary + sameScene === pairs && findingsJoined === findings;

/**
 * With 3 moving, 2 stationary and 1 same-scene leg, 6 pairs earn the tick, provided that joined
 * findings equal findings. The unplaced part appears on globe tallies, even as `{}`, because local
 * maps leave the field undefined.
 */
function tallyLine(counts: MapTally): string {
  const { series, map, pairs, moving, stationary, sameScene, findings, findingsJoined, unplaced } = counts;
  return `  ${isSound(counts) ? '✓' : '✗'} ${series} / ${map}: moving ${moving} + stationary ${stationary} + same-scene ${sameScene} === ${pairs} pairs · findings ${findings}, joined ${findingsJoined}${unplaced ? ` · unplaced ${JSON.stringify(unplaced)}` : ''}`;
}

/**
 * A series that is not found yields no tallies and counts as unlawful, so the run ends with 1
 * while the remaining series are still measured.
 */
async function censusOf(slug: string, folder: string): Promise<Census & { isLawful: boolean; isChanged: boolean }> {
  const root = process.env.KELMO_JUMP_PACE_ROOT || liveSeriesRoot();
  const series = findLiveSeries(slug, root);
  if (!series) {
    console.log(`  ✗ ${slug}: no corpus at ${join(root, slug, 'taleweft.db')}`);
    return { tallies: [], rows: [], isLawful: false, isChanged: false };
  }
  const watch = await watchDatabases([series.dbPath]);
  const census = await measureCopy(slug, await copySeriesInto(folder, series));
  const files = await watch.compare();
  printLines([...census.tallies.map(tallyLine), ...comparedFileLines(files)]);
  return { ...census, isLawful: census.tallies.every(isSound), isChanged: !isIntact(files) };
}

async function censusAll(): Promise<0 | 1> {
  const named = listIn(process.env.KELMO_JUMP_PACE_SERIES, ';');
  const slugs = named.length > 0 ? named : DEFAULT_SERIES;
  printLines(['JUMP_PACE_CENSUS — 67-01 · shipped assembly · copies only · $0', `  series: ${slugs.join(' · ')}`]);
  const folder = makeReportFolder('census-67', process.env.KELMO_JUMP_PACE_OUT);
  const measured = [];
  // One at a time, because the measuring reads from whichever series is in force.
  for (const slug of slugs) measured.push(await censusOf(slug, folder));

  const census = { tallies: measured.flatMap(({ tallies }) => tallies), rows: measured.flatMap(({ rows }) => rows) };
  writeJson(join(folder, 'rows.json'), census);
  writeWhole(join(folder, 'rows.md'), toMarkdown(census));
  // The reports are already written here, so a failed run still leaves its rows to look into.
  const faults = [
    ...when(
      measured.some(({ isChanged }) => isChanged),
      '  🔴 A CORPUS FILE CHANGED.',
    ),
    ...when(!measured.every(({ isLawful }) => isLawful), '  🔴 LAW BROKEN — a pair or a finding is unaccounted for.'),
  ];
  printLines([`  wrote ${census.rows.length} rows → ${join(folder, 'rows.json')} and rows.md`, ...faults]);
  return faults.length > 0 ? 1 : 0;
}

/** Every leg of every mover on every map, with its distance, its pace and what the audits make of it. */
export const runJumpPaceCensus = (): Promise<0 | 1> => failingAs('JUMP_PACE_CENSUS', censusAll);
