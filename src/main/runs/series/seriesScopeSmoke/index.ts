/*
 * Checks on two temporary databases, A and B, that a job writes to the series it began in even
 * when another one is opened meanwhile. The checks share one piece of state, the open database:
 * opening A and then B sets it, and after that the helpers and the jobs move it, so the order of
 * the calls matters. The direct checks run first, then the first group of source checks, then the
 * graph and the saves through the request frame, and last the second group of source checks.
 * Results go to the recorder, and a failed check does not stop those after it.
 */
import { basename, join } from 'node:path';
import type { DesktopWindow } from '../../../../../desktop';
import { SAVED_ELSEWHERE_CHANNEL } from '../../../../shared/app/savedElsewhere';
import {
  closeDatabase,
  currentDatabasePath,
  getDatabase,
  runInSeriesContext,
  switchDatabase,
} from '../../../db/database';
import { getCharacterProfile, upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { answer, bindHandlerContext, handleSeriesWrite } from '../../../ipc-handlers/frame';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { rebuildGraphForSeriesSwitch, rebuildGraphFromSqlite } from '../../../services/series/GraphRebuilder';
import { withGraph } from '../../kit/graph';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryFolder } from '../../kit/series';
import { hasSourceTree } from '../../kit/sourceText';
import { type Program, readProgram } from './callGraph';
import { CHANNEL_CHECKS, PAGE_AND_SWITCH_CHECKS, type SourceChecks } from './sourceChecks';

/** The paths of the two series. */
type Pair = { a: string; b: string };

/**
 * Writes to the series in force: that of the context inside runInSeriesContext, otherwise the open
 * one. The checks use it in both ways.
 */
const write = (name: string) => upsertCharacterProfile({ name });

/**
 * Opens dbPath in order to look and leaves it open, so the last call to this decides which series
 * the next step starts in.
 */
function holds(dbPath: string, name: string): boolean {
  switchDatabase(dbPath);
  return getCharacterProfile(name) !== null;
}

/**
 * Needs B to be open on entry. Were A open, check 1 would pass even if the context had no effect.
 */
async function checkContexts({ ok }: Recorder, { a, b }: Pair): Promise<void> {
  await runInSeriesContext(a, () => write('Context Writer'));
  // B is looked at first and A second, which leaves A open for the next run. That run can then
  // begin in A and switch away from it.
  const [absentFromOpenB, inA] = [!holds(b, 'Context Writer'), holds(a, 'Context Writer')];
  ok(
    '1. a job writes to its CONTEXT’s database, not the one that happens to be open',
    inA && absentFromOpenB,
    `inA=${inA} absentFromOpenB=${absentFromOpenB}`,
  );

  await runInSeriesContext(a, async () => {
    write('Before The Switch');
    switchDatabase(b);
    // Gives up the turn, so that the second write runs in a continuation. A context that held only
    // for the synchronous part of the job would lose that row to B.
    await Promise.resolve();
    write('After The Switch');
  });
  const both = ['Before The Switch', 'After The Switch'];
  ok(
    '2. a series switch MID-RUN does not redirect the run — both rows landed in A',
    both.every((name) => holds(a, name)),
  );
  // Looking into B also leaves B open, so the closeDatabase() of the next check closes the
  // connection of B while the job runs in A.
  ok('3. …and NOTHING from that run leaked into the series switched TO', !both.some((name) => holds(b, name)));

  const survivor = await runInSeriesContext(a, () => {
    closeDatabase();
    write('Survivor');
    return getCharacterProfile('Survivor');
  });
  ok('4. the run’s own connection survives closeDatabase() on the singleton', survivor !== null);

  // The singleton was closed in check 4 and has to be opened again. In the condition below, holds
  // comes last because it calls switchDatabase itself, and the comparison with `opened` must come
  // before that.
  const opened = switchDatabase(b);
  ok(
    '5. outside a context, getDatabase()/currentDatabasePath() are the singleton, unchanged',
    currentDatabasePath() === b && getDatabase() === opened && !holds(b, 'Survivor'),
    `currentDatabasePath()=${currentDatabasePath()}`,
  );
  // B is open here and there is no context, so the row lands in B whatever its name says.
  write('Belongs To A');
  ok(
    '6. a name-keyed upsert lands in whatever series is OPEN — the hazard the renderer fix contains',
    holds(b, 'Belongs To A'),
  );
}

/**
 * The character exists in A only. If the graph still has it after the switch to B, it can only be
 * left over from the rebuild for A.
 */
async function checkGraph({ ok }: Recorder, { a, b }: Pair, graph: GraphClient): Promise<void> {
  const people = async () => (await graph.query('MATCH (c:Character) RETURN c.name AS name')).map(({ name }) => name);
  switchDatabase(a);
  write('Only In Series A');
  await rebuildGraphFromSqlite(graph);
  // Shows that the character did reach the graph. Without this, a graph that was never filled
  // would pass the check.
  const seeded = (await people()).includes('Only In Series A');
  switchDatabase(b);
  await rebuildGraphForSeriesSwitch(graph);
  const now = await people();
  const stillPresent = now.includes('Only In Series A');
  ok(
    '13. after a switch the GRAPH holds no character from the previous series',
    seeded && !stillPresent,
    `seededIntoGraph=${seeded} stillPresentAfterSwitch=${stillPresent} (${now.length} node(s) now)`,
  );
}

/** Answers a function that sends a save through the request frame, as a page does that shows the series `shown`. */
function connectPage(graphClient: GraphClient) {
  // Any row with `write: 'series'` would do: in this process no channel has its real handler.
  const channel = 'writing:deleteDraft';
  // The handler is registered once, so each save puts its own job here for the handler to call.
  // The saves must therefore run one after the other.
  let work = (): unknown => undefined;
  handleSeriesWrite(channel, async () => {
    await Promise.resolve();
    work();
  });

  return async (shown: string, job: () => unknown) => {
    const told: unknown[] = [];
    const window: Partial<DesktopWindow> = {
      send: (event, seriesName) => void (event === SAVED_ELSEWHERE_CHANNEL && told.push(seriesName)),
      onDocument: () => () => {},
    };
    // The shown series has to be open before the request goes in, because that is the moment at
    // which the pin is taken.
    switchDatabase(shown);
    bindHandlerContext({ window: window as DesktopWindow, graphClient, userDataFolder: '' });
    work = job;
    // allSettled turns a rejection into a status, so a save that throws still gives back what the
    // page was told. Check 19 needs both.
    const [{ status }] = await Promise.allSettled([answer({ channel, args: [], mark: 0 })]);
    return { told, rejected: status === 'rejected', fired: `fired ${told.length}× ${JSON.stringify(told)}` };
  };
}

async function checkPinnedWrites({ ok }: Recorder, { a, b }: Pair, graph: GraphClient): Promise<void> {
  const save = connectPage(graph);
  const switchAndWrite = (dbPath: string, name: string) => () => {
    switchDatabase(dbPath);
    write(name);
  };

  // The request enters with A open, and its job opens B before it writes. The row must be in A all
  // the same.
  await save(a, switchAndWrite(b, 'Saved Mid Switch'));
  const [inA, inB] = [holds(a, 'Saved Mid Switch'), holds(b, 'Saved Mid Switch')];
  ok(
    '14. an editor save that outlives a series switch lands in the series it was composed against',
    inA,
    `landedIn=${inB ? 'B — THE OTHER BOOK' : 'neither'}`,
  );
  ok(
    '15. …and nothing from that save reached the book switched TO',
    !inB,
    `presentInB=${inB} — a name-keyed upsert here overwrites another book's character`,
  );

  // Without a registry a series goes by the name of its file.
  const moved = await save(a, () => switchDatabase(b));
  // The joined text equals the file name of A only if there was exactly one notice: none gives an
  // empty text, and two give the name twice with a comma between.
  ok(
    '16. the author is told, once, and told WHICH book the save reached',
    moved.told.join() === basename(a),
    moved.fired,
  );
  const stayed = await save(a, () => write('No Switch Happened'));
  ok(
    '17. …and NOTHING is said when the author never switched — the control',
    stayed.told.length === 0 && !stayed.rejected,
    `${stayed.fired} on a save with no switch`,
  );

  // The saves before this one all entered with A open. Swapping the two shows that the pin is
  // taken anew for each request and not kept from the first.
  await save(b, switchAndWrite(a, 'Composed In B'));
  const strayed = holds(a, 'Composed In B');
  ok(
    '18. the pin is read ON ENTRY, so a save composed in the OTHER book lands there',
    holds(b, 'Composed In B') && !strayed,
    `landedIn=${strayed ? 'A — the book captured at boot' : 'neither'}`,
  );

  // The switch comes before the throw, so a notice is due although the job fails.
  const { told, rejected } = await save(a, () => {
    switchDatabase(b);
    throw new Error('save failed after the switch');
  });
  ok(
    '19. a save that THREW after the switch still reports, and still rejects',
    told.length === 1 && rejected,
    `told=${told.length}× rejected=${rejected}`,
  );
}

/**
 * A check answers an empty text when it holds, and any other text becomes the detail of the
 * failure. Without a program every check given here fails, so a run with no sources can't pass
 * unnoticed.
 */
function checkSources({ ok }: Recorder, checks: SourceChecks, program: Program | null): void {
  for (const [label, check] of Object.entries(checks)) {
    const wrong = program ? check(program) : 'unreadable (this gate must run from the repo root): src';
    ok(label, wrong === '', wrong);
  }
}

export function runSeriesScopeSmoke(): Promise<number> {
  const banner = 'SERIES_SCOPE smoke — the app never reads or writes the wrong series — 29b-02';
  return selfCheck({ name: 'SERIES_SCOPE', banner }, (recorder) =>
    withTemporaryFolder(async (folder) => {
      const pathOf = (letter: string) => join(folder, `taleweft-scope-${letter}-${process.pid}.db`);
      const pair = { a: pathOf('A'), b: pathOf('B') };
      console.log(`  temp databases (NOT the author's): ${pair.a} · ${pair.b}`);
      try {
        switchDatabase(pair.a);
        // B is opened last because check 1 needs it to be the open series.
        switchDatabase(pair.b);
        await checkContexts(recorder, pair);
        // Read once and used for both groups of source checks.
        const program = hasSourceTree() ? readProgram() : null;
        checkSources(recorder, PAGE_AND_SWITCH_CHECKS, program);
        await withGraph(async (graph) => {
          await checkGraph(recorder, pair, graph);
          await checkPinnedWrites(recorder, pair, graph);
        });
        checkSources(recorder, CHANNEL_CHECKS, program);
      } finally {
        // Runs after a failure too, and before control goes back to withTemporaryFolder, so the
        // singleton no longer has a file of that folder open.
        closeDatabase();
      }
    }),
  );
}
