/*
 * Checks the navigation rail from two sides: the table of entries and groups as data, and the text
 * of the Sidebar for signs that it draws from that table and from nothing else. The arguments of
 * its `navigate` calls are collected once and serve both the check for stray routes and the one
 * for badges. The rules of the table itself, with the counts that a closed group shows, are tested
 * separately in `checkTable`.
 */
import {
  entriesInGroup,
  NAV_ENTRIES,
  NAV_GROUPS,
  NAV_INDENT_REM,
  NAV_MAX_DEPTH,
  navIndentRem,
  rollUpBadge,
  unassignedEntries,
} from '../../../../shared/types/app/navChrome';
import type { Recorder } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { allHold, areDistinct, isFilled } from './conditions';

const ROUTES = NAV_ENTRIES.map(({ route }) => route);

export function checkRail(recorder: Recorder): void {
  const rail = findModule('Sidebar').text;
  // An argument is taken up to the first closing parenthesis, so one that contains a call of its
  // own would be cut short there.
  const targets = [...rail.matchAll(/navigate\(([^)]*)\)/g)].map(([, target = '']) => target);
  // A route counts when its slash directly follows a quote. `navigate('/settings')` gives
  // `/settings`, the one exception allowed, while `navigate(entry.route)` gives nothing here and
  // is judged below.
  const unlisted = targets
    .flatMap((target) => target.match(/(?<=['"`])\/[^'"`]*/g) ?? [])
    .filter((route) => route !== '/settings' && !ROUTES.includes(route));
  const ofEntries = targets.filter((target) => target.includes('entry.'));
  // An entry's target must use `entry.route` and hold no quoted path. The test of the length is
  // needed because `every` is true of an empty list.
  allHold(recorder, '49. the rail is drawn from its table, and leads nowhere else but to the settings', {
    [`no route beside the table [${unlisted.join(', ')}]`]: unlisted.length === 0,
    'an entry leads to its own route':
      ofEntries.length > 0 && ofEntries.every((target) => target.includes('entry.route') && !/['"`]\//.test(target)),
    'what is always visible comes from the table': rail.includes('alwaysVisible'),
    'the groups come from the table': rail.includes('entriesInGroup('),
  });

  checkTable(recorder);

  allHold(recorder, '52. a group is a button that opens, in one scrolling region, and its state is not stored', {
    'it says whether it is open': rail.includes('aria-expanded'),
    'groups are mapped': rail.includes('NAV_GROUPS.map('),
    'the area above them comes from the table': rail.includes('unassignedEntries()'),
    'one region scrolls': rail.match(/overflow-y-auto/g)?.length === 1,
    'nothing is stored': !/registry_meta|localStorage|persist\(/.test(rail),
  });

  // Depths outside the table are held at its ends: -1 gives 0, and 99 gives the same as 2. NaN
  // must still give a finite number, or the style would read `NaNrem`.
  allHold(recorder, '53. nesting shows by an indent that grows with the text, and by a rule', {
    'each step goes further in': NAV_INDENT_REM.every((rem, depth) => depth === 0 || rem > navIndentRem(depth - 1)),
    'the top has none': navIndentRem(0) === 0 && navIndentRem(-1) === 0,
    'it ends at depth 2': NAV_MAX_DEPTH === 2 && navIndentRem(99) === navIndentRem(NAV_MAX_DEPTH),
    'no depth breaks it': Number.isFinite(navIndentRem(Number.NaN)),
    'it is written in rem': /navIndentRem\([^)]*\)\}rem/.test(rail),
    'a rule stands at the left': /\bborder-l\b/.test(rail),
  });

  // Both parts must stand in the same `navigate` argument. Since check 49 also demands
  // `entry.route` there, a badge at zero has the ordinary route to fall back on.
  recorder.ok(
    '75. a lit badge leads to its own work',
    ofEntries.some((target) => target.includes('entry.badgeRoute') && target.includes('count > 0')),
    'Sidebar must prefer badgeRoute when the count is lit',
  );
}

function checkTable(recorder: Recorder): void {
  const groupIds = NAV_GROUPS.map(({ id }) => id);
  const drawn = [...groupIds.flatMap(entriesInGroup), ...unassignedEntries()];
  // The length alone would miss an entry that is drawn twice while another is left out, so the
  // drawn entries must be distinct as well.
  allHold(recorder, '50. every entry of the table is drawn exactly once', {
    'all have a label': [...NAV_ENTRIES, ...NAV_GROUPS].every(({ label }) => isFilled(label)),
    'routes are distinct': areDistinct(ROUTES),
    'groups are distinct': areDistinct(groupIds),
    'no group is empty': groupIds.every((id) => entriesInGroup(id).length > 0),
    'every group named exists': NAV_ENTRIES.every(({ group }) => group === null || groupIds.includes(group)),
    'area and groups hold each once': drawn.length === NAV_ENTRIES.length && areDistinct(drawn),
  });

  // The ingest group must add up 7 + 3 + 2 = 12 and leave the 5 to the map.
  const lit = { pendingIdentity: 7, citationCount: 3, retconCount: 2, unplacedCount: 5 };
  const quiet = { pendingIdentity: 0, citationCount: 0, retconCount: 0, unplacedCount: 0 };
  const counting = groupIds.filter((id) => entriesInGroup(id).some(({ badge }) => badge));
  // Having no badge is null and not 0. The lit groups are compared with the counting ones in both
  // directions, so a group without badges that lights up fails too. An absent count adds nothing:
  // with 4 alone the sum is 4, not NaN.
  allHold(recorder, '51. a closed group shows what waits inside it, and nothing else', {
    'two groups count': counting.length >= 2,
    'exactly those are lit': groupIds.every((id) => (rollUpBadge(id, lit) !== null) === counting.includes(id)),
    'nothing waiting shows nothing': counting.every((id) => rollUpBadge(id, quiet) === null),
    'groups keep their own counts': rollUpBadge('ingest', lit) === 12 && rollUpBadge('map', lit) === 5,
    'an unknown count is none': rollUpBadge('ingest', {}) === null,
    'the known ones add up': rollUpBadge('ingest', { pendingIdentity: 4 }) === 4,
  });
}
