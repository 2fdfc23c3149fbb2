/*
 * Times the brief for a chapter under several options, on a copy of the long series in a temporary
 * folder. The steps share one open database and their order matters: the first brief is timed
 * before any other has run, and the scenes and edited chapter texts come in only at the end. Where
 * a brief is repeated, the median of the runs is shown.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase, type RawDatabase } from '../../src/main/db/database';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { assembleBriefFor, previewBrief } from '../../src/main/services/writing/brief';
import { type BriefOptions, DEFAULT_BRIEF_OPTIONS } from '../../src/shared/types/writing/brief';
import { show, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, medianMs, showLongWork } from '../kit/timing';

const RUNS = 5;

/** Gives each passage a scene, and each chapter a text of its own, which has to be looked through for them. */
function editWithScenes(raw: RawDatabase): void {
  // The scenes come first, because the facts are selected from them. A scene is named after its
  // passage, so the fact 'scene ' plus that name is the very one the evidence points to. A passage
  // belongs to the chapter in which it starts, even if it ends in the next. SQL counts characters
  // from 1 and the stored positions from 0, hence the char_start + 1.
  raw.exec(`
    INSERT INTO scene_profiles (name, synopsis, chapter_id, document_id, char_start, char_end)
      SELECT passage.id, 'It happens.', chapter.id, passage.document_id, passage.char_start, passage.char_end
      FROM ingestion_chunks AS passage JOIN chapters AS chapter ON chapter.document_id = passage.document_id
        AND passage.char_start >= chapter.char_start AND passage.char_start < chapter.char_end;
    INSERT INTO bible_facts (id, subject_kind, subject_ref, field, asserted_value, origin)
      SELECT 'scene ' || name, 'scene', name, 'synopsis', synopsis, 'revealed' FROM scene_profiles;
    INSERT INTO bible_fact_evidence (id, fact_id, document_id, quote, char_start, char_end, locator)
      SELECT 'scene ' || id, 'scene ' || id, document_id, substr(text, 1, 100), char_start, char_start + 100, 'exact'
      FROM ingestion_chunks;
    UPDATE chapters SET body_text = substr(content, char_start + 1, char_end - char_start)
      FROM documents WHERE documents.id = document_id`);
}

/** The brief of a book's last chapter, in a long series. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    // A copy, because the updates below would otherwise stay in the file that longSeries keeps for
    // later measurements.
    const series = join(folder, 'taleweft.db');
    copyFileSync(longSeries(), series);
    initDatabase(series);
    const raw = getRawDatabase();
    // Their names are looked for in the ten texts.
    raw.exec(`UPDATE character_profiles
      SET aliases = json_array('the Hound of ' || name, 'Old ' || substr(name, 2, 3) || 'zz')`);
    // All ten books have a chapter of this number; get takes a single row of them.
    const chapter = (number: number) => raw.prepare('SELECT id FROM chapters WHERE number = ?').pluck().get(number);
    const brief = (options: Partial<BriefOptions>, number = 30) =>
      previewBrief(chapter(number) as string, null, { ...DEFAULT_BRIEF_OPTIONS, ...options });
    // Without a number, undefined is passed on and brief falls back to chapter 30, the last of a
    // book.
    const time = (options: Partial<BriefOptions>, number?: number) => medianMs(RUNS, () => brief(options, number));

    // Reads the same kind of records straight from their tables, as a yardstick to set beside the
    // brief.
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
    // Flattens what the brief collected into pairs of kind and ref: a group with two derived
    // entries gives two pairs of the same kind. The next brief gets them as its explicit
    // selection.
    const selection = (await brief({})).collected.flatMap(({ kind, derived }) =>
      derived.map(({ ref }) => ({ kind, ref })),
    );
    show('a brief after a tick', await time({ explicitOnly: true, selection }));
    editWithScenes(raw);
    // Not timed: the measured brief is the second one after the edit.
    await brief({ castDepth: 'book' });
    await showLongWork('a brief over chapters that were edited', () => brief({ castDepth: 'book' }));
    closeDatabase();
  });
