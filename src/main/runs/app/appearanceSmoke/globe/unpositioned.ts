/*
 * Checks what becomes of map places that have no position: the corner box that holds them, their
 * rows in the audit panel, and where the page lands after a placement. Each exported check works
 * in two ways. It calls the shared rule functions with small fixtures and compares the joined
 * results with an expected string, and it searches the source text of the page and its panels for
 * the calls that must put those rules to use. The searches go by exact spelling, so renaming a
 * handler or a prop in the page means changing it here too.
 */
import { offersCanonOnRow, unpositionedRows } from '../../../../../shared/map/worklists/mapAudit';
import { placementLanding } from '../../../../../shared/map/worklists/placementLanding';
import { unplacedBoxContents, unplacedBoxSentence } from '../../../../../shared/map/worklists/unplacedBox';
import type { UnplacedMover } from '../../../../../shared/types/map/movement';
import type { Recorder } from '../../../kit/selfCheck';
import { allHold, areDistinct, isFilled } from '../conditions';
import { placeAt, unplacedPlaces } from './fixtures';
import { bodyOf, elementOf, has, textOf } from './sources';

/**
 * A character whose setting matches no place row. The box can show it, but it gives no place that
 * could be dragged onto the globe.
 */
const STRANDED: UnplacedMover = {
  eventId: 'e',
  seqIndex: 10,
  entityKind: 'character',
  entityRef: 'Ada',
  settingRef: 'words that name no place',
  reason: 'no-place-row',
};

/**
 * The input is spread last, so a check names just what it is about. A key passed as an explicit
 * undefined would overwrite the empty default as well.
 */
const boxOf = (input: Partial<Parameters<typeof unplacedBoxContents>[0]>) =>
  unplacedBoxContents({ places: [], unplaced: [], ...input });

/** The box in the corner of the globe. */
export function checkUnplacedBox(recorder: Recorder): void {
  const { ok } = recorder;
  // The third argument of `placeAt` gives Bbb a position, so it stays out of the box: two places
  // go in, and one comes out beside the stranded character.
  const mixed = boxOf({ places: [placeAt('a', 'Aaa'), placeAt('b', 'Bbb', 1)], unplaced: [STRANDED] });
  ok(
    '49-04 the box holds places, which can be dragged, and stranded characters, who cannot',
    mixed.dots.map(({ kind, draggable }) => `${kind} ${draggable}`).join() === 'place true,stranded false' &&
      mixed.places === 1 &&
      mixed.stranded === 1,
    `places=${mixed.places} stranded=${mixed.stranded}`,
  );

  // No `visible` is passed, so this also pins the default cap: of 40 places 12 become dots and 28
  // are the remainder.
  const { dots, remainder, total } = boxOf({ places: unplacedPlaces(40) });
  const figures = [dots.length, remainder, total].join('/');
  ok('49-04 the box counts what it cannot show', figures === '12/28/40', figures);

  const [aaa, bbb] = [placeAt('a', 'Aaa'), placeAt('b', 'Bbb')];
  const demandByPlaceId = new Map(Object.entries({ a: 1, b: 40 }));
  // Both boxes hold the same two places. With demand, b at 40 goes before a at 1 although it was
  // passed second. Without demand the input is reversed, so Aaa in front shows that the box sorts
  // and does not just keep the order it was given.
  const orders = [boxOf({ places: [aaa, bbb], demandByPlaceId }), boxOf({ places: [bbb, aaa] })]
    .map((box) => `${box.orderedBy} ${box.dots[0]?.label}`)
    .join();
  ok('49-04 the box says how it is ordered', orders === 'demand Bbb,alphabetical Aaa', orders);

  // The box is the same empty one both times, so a difference between the sentences can come only
  // from the number of places, 0 or 5.
  const sentences = [0, 5].map((places) => unplacedBoxSentence(boxOf({}), places));
  ok(
    '49-04 having no places reads otherwise than having placed them all',
    areDistinct(sentences) && sentences.every(isFilled),
    sentences.join(' // '),
  );
  ok(
    '49-04 a place without a position is parked nowhere on the globe',
    !/-89|antarctic|holding pen/i.test(textOf('UnplacedBox') + textOf('useGlobe')),
    'an unplaced dot must never be given a real latitude',
  );

  // The drop has to hand its point to the click handler, so what check 90 asks of
  // `handlePlacePick` holds for drops too. A `setPosition` of its own would be a second way to
  // place, which skips the landing.
  const drop = bodyOf(textOf('MapViewPage'), 'handleBoxDropAt');
  ok(
    '49-04 a drop from the box places as a click does',
    has(drop, 'handlePlacePick(point)') && !drop.includes('setPosition'),
    drop.slice(0, 120),
  );
}

/**
 * Follows a placement from the pick to the audit list: which tab opens, whether the row stays, and
 * what the row then offers.
 */
export function checkPlacingSeveral(recorder: Recorder): void {
  const [page, panel] = [textOf('MapViewPage'), textOf('MapAuditPanel')];
  const pick = bodyOf(page, 'handlePlacePick');
  const [one, several] = [placementLanding(false), placementLanding(true)];
  // Splitting at `setRightTab(` gives two pieces when the call occurs exactly once. As the handler
  // may not contain the word inspector either, the name of the tab has to come from
  // `placementLanding`.
  allHold(recorder, '90. a placement leads to the inspector, unless several are being placed', {
    one: one.rightTab === 'inspector' && !one.retainRow,
    several: several.rightTab === null && several.retainRow,
    'the page asks': has(
      pick,
      'placementLanding(placeSeveral)',
      'if (landing.rightTab) view.setRightTab(landing.rightTab)',
    ),
    'and changes no tab besides': pick.split('setRightTab(').length === 2 && !/inspector/i.test(pick),
  });

  const places = [placeAt('a', 'A'), placeAt('b', 'B', 1), placeAt('c', 'C'), placeAt('d', 'D', 3)];
  // b and d have positions, so with no ids just a and c are listed. Having placed b brings its row
  // back between them, marked with a star, while d stays away. Naming a changes nothing, because a
  // still has no position and its row is an ordinary gap.
  const rows = [[], ['b'], ['a']].map((ids) =>
    unpositionedRows(places, new Set(ids))
      .map(({ place, justPlaced }) => place.id + (justPlaced ? '*' : ''))
      .join('|'),
  );
  // A kept row is listed but must not be counted. In the second case above there are three rows
  // and still two gaps, so the panel has to filter before it writes the heading.
  allHold(recorder, '91. a place that was just placed keeps its row, and is no gap', {
    [`the rows [${rows}]`]: rows.join() === 'a|c,a|b*|c,a|c',
    'it is not counted': has(panel, 'stillUnpositioned = unpositioned.filter((row) => !row.justPlaced)'),
    'the heading has that count': /Unpositioned · \$\{stillUnpositioned\}/.test(panel),
  });

  // The offer needs both conditions, a row that was just placed and a position that is still
  // uncertain. The audit panel and the side panel must receive the same writer, so that confirming
  // from either takes one path.
  allHold(recorder, '92. its row offers to confirm the position', {
    'while it is provisional': offersCanonOnRow({ justPlaced: true }, true),
    'not once it is canon': !offersCanonOnRow({ justPlaced: true }, false),
    'and no other row does': !offersCanonOnRow({ justPlaced: false }, true),
    'the panel asks': has(
      panel,
      'offersCanonOnRow(row, place.uncertain)',
      'Mark as canon',
      'onSetCanon(place.id, true)',
    ),
    "with the inspector's own writer": ['MapAuditPanel', 'MapSidePanel'].every((name) =>
      has(elementOf(page, name), 'onSetCanon={writes.handleSetCanon}'),
    ),
  });
}

export function checkBoxSearch(recorder: Recorder): void {
  // The lighthouse brings the list to 30. It has to be missing from the dots shown without a
  // query, or finding it would prove nothing, which is why the first condition looks at the inert
  // box.
  const places = [...unplacedPlaces(29), placeAt('p29', 'Zanzibar Lighthouse')];
  const inert = boxOf({ places });
  const hunted = boxOf({ places, query: 'zanzibar' });
  const missed = boxOf({ places, query: 'nothinghere' });
  // `total` counts before the search and `matched` after it. `remainder` counts matches that do
  // not fit, so it is 0 for the one hit although 29 places are out of sight.
  allHold(recorder, '125. the search of the box reaches past the dots that it shows', {
    'the place lies beyond them': inert.dots.every(({ label }) => label !== 'Zanzibar Lighthouse'),
    'and is found': hunted.dots.map(({ label }) => label).join() === 'Zanzibar Lighthouse',
    'as one of all': [hunted.total, hunted.matched, hunted.remainder].join() === '30,1,0',
    'a miss keeps the total': missed.matched === 0 && missed.total === 30,
    'each has its reason': [inert, hunted, missed].map(({ reason }) => reason).join() === 'inert,matches,no-matches',
  });

  const sentenceOf = (box: typeof inert) => unplacedBoxSentence(box, places.length);
  // Each piece ends right where the claim begins, and the last one is dropped because no claim
  // follows it. The guard must stand within the 200 characters before every claim. A source
  // without the claim gives an empty list, which `every` would accept, hence the test of the
  // length.
  const beforeEachClaim = textOf('UnplacedBox').split('nothing here is filtered out').slice(0, -1);
  allHold(recorder, '126. the box says what its search hides', {
    'nothing, only without a search':
      beforeEachClaim.length > 0 && beforeEachClaim.every((text) => text.slice(-200).includes("reason === 'inert'")),
    'how many, after a hit': /\b29 hidden\b/.test(sentenceOf(hunted)),
    'all, after a miss': /\b30\b/.test(sentenceOf(missed)),
    'in three sentences': areDistinct([inert, hunted, missed].map(sentenceOf)),
  });
}

export function checkPinnedPlace(recorder: Recorder): void {
  const places = [placeAt('p1', 'Alpha', 1), placeAt('p2', 'Bravo'), placeAt('p3', 'Zulu')];
  // With room for one dot the alphabet would show Bravo, so Zulu can come first only through its
  // pin. Alpha has a position: pinning it must neither add it to the two that are listed nor mark
  // another dot.
  const [hoisted] = boxOf({ places, visible: 1, pinnedPlaceId: 'p3' }).dots;
  const ofPositioned = boxOf({ places, pinnedPlaceId: 'p1' });
  allHold(recorder, '115. a found place without a position stands first in the box', {
    'it would be beyond the cap': boxOf({ places, visible: 1 }).dots[0]?.label === 'Bravo',
    'and is hoisted': hoisted?.label === 'Zulu' && hoisted.pinned === true,
    'a pin makes no row': ofPositioned.total === 2 && !ofPositioned.dots.some(({ pinned }) => pinned),
    'the page pins it': has(
      elementOf(textOf('MapViewPage'), 'UnplacedBox'),
      'pinnedPlaceId={view.searchPinnedPlaceId}',
    ),
  });
}
