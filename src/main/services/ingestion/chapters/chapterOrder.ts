/** Where the chapters of a text come to stand among those that the book has. All chapters go by their ids. */

export interface TextInBook {
  /** The chapters that stand for the text, new ones among them, as the text tells them. */
  inText: readonly string[];
  /** The text tells them in another order than the draft before it did. Else the author's order stands. */
  isReordered?: boolean;
  /** What the text has no longer. */
  cut?: readonly string[];
  /** Chapters that lie in no text stay behind the one that they follow. */
  typed: ReadonlySet<string>;
}

export function orderWithText(
  order: readonly string[],
  { inText, isReordered = false, cut = [], typed }: TextInBook,
): string[] {
  const groups: string[][] = [];
  for (const id of order.filter((each) => !cut.includes(each))) {
    const last = groups.at(-1);
    if (last && typed.has(id) && !inText.includes(id)) last.push(id);
    else groups.push([id]);
  }
  const moved = new Set(isReordered ? movedBetween(order, inText) : []);
  const settled = groups.filter(([first = '']) => !moved.has(first));
  const placeOf = (id?: string): number => settled.findIndex(([first]) => first === id);

  const next = placeOf(inText.find((id) => placeOf(id) >= 0));
  inText.forEach((id, at) => {
    if (placeOf(id) >= 0) return;
    const group = groups.find(([first]) => first === id) ?? [id];
    // What the text begins with has nothing before it, and goes in front of what follows.
    const place = at === 0 ? next : placeOf(inText[at - 1]) + 1;
    settled.splice(place < 0 ? settled.length : place, 0, group);
  });
  return settled.flat();
}

/** The fewest chapters that must have changed places, where both orders have the same ones. */
export function movedBetween(before: readonly string[], after: readonly string[]): string[] {
  // The longest run that both orders tell alike, up to each chapter.
  const runs: string[][] = [];
  for (const id of after.filter((each) => before.includes(each))) {
    const earlier = runs.filter((run) => before.indexOf(run.at(-1) ?? '') < before.indexOf(id));
    const longest = earlier.reduce<string[]>((best, run) => (run.length > best.length ? run : best), []);
    runs.push([...longest, id]);
  }
  const settled = runs.reduce<string[]>((best, run) => (run.length > best.length ? run : best), []);
  return after.filter((id) => before.includes(id) && !settled.includes(id));
}
