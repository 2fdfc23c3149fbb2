/** The first `count` of a sorted copy, at about one comparison an item: for a long list and an order that is costly. */
export function firstInOrder<Item>(items: Item[], count: number, order: (a: Item, b: Item) => number): Item[] {
  let firstItems: Item[] = [];
  let lastItem: Item | undefined;
  for (const item of items) {
    if (lastItem !== undefined && order(item, lastItem) >= 0) continue;
    firstItems.push(item);
    if (firstItems.length < 2 * count) continue;
    firstItems = firstItems.sort(order).slice(0, count);
    lastItem = firstItems.at(-1);
  }
  return firstItems.sort(order).slice(0, count);
}
