/*
 * Checks the list of characters still to be placed and the ways they get onto the map. checkTray
 * covers the rows, their reasons and the actions these lead to; checkNameDrop follows a name from
 * the drag through the globe's handlers to the commit on the page. All of it is read from source
 * text and nothing is rendered, so a condition shows that certain code is there, not that it runs.
 * standsBefore compares first occurrences, which matches the order of calls only while a handler
 * runs straight down.
 */
import type { Recorder } from '../../../kit/selfCheck';
import { allHold } from '../conditions';
import { bodyOf, has, standsBefore, textOf } from './sources';

/** The Movers tab: how it reads, and what each of its rows offers. */
export function checkTray(recorder: Recorder): void {
  const [tray, page] = [textOf('UnplacedTray'), textOf('MapViewPage')];
  allHold(recorder, '71. an empty tray says why it is empty', {
    'all are placed': has(tray, 'Every character the story places is on the map'),
    'nobody is present': has(tray, 'nothing to place here'),
    'told apart by who is in the scene': has(tray, 'moversAtScene === 0'),
  });
  // The remainder has to come from the same two figures: 3 of 5 placed leaves 2. Filtering the
  // tray's own list could give a number that disagrees with them.
  recorder.ok(
    "72. the tray quotes the movement's figures, and counts nothing itself",
    /\{scenesPlaced\} of \$\{scenesWithMovers\}.*\{scenesWithMovers - scenesPlaced\}/.test(tray) &&
      !tray.includes('unplaced.filter('),
    'the tray must subtract the lens figures, not count its own list',
  );
  recorder.ok(
    '73. long setting words are cut, and can be read whole',
    has(tray, 'title={settingRef}', 'setExpanded(', 'truncate'),
    'needs title + setExpanded + truncate',
  );
  recorder.ok(
    '74. the tray is a tab of the column',
    !tray.includes('w-80 shrink-0') && has(page, 'unplaced: { content: <MoversTab', '<UnplacedTray'),
    'tray must be a tab, not a panel',
  );
  recorder.ok(
    '76. an address can open the tray, and never closes it',
    has(page, "get('tray') === 'open'") && !/tray.*closed/i.test(page),
    'the param must be open-only',
  );

  const placeOnGlobe = bodyOf(page, 'handlePlaceOnGlobeFromTray');
  const connectWords = bodyOf(page, 'handleConnectWordsFromTray');
  const commit = bodyOf(page, 'handleCommitDrop');
  allHold(recorder, "84. a row's action follows from its reason", {
    'the table has every reason': has(tray, 'const REASON_ACTION: Record<UnplacedReason,'),
    'each row reads it': has(tray, 'REASON_ACTION[reason]'),
  });
  allHold(recorder, '85. a place without a position is placed the one way there is', {
    'it is found by its name': has(bodyOf(page, 'placeBehind'), 'places.find(', 'name === words'),
    'the row is disarmed, then the placing armed': standsBefore(
      placeOnGlobe,
      'setUnplacedKey(null)',
      'handlePlaceRequest(place.id)',
    ),
    'one that is not found is told': has(placeOnGlobe, 'setNotice('),
    'the tray writes no position': !tray.includes('setPosition'),
  });
  // The null in the table is what takes the action away: the row then shows the reason's text as a
  // note, where the other rows use it as a hint.
  allHold(recorder, '86. a scene without a setting offers no action, and says why', {
    'it has none': has(tray, "'no-location': null"),
    'its reason stands in its place': /action === null \? \(\s*<Note>\{REASON_TEXT\[reason\]\}/.test(tray),
    'the others have theirs as a hint': has(tray, 'hint={REASON_TEXT[reason]}'),
  });
  // The order is looked for inside the component, so that a mention of BOTH_ROUTES elsewhere in
  // the module doesn't count.
  allHold(recorder, '87. both ways of placing are named before the list', {
    both: has(tray, 'Drag a name onto a place', 'click the name, then click the place'),
    before: standsBefore(bodyOf(tray, 'UnplacedTray'), 'BOTH_ROUTES', '<PanelList'),
  });
  // A toggle would disarm a row that is already armed, and the Scenes tab would then open with
  // nothing armed.
  allHold(recorder, '88. words that name no place lead to the Scenes tab', {
    'the row is armed, never toggled':
      has(connectWords, 'handleArmUnplaced(') && !connectWords.includes('handleSelectUnplaced'),
    'the tab opens': has(connectWords, "setRightTab('scenes')"),
  });
  allHold(recorder, "89. a drop is reported in its writer's own words", {
    'its outcome is the notice': has(commit, 'message: outcome'),
    'the page adds no account': !/is now in|to your bible/.test(commit),
  });
}

/** A name from the tray, dropped on a place. */
export function checkNameDrop(recorder: Recorder): void {
  const [tray, page] = [textOf('UnplacedTray'), textOf('MapViewPage')];
  const [globe, panel] = [textOf('useGlobe'), textOf('PlaceDropPanel')];
  const [commit, openInEditor] = [bodyOf(page, 'handleCommitDrop'), bodyOf(page, 'handleOpenDropInEditor')];
  // Each match runs to the end of its line, so namesUnder( has to be on the same line as the call.
  // An empty list would satisfy every(), hence the test of its length in check 79.
  const handedOn = globe.match(/onPlaceDropRef\.current\?\.\(.*/g) ?? [];

  allHold(recorder, '77. a drag starts in the tray, under a type of its own', {
    'a row can be dragged': has(tray, 'draggable'),
    'under its type': has(tray, "DRAG_TYPE = 'application/x-taleweft-unplaced'", 'setData(DRAG_TYPE'),
    'nothing of the page can': !page.includes('draggable'),
  });
  // A browser refuses a drop unless the dragover event is cancelled, so the handler of a marker
  // must call preventDefault within 120 characters of its start.
  allHold(recorder, '78. the globe takes every drop, so that none is loaded into the window', {
    'a marker does': /layer\.on\('dragover',[\s\S]{0,120}event\.preventDefault\(\)/.test(globe),
    'and the surface around it': has(globe, "surface.addEventListener('dragover'", "surface.addEventListener('drop'"),
  });
  recorder.ok(
    '79. a drop is handed every place that the marker stands for',
    handedOn.length > 0 && handedOn.every((call) => call.includes('namesUnder(')),
    handedOn.join(' '),
  );
  allHold(recorder, '80. while a drop is armed, a click on a marker completes it', {
    'and does nothing else': has(globe, 'if (dropArmedRef.current) return onPlaceDropRef.current?.('),
    'the flag follows the page': has(globe, 'dropArmedRef = useLatest(options.dropArmed)'),
  });
  allHold(recorder, '81. what a choice leads to is said by its writer alone', {
    'its sentence is shown': has(panel, '{consequence}', 'durable ?'),
    'the panel adds none': !/will be (lost|gone)|re-?derive|rebuil[dt]/i.test(panel),
  });
  // Read before the commit, the movement would still lack the drop.
  allHold(recorder, '82. a drop that was written is told, and drawn', {
    'in the notice, not as the error of the page': has(commit, 'setNotice(') && !commit.includes('setError('),
    'the movement is read again': standsBefore(commit, 'commitDrop(', 'rereadMovement()'),
  });
  // The brace in the pattern makes the test for create-scene the first statement of its block, so
  // that choice leaves before anything else in the block runs.
  allHold(recorder, '82b. a new scene is made in the one event editor', {
    'the commit hands it on at once': /\{\s*if \(arm === 'create-scene'\) return handleOpenDropInEditor\(/.test(commit),
    'a draft opens at its scene': has(openInEditor, 'moverEd.openDraftFor(', 'choreo.scrubToEvent(', 'afterSave'),
    'nothing is written before': !openInEditor.includes('commitDrop'),
  });
  // Sizes in rem grow with the root font size; a class such as text-[11px] would stay as it is and
  // is refused.
  allHold(recorder, '83. the text of the drop panel follows the text size', {
    'its sizes are steps in rem': has(panel, 'text-xs'),
    'none is in pixels': !/text-\[[\d.]+px\]|fontSize/.test(panel),
  });
}
