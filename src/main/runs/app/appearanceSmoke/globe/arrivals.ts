/*
 * Checks how something found by search is brought into view on the globe. Rules that are plain
 * functions are called with small made-up data and their answers compared; what the page does with
 * them is looked for in its source text. Two of the functions record their own assertions, while
 * sceneArrivalConditions hands its conditions back, so its caller has to assert them.
 */
import { routeOfRow } from '../../../../../shared/knowledge/searchRows';
import { clusterMarkerView } from '../../../../../shared/map/drawing/globeMarkers';
import { arrivalSentence, choreographyArrival } from '../../../../../shared/map/movement/choreography';
import type { SearchHit } from '../../../../../shared/types/knowledge/search';
import type { Recorder } from '../../../kit/selfCheck';
import { allHold } from '../conditions';
import { placeAt } from './fixtures';
import { bodyOf, has, textOf } from './sources';

/** Where a search hit lands on the globe. */

export function checkPlaceArrival(recorder: Recorder): void {
  const page = textOf('MapViewPage');
  // The key holds spaces and an ampersand because those would break the address if they weren't
  // escaped: %20 and %26 are expected.
  const hit = { entityType: 'location', entityKey: 'Salt & Sea' } as SearchHit;
  allHold(recorder, '114. a found place opens on the globe, which turns to it', {
    'the results go by the targets':
      has(textOf('SearchResults'), 'routeOfRow(') && has(textOf('searchRows'), 'hit.openTargets'),
    'its address': routeOfRow({ hit, target: 'map' }) === '/map?place=Salt%20%26%20Sea',
    'the page reads it': /get\('place'\);\s*if \(name\) view\.handleSearchArrival\(name\)/.test(page),
    'and turns as for an audit': has(
      bodyOf(page, 'handleSearchArrival'),
      'if (isPositioned(place)) handleAuditFocus(place.id)',
    ),
    'whose way takes only a positioned place': has(
      bodyOf(page, 'handleSpatialFocus'),
      'if (isPositioned(place)) selection.handleAuditFocus(place.id)',
    ),
  });
}

export function checkSharedMarker(recorder: Recorder): void {
  const both = [placeAt('a', 'First', 1), placeAt('b', 'Second', 1)];
  // Two places share one marker: the selected one gives the name and the other is counted as +1.
  // With nothing selected the first gives the name, and the marker is unselected.
  const views = ['a', 'b', null]
    .map((id) => clusterMarkerView(both, id))
    .map(({ label, selected }) => `${label} ${selected}`);
  const globe = textOf('useGlobe');
  allHold(recorder, '116. a found place is named, also under the marker of another', {
    [`whichever is selected [${views}]`]: views.join() === 'First +1 true,Second +1 true,First +1 false',
    'one alone has no count': clusterMarkerView(both.slice(1), null).label === 'Second',
    'the globe asks the rule': has(globe, 'clusterMarkerView(') && !/selectedId\w* \? 6 : 4/.test(globe),
  });
}

const GARDEN = 'The garden preparations';
const scene = (id: string, seqIndex: number, title: string) =>
  ({ id: `derived:sceneprofile:${id}`, seqIndex, title, occurredKind: 'scene', occurredRef: title }) as const;

export function sceneArrivalConditions(): Record<string, boolean> {
  // The wanted scene stands first in the list but has seqIndex 2, so the answer has to be its own
  // index, neither its place in the list nor the lowest.
  const events = [scene('a', 2, GARDEN), scene('b', 1, 'An earlier scene')];
  const arrival = choreographyArrival(events, GARDEN);
  return {
    'the globe stands at its scene': arrival.seqIndex === 2,
    'one that is not there':
      choreographyArrival(events, 'A scene that is nowhere on the spine').reason === 'not-on-spine',
    'no timeline at all': choreographyArrival([], GARDEN).reason === 'no-timeline',
    'an empty stage is explained': /nobody can be drawn/i.test(arrivalSentence(arrival, GARDEN, 0)),
  };
}
