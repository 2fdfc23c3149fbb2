import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import { createBook } from '../../../../../src/main/db/queries/sections/books';
import { createChapter, deleteChapter, updateChapter } from '../../../../../src/main/db/queries/sections/chapters';
import * as scenes from '../../../../../src/main/db/queries/sections/scenes';
import { createNextChapter, ensureBook } from '../../../../../src/main/services/sections/chapterFactory';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

test('a chapter goes with its screenplay, whichever rows name each other', () => {
  const bookId = createBook({ number: 1, title: 'The Salt Road' }).id;
  const [doomed, kept] = [1, 2].map((number) => createChapter({ bookId, number, title: 'Ford' }).id);
  const plant = (chapter: string | undefined, scene: string) =>
    getRawDatabase().exec(`
      INSERT INTO scenes (id, chapter_id, scene_number, slug_line, location_type, primary_location, time_of_day)
        VALUES ('${scene}', '${chapter}', 1, 'INT. QUAY', 'INT', 'Quay', 'DAY');
      INSERT INTO shots (id, scene_id, shot_number, shot_type) VALUES ('${scene}-s', '${scene}', 1, 'WIDE');
      INSERT INTO takes (id, shot_id, take_number) VALUES ('${scene}-t', '${scene}-s', 1);
      INSERT INTO camera_moves (id, name, scene_id) VALUES ('${scene}-m', 'Pan', '${scene}');
      INSERT INTO shot_compositions (id, shot_id, camera_move_id) VALUES ('${scene}-c', '${scene}-s', '${scene}-m');
      INSERT INTO claude_notes (id, scene_id, shot_id, text) VALUES ('${scene}-n', '${scene}', '${scene}-s', 'Slower');
      INSERT INTO writing_conversations (id, chapter_id) VALUES ('${scene}-w', '${chapter}')`);
  plant(doomed, 'a');
  plant(kept, 'b');

  deleteChapter(doomed as string);
  for (const table of ['scenes', 'shots', 'takes', 'shot_compositions', 'camera_moves', 'claude_notes', 'chapters']) {
    expect(getRawDatabase().prepare(`SELECT count(*) FROM ${table}`).pluck().get(), table).toBe(1);
  }
});

test('a screenplay scene is changed alone, and takes its lines with it', () => {
  const chapterId = createNextChapter({ title: 'Ford' }, 'The Salt Road').id;
  const plant = (slugLine: string): string => {
    const { id } = scenes.createLegacyScene({
      chapterId,
      sceneNumber: 1,
      slugLine,
      locationType: 'INT',
      primaryLocation: 'Quay',
      timeOfDay: 'DAY',
    });
    scenes.createDialogLine({ sceneId: id, characterName: 'Mara', text: 'Cast off.' });
    scenes.createActionBlock({ sceneId: id, text: 'She rows.' });
    return id;
  };
  const [doomed, kept] = [plant('INT. QUAY'), plant('INT. INN')];
  const contentOf = (id: string) => [
    scenes.getLegacyScene(id)?.slugLine,
    scenes.getSceneDialogLines(id).length,
    scenes.getSceneActionBlocks(id).length,
  ];

  scenes.updateLegacyScene(doomed, { slugLine: 'EXT. QUAY' });
  expect(contentOf(doomed)).toEqual(['EXT. QUAY', 1, 1]);
  scenes.deleteScene(doomed);
  expect([doomed, kept].map(contentOf)).toEqual([
    [undefined, 0, 0],
    ['INT. INN', 1, 1],
  ]);
});

test('the next chapter stands after the last one, and the first one brings a book along', () => {
  const first = createNextChapter({ title: 'Ford' }, ' The Salt Road ');
  expect(ensureBook('Another')).toMatchObject({ id: first.bookId, number: 1, title: 'The Salt Road' });
  expect(first).toMatchObject({ number: 1, synopsis: '', detectionSource: 'imported' });
  updateChapter(first.id, { number: 5 });
  expect(createNextChapter({ title: 'Sea', synopsis: 'She sails.' }, '')).toMatchObject({ number: 6 });
});
