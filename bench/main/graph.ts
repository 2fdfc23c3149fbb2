import { randomUUID } from 'node:crypto';
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, getRawDatabase, initDatabase, inTransaction } from '../../src/main/db/database';
import { listCharacterProfiles } from '../../src/main/db/queries/records/characters/characterProfiles';
import { withGraph } from '../../src/main/runs/kit/graph';
import { withTemporaryFolder } from '../../src/main/runs/kit/series';
import { assembleGraph } from '../../src/main/services/knowledge/graphAssembly';
import { assembleKinshipQuery } from '../../src/main/services/knowledge/kinshipQuery';
import { updateCharacter } from '../../src/main/services/records/characters/characters';
import { rebuildGraphReplacingAll } from '../../src/main/services/series/GraphRebuilder';
import { prepareBareFill } from '../kit/bareGraph';
import { show, showHold, within } from '../kit/figures';
import { longSeries } from '../kit/longSeries';
import { longestHoldMs, medianMs } from '../kit/timing';

const EVENTS = 5_000;
/** What the bare work of these figures is done by. */
const ENGINE = 'bare engine';

/** Gives the series its events, each with four people in one place. */
function writeEvents(names: string[]): void {
  const raw = getRawDatabase();
  const places = raw.prepare<[], string>('SELECT name FROM location_profiles').pluck().all();
  const event = raw.prepare('INSERT INTO story_events (id, seq_index) VALUES (?, ?)');
  const participant = raw.prepare(
    'INSERT INTO event_participants (id, event_id, entity_kind, entity_ref) VALUES (?, ?, ?, ?)',
  );
  inTransaction(() => {
    for (let at = 0; at < EVENTS; at += 1) {
      event.run(`event ${at}`, at);
      participant.run(`${at} place`, `event ${at}`, 'location', places[at % places.length]);
      for (const other of [0, 13, 26, 39]) {
        participant.run(`${at} ${other}`, `event ${at}`, 'character', names[(at * 7 + other) % names.length]);
      }
    }
  });
}

const ASSEMBLED = ['character_profiles', 'character_relationships', 'location_profiles', 'event_participants'];

/** The least that SQLite needs to hand over the rows of which the graph is assembled. */
const readBare = (): void => {
  for (const table of ASSEMBLED) getRawDatabase().prepare(`SELECT * FROM ${table}`).raw().all();
};

/** The graph of a long series: filling it, saving into it, and asking it. */
export const measure = (): Promise<void> =>
  withTemporaryFolder(async (folder) => {
    const series = join(folder, 'taleweft.db');
    copyFileSync(longSeries(), series);
    initDatabase(series);
    const people = listCharacterProfiles();
    const fillBare = prepareBareFill();
    const changed = (at: number) => ({ name: people[at]?.name as string, role: `pilot ${at}` });

    await withGraph((bare) =>
      withGraph(async (graph) => {
        const bareMs = await medianMs(1, () => fillBare(bare));
        show(
          within(3000, 'rebuilding the whole graph'),
          await medianMs(3, () => rebuildGraphReplacingAll(graph)),
          bareMs,
          ENGINE,
        );
        showHold(await longestHoldMs(() => rebuildGraphReplacingAll(graph)));
        writeEvents(people.map(({ name }) => name));
        // The graph is kept until something is written.
        const touch = getRawDatabase().prepare("UPDATE story_events SET title = ? WHERE id = 'event 0'");
        const assemble = () => touch.run(randomUUID()) && assembleGraph();
        show('assembling it for the page', await medianMs(5, assemble), await medianMs(5, readBare));
        showHold(await longestHoldMs(assemble));
        show(
          'saving a character',
          await medianMs(200, (at) => updateCharacter(graph, changed(at).name, changed(at), 'tool')),
          await medianMs(200, (at) => bare.query('MATCH (c:Character {name: $name}) SET c.role = $role', changed(at))),
          ENGINE,
        );
        const allRows = getRawDatabase().prepare('SELECT * FROM character_profiles');
        show(
          'listing all characters',
          await medianMs(9, listCharacterProfiles),
          await medianMs(9, () => allRows.all()),
        );
        const tie = { types: [], category: null, followImplied: false, where: null };
        const question = { start: null, startTie: null, steps: [tie, tie, tie], maxPaths: 0 };
        show('asking for kin in three steps', await medianMs(5, () => assembleKinshipQuery(question)));
      }),
    );
    closeDatabase();
  });
