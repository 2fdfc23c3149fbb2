/*
 * Checks the limits on long control values and on panel widths, the storage of chosen widths, and
 * the sources of the panels that can be resized. The rule functions are called with values at and
 * beyond their limits, stored widths make a round trip through the settings, and the modules are
 * searched as text. `checkStoredWidths` must find no width stored before it and leaves its own
 * behind, so a check that expects defaults from the settings has to run earlier.
 */
import { CONTROL_MAX_REM, controlDisplay, NARROW_CONTROL_MAX_REM } from '../../../../shared/app/controlDisplay';
import {
  CANVAS_FLOOR_REM,
  coercePanelWidth,
  defaultPanelWidths,
  isAtDefaultWidths,
  NARROW_FLOOR_REM,
  narrowPanelWidth,
  PANEL_IDS,
  PANEL_WIDTHS,
  type PanelId,
  type PanelWidthSpec,
  resolvePanelWidth,
} from '../../../../shared/app/panelWidths';
import { setSetting } from '../../../db/queries/app/settings';
import {
  panelWidthMetaKey,
  resolvePanelWidths,
  setPanelWidth,
  textScaleMetaKey,
  themeMetaKey,
} from '../../../services/app/appearance';
import type { Recorder } from '../../kit/selfCheck';
import { findModule, listSourceFiles, readSource } from '../../kit/sourceText';
import { allHold, areDistinct, isFilled } from './conditions';

/**
 * Some of these look like numbers to a careless conversion: `Number` makes 0 of null, the empty
 * string and the empty array, and `parseFloat` reads `12abc` as 12.
 */
const CORRUPT_WIDTHS = [undefined, null, '', 'abc', 0, -5, 9999, Number.NaN, {}, [], '12abc'];
/** The modules that draw a panel with a handle. */
const RESIZED = ['Sidebar', 'GraphAuditPanel', 'GraphSidePanel', 'MapColumn'];

const everyPanel = (holds: (spec: PanelWidthSpec, panel: PanelId) => boolean): boolean =>
  PANEL_IDS.every((panel) => holds(PANEL_WIDTHS[panel], panel));

export function checkCappedValues(recorder: Recorder): void {
  const long = 'a'.repeat(33);
  const [capped, whole] = [controlDisplay(long, CONTROL_MAX_REM, false), controlDisplay(long, CONTROL_MAX_REM, true)];
  const expands = (length: number, rem: number) => controlDisplay('a'.repeat(length), rem, false).mayExpand;
  // The limits tried here lie at two characters for each rem: 32 fit into 16 rem and 28 into 14,
  // so 33 and 29 are the first that may expand. A cap that is zero, negative or not finite counts
  // as no cap, which is null.
  allHold(recorder, '48. a long value is cut at its cap, and can be shown whole', {
    'it is capped': capped.maxRem === 16 && controlDisplay(long, NARROW_CONTROL_MAX_REM, false).maxRem === 14,
    'expanded it is not': whole.maxRem === null,
    'its text is kept': capped.full === long && whole.full === long,
    'only one that is too long expands': expands(33, 16) && !expands(32, 16) && expands(29, 14) && !expands(28, 14),
    'a bad cap is none': [0, -1, Number.NaN, Infinity].every((rem) => controlDisplay(long, rem, false).maxRem === null),
  });
}

export function checkPanelWidths(recorder: Recorder): void {
  checkRules(recorder);
  checkStoredWidths(recorder);
  checkSources(recorder);
  allHold(recorder, '64. the settings can tell whether there is anything to reset', {
    'the defaults are the table': everyPanel(({ defaultRem }, panel) => defaultPanelWidths()[panel] === defaultRem),
    'they count as such': isAtDefaultWidths(defaultPanelWidths()),
    'a wider menu does not': !isAtDefaultWidths({ ...defaultPanelWidths(), nav: 24 }),
  });
}

function checkRules(recorder: Recorder): void {
  const { ok } = recorder;
  // The comparisons are strict because a default that sits on a limit could be dragged in one
  // direction only.
  allHold(recorder, '54. every panel can be made narrower and wider', {
    'its default lies between its limits': everyPanel(
      (spec) => spec.minRem < spec.defaultRem && spec.defaultRem < spec.maxRem,
    ),
    'it has a label and a variable': everyPanel(
      ({ label, cssVar }) => isFilled(label) && cssVar.startsWith('--tl-panel-'),
    ),
    'the floors are widths': [CANVAS_FLOOR_REM, NARROW_FLOOR_REM].every((rem) => Number.isFinite(rem) && rem > 0),
  });

  const { nav, graphInspector, graphAudit } = defaultPanelWidths();
  const defaults = [nav, graphInspector, graphAudit].join('/');
  // The numbers are written out so that a changed default in the table shows up here. It would
  // alter the window of everyone who has never dragged a panel.
  ok('55. a fresh installation has the widths it always had', defaults === '16/20/18', defaults);

  const outside = PANEL_IDS.flatMap((panel) =>
    CORRUPT_WIDTHS.filter((raw) => {
      const rem = coercePanelWidth(raw, panel);
      // Negating the whole range test catches NaN, for which both comparisons are false. Asking
      // whether it is below the minimum or above the maximum would let NaN through.
      return !(rem >= PANEL_WIDTHS[panel].minRem && rem <= PANEL_WIDTHS[panel].maxRem);
    }).map((raw) => `${panel}:${raw}`),
  );
  ok('56. no stored value gives a width that a panel cannot have', outside.length === 0, outside);

  // The room is the third argument and can only lower a width: 30 with room for 22 gives 22, and
  // 22 with room for 30 stays 22. With 9999 for both, the panel's own maximum of 40 decides.
  allHold(recorder, '57. a drag never eats the drawing beside the panel', {
    'it stops at the room left': resolvePanelWidth(30, 'graphInspector', 22) === 22,
    'one that fits is left alone': resolvePanelWidth(22, 'graphInspector', 30) === 22,
    'room never lifts the maximum': resolvePanelWidth(9999, 'graphInspector', 9999) === 40,
  });
  // The minimum outranks the room. Taking the smaller of width and room alone would give 0, or
  // even -50, and the panel would be gone.
  ok(
    '58. a window too small for a panel holds it at its minimum',
    everyPanel(({ minRem }, panel) => [0, -50].every((room) => resolvePanelWidth(20, panel, room) === minRem)),
  );
  const auditPanel = findModule('GraphAuditPanel').text;
  // 30 and 24 are halved to 15 and 12. Half of 12 would be 6, so the floor of 9 takes over, and 18
  // lands on it exactly. The second condition makes sure that the floor never makes the narrow
  // panel wider than the wide one.
  allHold(recorder, '59. the narrow audit panel is half as wide, but never too narrow to read', {
    'half, down to the floor': [30, 24, 12, 18].map(narrowPanelWidth).join() === '15,12,9,9',
    'never wider than the wide one': [10, 12, 18, 24, 36].every(
      (rem) => narrowPanelWidth(rem) <= coercePanelWidth(rem, 'graphAudit'),
    ),
    'the panel follows the rule': auditPanel.includes('narrowPanelWidth('),
    'it has no width of its own': !/width: ['"`][\d.]+rem|\bw-(36|72)\b/.test(auditPanel),
  });
}

function checkStoredWidths(recorder: Recorder): void {
  // The text scale and the theme are included because a shared key would let a dragged panel
  // overwrite one of them.
  const keys = [...PANEL_IDS.map(panelWidthMetaKey), textScaleMetaKey(), themeMetaKey()];
  recorder.ok('60. every width is stored under a key of its own', areDistinct(keys), keys.join());

  // Read before anything is written, since the three writes below would spoil the view of a fresh
  // start.
  const fresh = resolvePanelWidths();
  setPanelWidth('nav', 24);
  setPanelWidth('graphAudit', 9999);
  // Written past `setPanelWidth`, so that the broken text really reaches the settings and the
  // reading side has to deal with it.
  setSetting(panelWidthMetaKey('graphInspector'), 'not-a-width');
  const stored = resolvePanelWidths();
  allHold(recorder, '61. a chosen width is kept, and a broken one is never in the way', {
    'it begins at the defaults': isAtDefaultWidths(fresh),
    'a width is kept': stored.nav === 24,
    'one too wide is clamped': stored.graphAudit === 36,
    'a broken one gives the default': stored.graphInspector === 20,
  });
}

function checkSources(recorder: Recorder): void {
  const rules = findModule('panelWidths').text;
  allHold(recorder, '62. the rules of the widths are pure, and know only rem', {
    'no storage, request or page': !/\b(getDatabase|getRegistry|(read|write)File(Sync)?|taleweft|document)\b/.test(
      rules,
    ),
    'no px': !/\bpx\b/.test(rules),
    'no import': !/^import\b/m.test(rules),
  });

  const resizer = findModule('PanelResizer').text;
  const users = listSourceFiles().filter((file) => /from '[^']*\/PanelResizer'/.test(readSource(file)));
  const panels = RESIZED.map(findModule);
  // Each part becomes a condition of its own below, so a failure names the attribute or key that
  // is gone. `pointercancel` matters because an interrupted drag ends without a `pointerup`.
  const contract = [
    ...['role="separator"', 'aria-orientation', 'aria-label', 'aria-valuenow', 'aria-valuemin', 'aria-valuemax'],
    ...['tabIndex={0}', "'ArrowLeft'", "'ArrowRight'", "'Home'", "'End'", "'pointercancel'"],
  ];
  // Equal numbers together with every panel being found leave no room for another user of the
  // handle. A module may have several files, and one that imports the handle is enough.
  allHold(recorder, '63. one handle resizes every panel, by pointer and by keys', {
    [`just the panels use it [${users.join(', ')}]`]:
      users.length === panels.length && panels.every(({ files }) => files.some((file) => users.includes(file))),
    ...Object.fromEntries(contract.map((part) => [`it has ${part}`, resizer.includes(part)])),
    'no panel has a fixed width': panels.every(({ text }) => !/w-(64|80) shrink-0/.test(text)),
  });
}
