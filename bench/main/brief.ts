import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { assembleBriefFor, previewBrief } from '../../src/main/services/writing/brief';
import { type BriefOptions, DEFAULT_BRIEF_OPTIONS } from '../../src/shared/types/writing/brief';
import { show, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, medianMs, showLongWork } from '../kit/timing';

const RUNS = 5;

/** The brief of a book's last chapter, in a long series. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const series = join(folder, 'taleweft.db');
    copyFileSync(longSeries(), series);
    initDatabase(series);
    const raw = getRawDatabase();
    // Their names are looked for in the ten texts.
    raw.exec(`UPDATE character_profiles
      SET aliases = json_array('the Hound of ' || name, 'Old ' || substr(name, 2, 3) || 'zz')`);
    const chapter = (number: number) => raw.prepare('SELECT id FROM chapters WHERE number = ?').pluck().get(number);
    const brief = (options: Partial<BriefOptions>, number = 30) =>
      previewBrief(chapter(number) as string, null, { ...DEFAULT_BRIEF_OPTIONS, ...options });
    const time = (options: Partial<BriefOptions>, number?: number) => medianMs(RUNS, () => brief(options, number));

    const readBible = () =>
      ['character_profiles', 'location_profiles', 'bible_facts'].map((of) => raw.prepare(`SELECT * FROM ${of}`).all());
    await showLongWork('the first brief, which looks for the names', () => brief({ castDepth: 'book' }));
    show(
      within(1000, 'a brief over everything so far'),
      await time({ castDepth: 'book' }),
      await medianMs(RUNS, readBible),
    );
    showHold(await longestHoldMs(() => brief({ castDepth: 'book' })));
    show('a brief over the chapter before', await time({}));
    show('a brief of the whole bible', await time({}, 1));
    showHold(await longestHoldMs(() => brief({}, 1)));
    await showLongWork(
      'the whole bible, to be saved',
      () => assembleBriefFor(chapter(1) as string, null, DEFAULT_BRIEF_OPTIONS),
      'it is read in one piece, before a write or a switch of series can come between',
    );
    const selection = (await brief({})).collected.flatMap(({ kind, derived }) =>
      derived.map(({ ref }) => ({ kind, ref })),
    );
    show('a brief after a tick', await time({ explicitOnly: true, selection }));
    closeDatabase();
  });
