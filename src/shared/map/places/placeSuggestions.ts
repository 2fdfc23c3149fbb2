import { inNameOrder } from '../../common/collator';
import { groupBy } from '../../common/groupBy';
import type { LocationLinkCandidate } from '../../types/map/places';
import { norm } from '../movement/presenceLadder';
import { resolvableName } from './decoratedNames';

/** A shorter name is found inside too many words. */
const SHORTEST_CONTAINED = 4;

/** Answers, for the words of a setting, the places that they name and then those whose names stand in them. */
export function placeSuggester(placeNames: readonly string[]): (ref: string) => LocationLinkCandidate['candidates'] {
  const places = placeNames.map((name) => ({ name, words: norm(name) }));
  // Thousands of settings are each searched for thousands of names, so a name is tried only where its beginning stands.
  const byBeginning = groupBy(places, ({ words }) => words.slice(0, SHORTEST_CONTAINED));
  return (ref) => {
    const text = norm(resolvableName(ref));
    const matches = new Set(text.length < SHORTEST_CONTAINED ? byBeginning.get(text) : []);
    for (let at = 0; at + SHORTEST_CONTAINED <= text.length; at += 1) {
      for (const place of byBeginning.get(text.slice(at, at + SHORTEST_CONTAINED)) ?? []) {
        if (text.startsWith(place.words, at)) matches.add(place);
      }
    }
    return [...matches]
      .sort(
        (one, other) => Number(other.words === text) - Number(one.words === text) || inNameOrder(one.name, other.name),
      )
      .map(({ name, words }) => ({ name, reason: words === text ? 'exact' : 'contains' }));
  };
}
