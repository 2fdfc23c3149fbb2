import type { Arrangement } from '../../../shared/types/sections/arrangement';
import { useActionsInTurn } from '../../hooks/useAction';
import { useProductionStore } from '../../stores/productionStore';

/** What the author does with the arrangements of a book. Each change works on what is stored by the time of its turn. */
export function useArrangementChanges(bookId: string) {
  const bumpSections = useProductionStore((store) => store.bumpSections);
  const { run, busy, failure } = useActionsInTurn(async (act: () => Promise<unknown>) => {
    await act();
    bumpSections();
  });

  /** The working arrangement is the book itself: there `inBook` is done instead. */
  const reorder = ({ id, name }: Arrangement, edit: (order: string[]) => string[], inBook?: () => Promise<unknown>) =>
    run(async () => {
      const arrangement = (await taleweft.arrangement.list(bookId)).find((other) => other.id === id);
      if (!arrangement) throw new Error(`“${name}” is no longer there.`);
      if (arrangement.isWorking && inBook) return inBook();
      const order = edit(arrangement.slots.map(({ chapterId }) => chapterId));
      return taleweft.arrangement.setOrder(id, [...new Set(order)]);
    });

  // The book leaves nothing out, and a variant comes into it by taking its family's place there.
  const leavingNothingOut = async () => undefined;
  const placing = (chapterId: string) => () => taleweft.section.place(chapterId);

  return {
    busy,
    failure,

    /** `onCreated` is told the id of the new arrangement. */
    create: (name: string, onCreated: (id: string) => void) =>
      run(async () => {
        const arrangementsBefore = await taleweft.arrangement.list(bookId);
        const arrangementsAfter = await taleweft.arrangement.create(bookId, name);
        const created = arrangementsAfter.find(({ id }) => arrangementsBefore.every((known) => known.id !== id));
        if (created) onCreated(created.id);
      }),
    makeWorking: ({ id }: Arrangement, placesVariants = false) =>
      run(() => taleweft.arrangement.makeWorking(id, { placesVariants })),
    remove: ({ id }: Arrangement) => run(() => taleweft.arrangement.delete(id)),

    add: (to: Arrangement, chapterId: string) => reorder(to, (order) => [...order, chapterId], placing(chapterId)),
    replace: (within: Arrangement, chapterId: string, by: string) =>
      reorder(within, (order) => order.map((id) => (id === chapterId ? by : id)), placing(by)),
    leaveOut: (of: Arrangement, chapterId: string) =>
      reorder(of, (order) => order.filter((id) => id !== chapterId), leavingNothingOut),
    /** What has come in since the author saw the order keeps its place. */
    move: (within: Arrangement, wantedOrder: string[]) =>
      reorder(within, (order) => {
        const sortedIds = wantedOrder.filter((id) => order.includes(id)).values();
        return order.map((id) => (wantedOrder.includes(id) ? (sortedIds.next().value ?? id) : id));
      }),
  };
}
