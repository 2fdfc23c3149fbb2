import { useEffect, useRef, useState } from 'react';

export interface Reordering {
  /** The order to show: the author's, until the stored one has caught up. */
  order: string[];
  /** Moves one to a place counted from 0, on the page only. */
  move(id: string, to: number): void;
  /** Stores what was moved. */
  settle(): void;
}

/** Lets the author move things at the speed of her hand, and stores the order once she lets go. */
export function useReordering(storedIds: string[], store: (order: string[]) => Promise<boolean>): Reordering {
  const [movedIds, setMovedIds] = useState<string[] | null>(null);
  const unstored = useRef<string[] | null>(null);
  const storing = useRef<Promise<void>>(Promise.resolve());
  const order = movedIds ?? storedIds;
  const storedOrder = storedIds.join();

  // biome-ignore lint/correctness/useExhaustiveDependencies: a new stored order takes over, unless she has moved on
  useEffect(() => {
    if (!unstored.current) setMovedIds(null);
  }, [storedOrder]);

  function move(id: string, to: number): void {
    if (to < 0 || to >= order.length || order[to] === id) return;
    const next = order.filter((other) => other !== id);
    next.splice(to, 0, id);
    unstored.current = next;
    setMovedIds(next);
  }

  async function storeNewest(): Promise<void> {
    const next = unstored.current;
    if (!next) return;
    const worked = await store(next);
    if (unstored.current !== next) return;
    unstored.current = null;
    if (!worked) setMovedIds(null);
  }

  return {
    order,
    move,
    settle: () => {
      storing.current = storing.current.then(storeNewest);
    },
  };
}
