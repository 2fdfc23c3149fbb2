import { useNavigate } from 'react-router';
import { unwrapIpcMessage } from '../../../shared/runOutcome';
import { type LineageRow, SECTION_NOUN, type SectionRow } from '../../../shared/types/section';
import { useAction } from '../../hooks/useAction';
import { useProductionStore } from '../../stores/productionStore';

const noun = SECTION_NOUN.toLowerCase();
const routeOf = ({ id }: SectionRow): string => `/chapter/${id}`;

/** The ids of the chapters that stand in the book, in its order. */
export const runningOrder = (lineage: LineageRow[]): string[] =>
  lineage
    .filter(({ inBook }) => inBook)
    .sort((a, b) => a.number - b.number)
    .map(({ id }) => id);

/** What the author does with a chapter as a whole. One thing at a time; the page of what comes of it is opened. */
export function useChapterChanges(lineage: LineageRow[]) {
  const navigate = useNavigate();
  const bumpSections = useProductionStore((store) => store.bumpSections);

  const { run, busy, failure, setFailure } = useAction(
    async (inCaseOfFailure: string, act: () => Promise<string | null>) => {
      try {
        const next = await act();
        bumpSections();
        if (next) navigate(next);
      } catch (problem) {
        throw new Error(`${inCaseOfFailure}: ${unwrapIpcMessage(problem)}`);
      }
    },
  );

  return {
    busy,
    failure,
    forgetFailure: () => setFailure(null),

    move: ({ id, bookId }: SectionRow, by: -1 | 1) =>
      run('Move failed', async () => {
        const order = runningOrder(lineage);
        const place = order.indexOf(id);
        order.splice(place, 1);
        order.splice(place + by, 0, id);
        await taleweft.section.reorder(bookId, order);
        return null;
      }),

    add: ({ bookId }: SectionRow) =>
      run(`New ${noun} failed`, async () => routeOf(await taleweft.section.create(bookId, `Untitled ${SECTION_NOUN}`))),

    spawn: ({ id }: SectionRow, reason: string) =>
      run('Could not create the variant', async () => routeOf(await taleweft.section.spawnVariant(id, reason))),

    putInBook: ({ id }: SectionRow) =>
      run('Placing it failed', async () => {
        await taleweft.section.place(id);
        return null;
      }),

    /** `onDeleted` runs before the page of another chapter opens. */
    remove: ({ id }: SectionRow, onDeleted: () => void) =>
      run('Delete failed', async () => {
        const [first] = await taleweft.section.delete(id);
        onDeleted();
        return first ? routeOf(first) : '/';
      }),
  };
}
