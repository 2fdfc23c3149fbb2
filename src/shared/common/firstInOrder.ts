/** The first `count` of a sorted copy, at about one comparison an item: for a long list and an order that is costly. */
export function firstInOrder<Item>(items: Item[], count: number, order: (one: Item, other: Item) => number): Item[] {
  let kept: Item[] = [];
  let last: Item | undefined;
  for (const item of items) {
    if (last !== undefined && order(item, last) >= 0) continue;
    kept.push(item);
    if (kept.length < 2 * count) continue;
    kept = kept.sort(order).slice(0, count);
    last = kept.at(-1);
  }
  return kept.sort(order).slice(0, count);
}
