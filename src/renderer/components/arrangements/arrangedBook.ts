import { groupBy } from '../../../shared/common/groupBy';
import type { Arrangement } from '../../../shared/types/sections/arrangement';
import type { RosterEntry } from '../../../shared/types/sections/section';
import { useProductionStore } from '../../stores/productionStore';

/** The orders of a book, and all its sections with their places in the chosen one. */
export interface ArrangedBook {
  arrangements: Arrangement[];
  chosen: Arrangement;
  roster: RosterEntry[];
}

/** One chapter of the chosen arrangement. */
export interface Slot {
  entry: RosterEntry;
  /** The variants that could stand here, the present one among them. */
  family: RosterEntry[];
  /** The book itself holds another of the family, or none. */
  isOutOfBook: boolean;
}

/** A book that has no arrangement gets its first, in which its chapters find their places: the rail has to hear of it. */
async function arrangementsOf(bookId: string): Promise<Arrangement[]> {
  const arrangements = await taleweft.arrangement.list(bookId);
  if (arrangements.length > 0) return arrangements;
  const newArrangements = await taleweft.arrangement.ensureDefault(bookId);
  useProductionStore.getState().bumpSections();
  return newArrangements;
}

/** Reads the arrangement asked for, or the working one. */
export async function readArrangedBook(bookId: string, chosenId: string | null): Promise<ArrangedBook> {
  const arrangements = await arrangementsOf(bookId);
  const chosen = arrangements.find(({ id }) => id === chosenId) ?? arrangements[0];
  if (!chosen) throw new Error('This book has no arrangement.');
  return { arrangements, chosen, roster: await taleweft.roster.list(bookId, chosen.id) };
}

/** The family of every section. In the roster it follows its original, which stands at depth 0. */
function familiesOf(roster: RosterEntry[]): Map<string, RosterEntry[]> {
  const families = new Map<string, RosterEntry[]>();
  let family: RosterEntry[] = [];
  for (const entry of roster) {
    if (entry.depth === 0) family = [];
    family.push(entry);
    families.set(entry.chapterId, family);
  }
  return families;
}

export function slotsOf({ arrangements, chosen, roster }: ArrangedBook): Slot[] {
  const families = familiesOf(roster);
  const entries = new Map(roster.map((entry) => [entry.chapterId, entry]));
  const working = arrangements.find(({ isWorking }) => isWorking);
  const inBook = new Set(working?.slots.map(({ chapterId }) => chapterId));
  return chosen.slots.flatMap(({ chapterId }) => {
    const entry = entries.get(chapterId);
    return entry ? { entry, family: families.get(chapterId) ?? [], isOutOfBook: !inBook.has(chapterId) } : [];
  });
}

/** What can be added. The book itself holds one of each family, so there a variant can only take another's place. */
export function addableIn({ chosen, roster }: ArrangedBook): Set<string> {
  const families = familiesOf(roster);
  const isHeld = ({ chapterId }: RosterEntry): boolean =>
    families.get(chapterId)?.some(({ inArrangement }) => inArrangement) ?? false;
  const leftOut = roster.filter((entry) => !entry.inArrangement && !(chosen.isWorking && isHeld(entry)));
  return new Set(leftOut.map(({ chapterId }) => chapterId));
}

/**
 * The titles of what this arrangement holds and the book doesn't. The book has one variant of each chapter: of several the
 * first can come in, and none where the one in the book is among them.
 */
export function outOfBookIn(book: ArrangedBook): { entering: string[]; surplus: string[] } {
  const slots = slotsOf(book);
  const entering = [...groupBy(slots, ({ family }) => family).values()].flatMap((variants) =>
    variants.every(({ isOutOfBook }) => isOutOfBook) ? variants.slice(0, 1) : [],
  );
  const surplus = slots.filter((slot) => slot.isOutOfBook && !entering.includes(slot));
  const titlesOf = (some: readonly Slot[]) => some.map(({ entry }) => entry.title);
  return { entering: titlesOf(entering), surplus: titlesOf(surplus) };
}

/** The titles of the book's chapters of which this arrangement holds no version, such as those written after it was made. */
export function missingFrom({ arrangements, chosen, roster }: ArrangedBook): string[] {
  const families = familiesOf(roster);
  const inBook = arrangements.find(({ isWorking }) => isWorking)?.slots ?? [];
  const isHeld = new Set(chosen.slots.flatMap(({ chapterId }) => families.get(chapterId) ?? []));
  return inBook.flatMap(({ chapterId, title }) =>
    families.get(chapterId)?.some((relative) => isHeld.has(relative)) ? [] : title,
  );
}
