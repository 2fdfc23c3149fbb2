import { withoutPiles } from '../../../shared/common/withoutPiles';

/** In characters: a model that runs away writes a sign, a word or a few words over and over. */
const LONGEST_UNIT = 20;
/** No page of a book repeats anything so often. */
const MOST_REPEATS = 200;

function shortenRows(text: string, unit: number): string {
  const isRepeated = (at: number): boolean => text.charCodeAt(at) === text.charCodeAt(at - unit);
  const longest = unit * MOST_REPEATS;
  const pieces: string[] = [];
  let [from, at] = [0, unit];
  while (at + longest < text.length) {
    // Backwards, so that all but the last few signs of most texts need no look.
    let end = at + longest;
    while (end > at && isRepeated(end)) end -= 1;
    if (end > at || !isRepeated(at)) {
      at = end + 1;
      continue;
    }
    for (end = at + longest; isRepeated(end); ) end += 1;
    // By whole steps, or half a backslash is left of a row of them: in JSON within JSON, each is written as four.
    const step = unit * 4;
    const excess = Math.floor((end - at - longest) / step) * step;
    pieces.push(text.slice(from, end - excess));
    from = end;
    at = end + 1;
  }
  return pieces.join('') + text.slice(from);
}

/**
 * What a model has answered, with its endless rows cut to a length that nothing stumbles over: neither the rules that
 * compare names and quotations, nor the window, which takes a second to draw 20,000 accents on one letter. All that
 * stands around them stays.
 */
export function withoutRunaways(answer: string): string {
  let text = withoutPiles(answer);
  for (let unit = 1; unit <= LONGEST_UNIT; unit += 1) text = shortenRows(text, unit);
  return text;
}
