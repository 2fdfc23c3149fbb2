import { countLeading } from '../../common/binarySearch';

/** A text simplified for searching that knows where in the original each of its characters came from. */
export interface RewrittenText {
  text: string;
  /** The places from which on the distance to the original is a new one: in most scripts far fewer than there are characters. */
  places: readonly number[];
  /** Where in the original each of those places came from. */
  origins: readonly number[];
}

/** Replaces every match of a global pattern. All that is put in for a match comes from where the match begins. */
export function rewriteText(
  original: string,
  pattern: RegExp,
  replacementFor: (match: string) => string,
): RewrittenText {
  const places = [0];
  const origins = [0];
  let growth = 0;
  const text = original.replace(pattern, (match: string, at: number) => {
    const replacement = replacementFor(match);
    if (replacement.length === match.length) return replacement;
    for (let extra = 1; extra < replacement.length; extra += 1) {
      places.push(at + growth + extra);
      origins.push(at);
    }
    places.push(at + growth + replacement.length);
    origins.push(at + match.length);
    growth += replacement.length - match.length;
    return replacement;
  });
  return { text, places, origins };
}

export function originOf({ places, origins }: RewrittenText, place: number): number {
  const last = countLeading(places.length, (index) => (places[index] as number) <= place) - 1;
  return (origins[last] as number) + place - (places[last] as number);
}

/** The first place that came from the given position of the original or from behind it. */
export const firstPlaceFrom = (rewritten: RewrittenText, position: number): number =>
  countLeading(rewritten.text.length, (place) => originOf(rewritten, place) < position);
