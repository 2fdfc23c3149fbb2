/*
 * Checks the Scenes tab, where rows of setting words are ticked and connected to a place.
 * checkSceneLinks goes from the batch rules to the rows, and checkShownSelection adds the case of
 * a list narrowed by a search. The batch rules are called directly with two sample rows; the panel
 * and the page are only read as text, often narrowed by bodyOf to one function so that a match
 * elsewhere doesn't count. Several patterns stay within one line or 200 characters, so
 * reformatting the panel can fail them.
 */
import { confirmSentence, selectAllVisible, summariseBatch } from '../../../../../shared/map/places/refBatch';
import type { Recorder } from '../../../kit/selfCheck';
import { allHold } from '../conditions';
import { bodyOf, has, standsBefore, textOf } from './sources';

/**
 * Looked for twice in the panel: each must be imported from refBatch, and none may be declared
 * there as a function or const.
 */
const RULES = ['isSelectable', 'toggleRef', 'selectAllVisible', 'summariseBatch', 'confirmSentence'];
/**
 * One row is free and one already connected, so selecting all must yield 'a quay' alone.
 */
const ROWS = [
  { ref: 'a quay', eventCount: 2 },
  { ref: 'a barn', eventCount: 1, linkedTo: 'The Farm' },
];

/** The Scenes tab, where the words of a setting are connected to a place. */
export function checkSceneLinks(recorder: Recorder): void {
  checkBatch(recorder);
  checkRows(recorder);
}

function checkBatch(recorder: Recorder): void {
  const [rules, panel, page] = [textOf('refBatch'), textOf('SceneLinkPanel'), textOf('MapViewPage')];
  const imported = panel.match(/import \{[^}]*\} from '[^']*\/refBatch'/g)?.join() ?? '';
  allHold(recorder, '93. the rules of a selection have one home, and are pure', {
    'the panel imports them': has(imported, ...RULES),
    'and defines none': !new RegExp(`(function|const) (${RULES.join('|')})\\b`).test(panel),
    'no storage or request': !/\b(getDatabase|(read|write)File(Sync)?|taleweft|window|handle)\b/.test(rules),
  });

  // 7 differs from both event counts, so a sentence with 'clears 7 rows' has its number from this
  // argument and not from the rows.
  const summary = summariseBatch(new Set(['a quay']), ROWS, 7);
  allHold(recorder, '94. a batch is confirmed with the count of the main process', {
    'the rule quotes the count it is given': has(confirmSentence(summary, 'Dover', true), 'clears 7 rows'),
    'the page asks for it': has(page, 'batchLinkCost(tickedRefs)'),
    'no number stands in meanwhile': /batchCost === null\s*\? `[^`]*Counting rows…`/.test(panel),
  });
  allHold(recorder, '95. a place without a position is not said to clear anything', {
    'the confirmation says so': has(
      confirmSentence(summary, 'Dover', false),
      'not on the map yet',
      'until you place it',
    ),
    'the panel tells it the truth':
      /targetPositioned = .*isPositioned\(place\)/.test(panel) && /confirmSentence\(.*targetPositioned\)/.test(panel),
    'so does the form for a new place': has(bodyOf(panel, 'CreatePlaceForm'), 'stay on the Movers list until you do'),
  });
  allHold(recorder, '96. only the author makes a batch', {
    'it begins empty': has(panel, 'NOTHING: Selection = { selected: new Set(),', 'useState(NOTHING)'),
    '"all" leaves out what is connected': [...selectAllVisible(ROWS)].join() === 'a quay',
    'nothing goes by likeness': !/similar|fuzzy|levenshtein|resembl/i.test(rules),
  });

  // The four patterns may match once in all, and the guarded readPlaces call already uses that up;
  // a second reading anywhere in the runner fails.
  const runner = bodyOf(page, 'runLinkWrite');
  allHold(recorder, '97. the places are read again only after a write that changed them', {
    'the runner asks': has(runner, 'if (mapChanged) await map.readPlaces()'),
    'and reads them nowhere else': runner.match(/readPlaces|rereadModel|rereadPositions|\.assemble/g)?.length === 1,
    'a new place does': has(bodyOf(page, 'handleCreatePlaceFromRef'), 'createPlaceFromRef(', 'mapChanged: created.ok'),
    'a batch does not': has(bodyOf(page, 'handleBatchAssign'), 'batchLink({ refs, placeName })', 'mapChanged: false'),
  });
}

function checkRows(recorder: Recorder): void {
  const [panel, page] = [textOf('SceneLinkPanel'), textOf('MapViewPage')];
  const form = bodyOf(panel, 'CreatePlaceForm');
  recorder.ok('98. a refusal is told in the form that was refused', has(form, 'error: string | null', '{error && '));
  // The condition that chooseKind leaves setFrameId alone would also hold for an empty text, but
  // the last one fails if chooseKind isn't found. bodyOf can find it inside the form because it
  // looks for the closing brace at the same indentation.
  allHold(recorder, '99. a new place can be put aboard something in the same act', {
    'every frame is offered, and none chosen':
      has(form, 'frames.map(', "setFrameId] = useState('')") && !form.includes('frames.filter('),
    'a kind chooses no frame': !bodyOf(form, 'chooseKind').includes('setFrameId'),
    'a vessel suggests an interior': /if \(!kindTouched\) setKind\(.*'vessel' \? 'interior' : 'unknown'\)/.test(form),
    'until a kind is chosen': has(bodyOf(form, 'chooseKind'), 'setKindTouched(true)'),
  });
  // The nonce starts at 1 and grows by one with each request. As the effect depends on it, asking
  // for the same row twice runs the effect twice; with the ref alone the second request would do
  // nothing.
  allHold(recorder, '100. the way from the tray opens its row, each time', {
    'an effect follows the request':
      /nonce !== undefined\) arriveAt\(focusedRef, nonce\);\s*\}, \[focusedRef, nonce\]\)/.test(panel),
    'it opens the form': /arriveAt = [\s\S]{0,200}creating: true/.test(panel),
    'the list scrolls there': /chosen=\{focusedRef\}\s*followsChosen/.test(panel),
    'each request is a new one': /setFocusRef\(.*nonce: \(last\?\.nonce \?\? 0\) \+ 1/.test(page),
  });
  // The lookahead leaves out the declaration, where the parameter is written as ref: with its
  // type. What remains must be one call, and it has to stand on the same line as useAction.
  allHold(recorder, "101. a scene's passage is read when it is asked for", {
    'by a press, and never else':
      panel.match(/await onReadContext\(row\.ref\)|[ .]onReadContext\((?!ref:)/g)?.length === 1 &&
      /useAction\(.*onReadContext\(row\.ref\)/.test(panel),
    'one that is not found says why': has(panel, 'unresolvedReason'),
    'it is no quotation':
      has(panel, 'Read the passage this scene came from') && !/view quote|the quote|quoted from/i.test(panel),
  });
  allHold(recorder, '102. a connected row says what the connection covers, and what it still waits for', {
    'every connected row does': standsBefore(bodyOf(panel, 'LinkRow'), 'linkedTo === null', '<ConnectedNote'),
    'its place': has(panel, 'These words are already connected to'),
    'a sentence, not a person': has(panel, 'per <em>sentence</em>'),
    'the count of the main process': has(panel, 'onRowCost(ref)') && has(page, 'batchLinkCost([ref])'),
    'a frame without an anchor': has(panel, 'is not anchored to the globe yet'),
  });
}

export function checkShownSelection(recorder: Recorder): void {
  const panel = textOf('SceneLinkPanel');
  // A tick on a row that the search hides could otherwise go into a batch unseen, so the selection
  // is given the rows of the search and not the whole list.
  allHold(recorder, '127. the Scenes tab counts and ticks only what its search shows', {
    'the selection knows only those rows': has(panel, 'useRefSelection(search.rows,', 'selectAllVisible(visible)'),
    'its label counts them':
      /select all \$\{ticks\.shownCount\} shown/.test(panel) && has(panel, 'shownCount: selectable.size'),
    'a hidden tick is dropped': has(panel, 'pruneSelection(selected, visible)'),
    'the way from the tray clears the search': /arriveAt = [\s\S]{0,200}search\.box\.onChange\(''\)/.test(panel),
  });
}
