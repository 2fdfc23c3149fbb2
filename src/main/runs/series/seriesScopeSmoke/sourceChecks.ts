/*
 * Checks rules about series by reading the source text and the call graph, without running the
 * code that it judges. The shared helpers find routes from channels to writes, to rebuilds or to
 * the start of a task, and the checks then ask whether a pin or a rebuild lies on the way. A check
 * answers an empty text when its rule holds, otherwise the names at fault with advice. Since an
 * empty list means success, several checks first make sure that the scan found something at all.
 * The exemption tables take names out of a search, and checks of their own keep the table of
 * channels up to date.
 */
import { basename } from 'node:path';
import { SAVED_ELSEWHERE_CHANNEL, savedElsewhereNotice } from '../../../../shared/app/savedElsewhere';
import { CHANNELS, PUSHES } from '../../../../shared/types/ipc';
import type { RowOptions } from '../../../../shared/types/ipc/channel';
import { findModule, listSourceFiles, readSource } from '../../kit/sourceText';
import { goalNamed, goalsWhere, type Program, type Routes, routesTo, type Unit } from './callGraph';
import { APP_WIDE_STORES, PIN_EXEMPT } from './exemptions';

/** Each check answers what is wrong and what to do about it: nothing when it holds. */
export type SourceChecks = Record<string, (program: Program) => string>;

const EXEMPTIONS = 'runs/series/seriesScopeSmoke/exemptions.ts';
const NOT_LOOKING = 'the scan is not looking where it thinks it is';
const MAKE_SERIES_WRITE = "Give its row { write: 'series' } and register it with handleSeriesWrite";
/** The last two are `runPinnedToSeries` bound to the series of a request, for work that asks the author first. */
const PIN_CALL = /\b(runPinnedToSeries|pinWriteToEntry|runInSeriesContext|pinToSeries|pinned|runMapDoor)\(/;

/**
 * Turns a list of offenders into the answer of a check. No names give the empty text that counts
 * as a pass; ['a:b'] with 'unpinned' gives 'unpinned: a:b.' followed by the advice.
 */
const listed = (what: string, names: string[], advice: string): string =>
  names.length === 0 ? '' : `${what}: ${names.join(', ')}. ${advice}`;

/**
 * Goes by the text of the unit alone: one call of a pinning function anywhere in it is enough.
 * PIN_CALL must stay without the g flag, or test() would remember its position from one unit to
 * the next.
 */
const pins = ({ code }: Unit): boolean => PIN_CALL.test(code);

/** The plain channels among `routes`, each with the way by which it gets there. */
const plainChannelsOn = ({ registrations }: Program, routes: Routes, exempt: object = {}): string[] =>
  registrations
    .filter((channel) => !channel.isSeriesWrite && routes.has(channel) && !Object.hasOwn(exempt, channel.name))
    .map((channel) => routes.get(channel)?.join(' → ') ?? '');

/** Reads and writes that one factory hands out share its text, so only the name tells them apart. */
const isRead = ({ name }: Unit): boolean => /^(get|list|find|count)(?!Or[A-Z])([A-Z]|$)/.test(name);

/** Nothing behind these needs a pin from its caller. A rebuild is always that of the open series. */
const endsSearch = (unit: Unit): boolean => isRead(unit) || pins(unit) || unit.file.includes('/GraphRebuilder');

/**
 * Both names are goals of a single search, so a channel counts whether it gets to runAct or to
 * mirror.
 */
const routesToActs = (program: Program): Routes =>
  routesTo(program, new Map([...goalNamed(program, 'runAct'), ...goalNamed(program, 'mirror')]), endsSearch);

/**
 * A write is a unit under main/db/queries/ that can reach inForce and whose text runs a statement,
 * such as `).run(` or `).insert(`. The answer holds the routes that lead to such units.
 */
function routesToSeriesWrites(program: Program): Routes {
  // This search has no stopping rule, unlike the one at the end: here it only matters whether a
  // query uses the connection in force, not who pins it.
  const connected = routesTo(program, goalNamed(program, 'inForce'));
  const writes = (unit: Unit) =>
    unit.file.startsWith('main/db/queries/') &&
    connected.has(unit) &&
    /\.run\(|\)\s*\.(insert|update|delete)\(/.test(unit.code);
  return routesTo(program, goalsWhere(program, writes), endsSearch);
}

/** Whoever writes to the series in force after a wait, by which time the author may have opened another. */
function routesToLateWrites(program: Program): Routes {
  const writes = routesToSeriesWrites(program);
  const late: Routes = new Map();
  for (const unit of writes.keys()) {
    // The pattern takes in the line from its start, so the position is that of the line and not of
    // the word. In `const id = await save(row)` the use of save therefore counts as after the
    // wait, and so does the save in `save(row).then(…)`.
    const wait = unit.code.search(/^.*(\bawait |\.then\(|\bsetTimeout\()/m);
    // Without a wait the search gives -1, and the unit is not late whatever it writes. Otherwise
    // the first use at or after the wait that leads to a write is the one reported.
    const write = wait < 0 ? undefined : unit.uses.find((use) => use.at >= wait && writes.has(use.unit));
    if (write) late.set(unit, [unit.name, `(after a wait) ${write.unit.name}`]);
  }
  // Only a pin ends this search, not a name that sounds like a read. A late write behind a
  // function called get… still has to be pinned by somebody.
  return routesTo(program, late, pins);
}

/** What each unit that tells the page of a switch has used before it does. */
function broadcastSites({ declarations, registrations }: Program): { name: string; before: Unit[] }[] {
  // A declaration that itself calls handle or handleSeriesWrite is left out, since the
  // registrations are already looked at by themselves.
  const helpers = declarations.filter(({ code }) => !/\bhandle(SeriesWrite)?\(/.test(code));
  return [...registrations, ...helpers].flatMap(({ name, uses }) => {
    // The uses have to be in the order of the text, because what stands before the first broadcast
    // is taken as done before it. With uses [open, pushSeriesSwitched, log], `before` is [open].
    const broadcast = uses.findIndex(({ unit }) => unit.name === 'pushSeriesSwitched');
    return broadcast < 0 ? [] : [{ name, before: uses.slice(0, broadcast).map(({ unit }) => unit) }];
  });
}

/**
 * A site passes if at least one unit used before the broadcast leads to the rebuild. A rebuild
 * that comes only after the broadcast does not count, as the page would already have been told.
 */
function sitesWithout(program: Program, rebuild: string): string[] {
  const rebuilds = routesTo(program, goalNamed(program, rebuild));
  return broadcastSites(program)
    .filter(({ before }) => !before.some((unit) => rebuilds.has(unit)))
    .map(({ name }) => name);
}

export const PAGE_AND_SWITCH_CHECKS: SourceChecks = {
  '7. every per-series store registers itself in seriesScope'() {
    // A file under renderer/stores/, or one that imports zustand, counts as a store if it mentions
    // taleweft as a whole word. The name is the file name without its ending:
    // renderer/stores/typing.ts becomes 'typing', which APP_WIDE_STORES lists, so it drops out.
    const stores = listSourceFiles()
      .filter((file) => file.startsWith('renderer/'))
      .map((file) => ({ name: basename(file).replace(/\.tsx?$/, ''), code: readSource(file), file }))
      .filter(({ file, code }) => file.startsWith('renderer/stores/') || code.includes("from 'zustand'"))
      .filter(({ name, code }) => /\btaleweft\b/.test(code) && !Object.hasOwn(APP_WIDE_STORES, name));
    // With no stores there would be nobody to name, and the check would pass without having looked
    // at anything.
    if (stores.length === 0) return `scanned zero stores — ${NOT_LOOKING}`;
    return listed(
      'unregistered',
      stores.filter(({ code }) => !code.includes('registerSeriesScopedStore(')).map(({ name }) => name),
      `Call registerSeriesScopedStore with what empties it; one that holds nothing of a series goes into APP_WIDE_STORES of ${EXEMPTIONS}.`,
    );
  },

  '8. App keys the routed subtree on the series, resets once, and holds no hand-written field list'() {
    const app = findModule('renderer/App').text;
    const key = /<SeriesGuardedRoutes\s+key=\{/.test(app);
    // Splitting at the call gives one part more than there are calls, so one call makes two parts
    // and a count of 1. Both none and two fail.
    const resetCalls = app.split('resetAllSeriesScopedStores()').length - 1;
    const listGone = !/use\w+Store\.setState\(/.test(app);
    return key && resetCalls === 1 && listGone
      ? ''
      : `key=${key} resetCalls=${resetCalls} listGone=${listGone}. App gives SeriesGuardedRoutes the series as its key and calls resetAllSeriesScopedStores(); each store empties itself.`;
  },

  '9. seriesScope is a registry, not a list of stores it knows about by name': () =>
    /['/]\w+Store'/.test(findModule('stores/seriesScope').text)
      ? 'seriesScope must not name individual stores — they register themselves'
      : '',

  '10. every startTask site in ipc-handlers is pinned to its series'(program) {
    const starts = routesTo(program, goalNamed(program, 'startTask'));
    // Routes to runInSeriesContext itself, so a channel passes whichever wrapper takes it there.
    const pinning = routesTo(
      program,
      goalsWhere(program, ({ name }) => name === 'runInSeriesContext'),
    );
    // Keeps the route to startTask with each unit, so that the message can show the way and not
    // just the channel.
    const unpinned = new Map([...starts].filter(([unit]) => !pinning.has(unit)));
    return listed(
      'unpinned run site(s)',
      plainChannelsOn(program, unpinned),
      "Run the task's work inside runPinnedToSeries.",
    );
  },

  '11. every site that broadcasts series:switched rebuilds the knowledge graph FIRST'(program) {
    if (broadcastSites(program).length === 0) return `found zero broadcast sites — ${NOT_LOOKING}`;
    // A second net by text: a file in main/ that spells out the event may send it without
    // pushSeriesSwitched, and the call graph would not show that. Only frame.ts may contain it.
    const senders = listSourceFiles().filter(
      (file) => file.startsWith('main/') && readSource(file).includes("'series:switched'"),
    );
    return listed(
      'broadcast site(s) with no preceding rebuild',
      [...sitesWithout(program, 'fillGraph'), ...senders.filter((file) => file !== 'main/ipc-handlers/frame.ts')],
      'Open the series with switchSeries, which rebuilds, and then call pushSeriesSwitched.',
    );
  },

  '12. …and it is the RESETTING rebuild, never the additive one': (program) =>
    listed(
      'site(s) using the additive rebuild',
      sitesWithout(program, 'rebuildGraphReplacingAll'),
      'Only rebuildGraphForSeriesSwitch takes the earlier series out of the graph.',
    ),
};

export const CHANNEL_CHECKS: SourceChecks = {
  '20. no series-write channel is registered through raw handle': (program) =>
    listed('unpinned', plainChannelsOn(program, routesToActs(program), PIN_EXEMPT), `${MAKE_SERIES_WRITE}.`),

  '21. every series-write channel is registered through handleSeriesWrite'({ registrations }) {
    const rows: [string, { options: RowOptions }][] = Object.entries(CHANNELS);
    // A channel that was not seen gives undefined, which equals neither true nor false. It is
    // therefore listed as well, whatever its row says.
    const seen = new Map(registrations.map(({ name, isSeriesWrite }) => [name, isSeriesWrite]));
    return listed(
      'not registered as their rows say',
      rows.filter(([name, { options }]) => seen.get(name) !== (options.write === 'series')).map(([name]) => name),
      "Write handle('…' or handleSeriesWrite('…' with the name spelled out, or these checks can't see the channel.",
    );
  },

  '22. the saved-elsewhere channel is in the preload allowlist': () =>
    Object.hasOwn(PUSHES, SAVED_ELSEWHERE_CHANNEL) && readSource('preload/index.ts').includes('(PUSHES')
      ? ''
      : `The bridge lets the page hear the contract's PUSHES, and ${SAVED_ELSEWHERE_CHANNEL} has to be one.`,

  '23. the notice names the book and does not blame the author'() {
    const { title, message } = savedElsewhereNotice('Book Of A');
    // Whole words only, and in either case. Both the title and the message must name the book and
    // be free of these.
    const blames = /\b(error|failed|failure|invalid|wrong|warning|problem|unable)\b/i;
    return [title, message].every((text) => text.includes('Book Of A') && !blames.test(text))
      ? ''
      : `title=${JSON.stringify(title)} message=${JSON.stringify(message)}`;
  },

  '24. the dual-write service list is DERIVED and reaches draftGraph and roleRefGraph'(program) {
    // The counterpart to check 20, which would also pass if the search found no routes. Here two
    // services must be among the units that channels use directly and that lead to an act.
    const acts = routesToActs(program);
    const used = program.registrations
      .flatMap(({ uses }) => uses.map(({ unit }) => unit))
      .filter((unit) => acts.has(unit));
    const missed = ['draftGraph', 'roleRefGraph'].filter(
      (service) => !used.some(({ file }) => file.includes(`/${service}`)),
    );
    return listed('no channel was seen to write through', missed, `So ${NOT_LOOKING}: see callGraph.ts.`);
  },

  '25. a read through a dual-write service is not counted as a write'(program) {
    // Guards against the opposite mistake: if the search did not stop at reads, this channel would
    // turn up among the writers.
    const writers = [...routesToActs(program).keys(), ...routesToSeriesWrites(program).keys()];
    return writers.some(({ name }) => name === 'writing:getCharacterKnowledge')
      ? 'writeSet includes getCharacterKnowledge=true'
      : '';
  },

  '26. every post-await writer is pinned or exempt with a reason'(program) {
    const late = routesToLateWrites(program);
    // Exempt channels count here too, as this only asks whether the search finds late writers at
    // all.
    if (!program.registrations.some((channel) => late.has(channel)))
      return `found zero post-await writers — ${NOT_LOOKING}`;
    return listed(
      'neither pinned nor exempt',
      plainChannelsOn(program, late, PIN_EXEMPT),
      `${MAKE_SERIES_WRITE}; after a dialog, use pinWriteToEntry as images:stage does; or give the reason in PIN_EXEMPT of ${EXEMPTIONS}.`,
    );
  },

  '27. every PIN_EXEMPT entry carries a reason': () =>
    listed(
      'reasonless',
      Object.entries(PIN_EXEMPT).flatMap(([name, reason]) => (reason.trim().length < 20 ? [name] : [])),
      'Say in a sentence why no write can reach another series.',
    ),

  '28. every PIN_EXEMPT entry names a live registration': ({ registrations }) =>
    listed(
      'dead entries',
      Object.keys(PIN_EXEMPT).filter(
        (exempt) => !registrations.some(({ name, isSeriesWrite }) => name === exempt && !isSeriesWrite),
      ),
      `Remove them from ${EXEMPTIONS}.`,
    ),

  '29. images:stage pins the write and leaves the dialog outside it'({ registrations }) {
    const channel = registrations.find(({ name }) => name === 'images:stage');
    if (!channel) return 'images:stage registration not found';
    const dialog = channel.code.indexOf('chooseFiles(');
    const pin = channel.code.search(PIN_CALL);
    // Accepts stageImageFile itself or a unit that uses it directly, so the channel may stage
    // through one helper.
    const stages = ({ name, uses }: Unit) =>
      name === 'stageImageFile' || uses.some(({ unit }) => unit.name === 'stageImageFile');
    // A missing part has the position -1, and the comparisons below then fail by themselves.
    // Dialog 40, pin 120 and write 150 pass; without a pin, 40 < -1 is false.
    const write = channel.uses.find(({ unit }) => stages(unit))?.at ?? -1;
    return !channel.isSeriesWrite && dialog >= 0 && dialog < pin && pin < write
      ? ''
      : `chooseFiles@${dialog} pin@${pin} stageImageFile@${write}. Ask first, then pin, then stage: no connection is held while the author browses.`;
  },
};
