/*
 * Checks that the search describes itself truthfully and that its results open in the right
 * places. The table of coverage is compared with the entity types that have labels, and breadth,
 * reason and depth must agree within each of its verdicts. The sentence for an empty answer has to
 * carry the same counts as the table. The targets of a found location or scene are tried case by
 * case, with their order included.
 */
import {
  allCoverageDomains,
  coverageGapSentence,
  SEARCH_COVERAGE,
  shallowDomains,
  uncoveredDomains,
} from '../../../../shared/knowledge/searchCoverage';
import { locationOpenTargets, SEARCH_ENTITY_LABELS, sceneOpenTargets } from '../../../../shared/knowledge/searchLabels';
import type { Recorder } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { allHold, isFilled } from './conditions';
import { sceneArrivalConditions } from './globe/arrivals';

export function checkSearchCoverage(recorder: Recorder): void {
  const types = Object.keys(SEARCH_ENTITY_LABELS);
  const domains = allCoverageDomains();
  // Widened to `string[]` because `Object.keys` gives plain strings, which `includes` on the
  // narrower type of the domains would not accept.
  const indexed: string[] = domains.filter((domain) => SEARCH_COVERAGE[domain].breadth === 'indexed');
  // The comparison runs both ways. A type that is declared anything but indexed is unjudged, and a
  // domain declared indexed without being a type is unfounded. When both lists are empty, having
  // more domains than types means that at least one is not indexed.
  const unjudged = types.filter((type) => !indexed.includes(type));
  const unfounded = indexed.filter((domain) => !types.includes(domain));
  allHold(
    recorder,
    `117. what the index holds is what the page says it holds (${types.length} types, ${indexed.length} declared indexed, ${domains.length} domains)`,
    {
      [`every type has a verdict [${unjudged.join(', ')}]`]: unjudged.length === 0,
      [`only types are declared indexed [${unfounded.join(', ')}]`]: unfounded.length === 0,
      'there are more domains than types': domains.length > types.length,
    },
  );

  const verdicts = Object.values(SEARCH_COVERAGE);
  const [gaps, sentence] = [uncoveredDomains().length, coverageGapSentence()];
  allHold(recorder, `118. an empty answer names what was not searched (${gaps} gaps)`, {
    'there is a gap to name': gaps > 0,
    'what is not indexed says why': verdicts.every(({ breadth, reason }) => breadth === 'indexed' || isFilled(reason)),
    [`the sentence has both counts: "${sentence.slice(0, 80)}"`]: sentence.includes(`${gaps} of ${domains.length}`),
  });

  // The equality binds both directions: an indexed domain must state a depth, and one that is not
  // indexed must not claim any.
  allHold(recorder, `119. how deep the search goes is stated honestly (${shallowDomains().length} shallow)`, {
    'just what is indexed has a depth': verdicts.every(
      ({ breadth, depth }) => (breadth === 'indexed') === (depth !== 'not-applicable'),
    ),
    'what is shallow was measured': shallowDomains().every((domain) => isFilled(SEARCH_COVERAGE[domain].measured)),
    'so were the locations': SEARCH_COVERAGE.location.measured?.includes('126') === true,
  });
}

export function checkOpenTargets(recorder: Recorder): void {
  const opens = (...has: Parameters<typeof locationOpenTargets>) => locationOpenTargets(...has).join();
  // The first flag puts the editor in front. The second adds a target on the map, and the third
  // decides which one: true, true, false gives `editor,unpositioned`, and false, true, true gives
  // `map`. With no flag set the list is empty.
  allHold(recorder, '110. a found location opens in its editor first, and wherever it is on the map', {
    'a record that is placed': opens(true, true, true) === 'editor,map',
    'a record that is not placed yet': opens(true, true, false) === 'editor,unpositioned',
    'a record alone': opens(true, false, false) === 'editor',
    'a placed name alone': opens(false, true, true) === 'map',
    'an unplaced name alone': opens(false, true, false) === 'unpositioned',
    neither: opens(false, false, false) === '',
    'the search asks this rule': findModule('queries/knowledge/search').text.includes('locationOpenTargets('),
  });
  // Without an event there is no target at all, which is not the same as `unchoreographed`. The
  // conditions for the arrival are spread in last, so a name repeated there would replace one from
  // here.
  allHold(recorder, '120. a found scene opens on the timeline, and says when nobody moves in it', {
    'with movers': sceneOpenTargets(true, true).join() === 'choreography',
    'without movers': sceneOpenTargets(true, false).join() === 'unchoreographed',
    'without an event': sceneOpenTargets(false, false).length === 0,
    ...sceneArrivalConditions(),
  });
}
