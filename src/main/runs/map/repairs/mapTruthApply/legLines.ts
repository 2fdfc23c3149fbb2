import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { AUTHORS_SERIES } from '../../../kit/realSeries';
import type { LegRow } from '../../measures/jumpPaceCensus/legs';
import { type Census, measureCopy } from '../../measures/jumpPaceCensus/measureCopy';
import { MAIN_CHARACTER } from '../ruledNames';

/** A census of the legs that was kept from before the first repair of the maps. */
const EARLIER_CENSUS = join('.charter-run', 'census-67-pre-68-03', 'rows.json');

/** By their scenes' numbers in that census. */
const REAL_LEGS = ['122→123', '123→124', '165→178', '178→180'];

const scenesOf = ({ fromScene, toScene }: LegRow): string => `${fromScene}→${toScene}`;
const onGlobe = ({ rows }: Census) =>
  rows.filter(({ series, map }) => series === AUTHORS_SERIES.main && map === 'globe');

/** How far the main character travels, on the repaired copy, in four legs that the book really tells. */
export async function legLines(copyPath: string): Promise<string[]> {
  const earlier = onGlobe(JSON.parse(readFileSync(EARLIER_CENSUS, 'utf8')));
  const keys = earlier
    .filter((row) => row.who === MAIN_CHARACTER && REAL_LEGS.includes(scenesOf(row)))
    .map(({ legKey }) => legKey);
  const rows = onGlobe(await measureCopy(AUTHORS_SERIES.main, copyPath));
  return keys.map((key) => {
    const row = rows.find(({ legKey }) => legKey === key);
    if (!row) return `  REAL leg ${key}: NOT A MOVING LEG on the copy (a stop still has no position)`;
    const distance = row.km === null ? 'no distance' : `${Math.round(row.km)} km`;
    return `  REAL leg ${scenesOf(row)}: ${row.fromPlace} → ${row.toPlace} · ${distance}`;
  });
}
