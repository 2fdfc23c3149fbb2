import { randomUUID } from 'node:crypto';
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { listCharacterNames } from '../../src/main/db/queries/records/characters/characterProfiles';
import { withGraph } from '../../src/main/runs/kit/graph';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { notedWrite } from '../../src/main/services/history/notedWrites';
import { listDeletedRecords } from '../../src/main/services/history/readHistory';
import { saveCharacterEdits } from '../../src/main/services/records/characters/characterEdits';
import { show, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { medianMs } from '../kit/timing';

const SAVES = 50_000;

/** Ends the History of every tenth record with its delete, as after years of work. */
function fillHistory(names: string[]): void {
  const raw = getRawDatabase();
  const insert = raw.prepare(
    `INSERT INTO record_saves (id, subject_kind, subject_ref, snapshot, source, saved_at, act)
     VALUES (?, 'character', ?, ?, 'yours', '2026-01-01T00:00:00.000Z', ?)`,
  );
  const snapshot = JSON.stringify({ name: 'Somebody', psychology: 'calm and '.repeat(300), images: [] });
  inTransaction(() => {
    for (let at = 0; at < SAVES; at += 1) {
      insert.run(randomUUID(), `${names[at % names.length]} once`, snapshot, at % 10 === 0 ? 'deleted' : null);
    }
  });
}

/** Saving with History, and reading it, in a long series. */
export const measure = (): Promise<void> =>
  withTemporaryFolder((folder) =>
    withGraph(async (graph) => {
      const series = join(folder, 'taleweft.db');
      copyFileSync(longSeries(), series);
      initDatabase(series);
      const names = listCharacterNames();
      fillHistory(names);
      const raw = getRawDatabase();

      const update = raw.prepare('UPDATE character_profiles SET build = ? WHERE name = ?');
      const bareSave = await medianMs(200, (at) => update.run(`lean ${at}`, names[at]));
      const save = (at: number, role: string) => saveCharacterEdits(graph, names[at] as string, { role });
      show(within(50, "an editor's first Save"), await medianMs(200, (at) => save(at, 'a pilot')), bareSave);
      show(within(50, "an editor's next Save"), await medianMs(200, (at) => save(at, 'a smuggler')), bareSave);

      const readAll = () => raw.prepare('SELECT * FROM character_profiles').all();
      show(
        'an act on nothing',
        await medianMs(9, () => notedWrite('canon', () => undefined)),
        await medianMs(9, readAll),
      );

      const notes = raw.prepare("SELECT * FROM record_saves WHERE act = 'deleted'");
      show('the Deleted list', await medianMs(9, listDeletedRecords), await medianMs(9, () => notes.all()));
      closeDatabase();
    }),
  );
