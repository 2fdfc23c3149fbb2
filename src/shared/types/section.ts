/** A section is one chapter of a book as the author works on it: placed in the book, or a variant kept beside it. */

export const SECTION_NOUN = 'Chapter';
export const SECTION_NOUN_PLURAL = 'Chapters';

/** The number of a section that is not in its book; placed sections are numbered from 1. */
export const SECTION_UNPOSITIONED = 0;
export const isInBook = (number: number): boolean => number > SECTION_UNPOSITIONED;

/** Where a section came from; an open vocabulary, since older files may hold other words. */
export const SECTION_ORIGIN_LABEL = {
  detected: 'Detected in your manuscript',
  imported: 'Imported',
  authored: 'Written here',
  promoted: 'Written by a model, kept as a chapter',
} as const;
export type SectionOrigin = keyof typeof SECTION_ORIGIN_LABEL;

/** How a variant's text stands against the text it was branched from. */
export interface SectionDivergence {
  isVariant: boolean;
  changed: boolean;
  wordsBefore: number;
  wordsAfter: number;
  wordDelta: number;
  /** Code points of the text it was branched from. */
  branchChars: number;
  /** The code point where the two texts first differ. */
  firstDivergence: number | null;
}

export interface SectionRow {
  id: string;
  bookId: string;
  number: number;
  title: string;
  intent: string;
  origin: string;
  body: string;
  /** The section's prose is its own and no longer the document's. */
  authoredBody: boolean;
  documentId: string | null;
  charStart: number | null;
  charEnd: number | null;
  parentId: string | null;
  branchReason: string;
  inBook: boolean;
  divergence: SectionDivergence;
}

export interface LineageRow {
  id: string;
  title: string;
  parentId: string | null;
  number: number;
  origin: string;
  branchReason: string;
  createdAt: string;
  divergence: SectionDivergence;
  depth: number;
  inBook: boolean;
}

/** One line of a book's roster: every section, whatever arrangement is chosen. */
export interface RosterEntry {
  chapterId: string;
  title: string;
  inArrangement: boolean;
  position: number | null;
  isVariant: boolean;
  branchReason: string;
  hasSpan: boolean;
  origin: string;
  depth: number;
}

/** A variant whose parent was deleted stays one through its recorded reason. */
export const isBranchedSection = (section: { parentId: string | null; branchReason: string }): boolean =>
  section.parentId !== null || section.branchReason !== '';

export function wordCount(text: string): number {
  const trimmed = text.trim();
  return trimmed === '' ? 0 : trimmed.split(/\s+/u).length;
}

export function codePointCount(text: string): number {
  let count = 0;
  for (const _ of text) count += 1;
  return count;
}

/** The first code point at which two texts differ; null when they don't. */
export function firstDivergingCodepoint(before: string, after: string): number | null {
  const shorter = Math.min(before.length, after.length);
  let unit = 0;
  while (unit < shorter && before.charCodeAt(unit) === after.charCodeAt(unit)) unit += 1;
  if (unit === before.length && unit === after.length) return null;
  // Two characters may share their first half; the difference then begins where the character does.
  const cutsCharacter = unit > 0 && /[\uD800-\uDBFF]/.test(before.charAt(unit - 1));
  return codePointCount(before.slice(0, cutsCharacter ? unit - 1 : unit));
}

export function divergenceFromBranch(body: string, branchText: string, isVariant: boolean): SectionDivergence {
  const wordsAfter = wordCount(body);
  if (!isVariant) {
    return {
      isVariant,
      changed: false,
      wordsBefore: 0,
      wordsAfter,
      wordDelta: 0,
      branchChars: 0,
      firstDivergence: null,
    };
  }
  const wordsBefore = wordCount(branchText);
  return {
    isVariant,
    changed: body !== branchText,
    wordsBefore,
    wordsAfter,
    wordDelta: wordsAfter - wordsBefore,
    branchChars: codePointCount(branchText),
    firstDivergence: firstDivergingCodepoint(branchText, body),
  };
}

export type DivergenceState = 'original' | 'untouched' | 'diverged';

export const DIVERGENCE_HEADLINE: Record<DivergenceState, string> = {
  original: 'The original',
  untouched: 'Identical to its source — nothing tried yet',
  diverged: 'Diverged from its source',
};

export function divergenceState({ isVariant, changed }: SectionDivergence): DivergenceState {
  if (!isVariant) return 'original';
  return changed ? 'diverged' : 'untouched';
}

function sizeOfChange(wordDelta: number): string {
  if (wordDelta === 0) return 'same length, reworded';
  return `${wordDelta > 0 ? '+' : '−'}${Math.abs(wordDelta)} words`;
}

export function divergenceDetail(divergence: SectionDivergence): string {
  const state = divergenceState(divergence);
  if (state === 'original') return '';
  if (state === 'untouched') return 'nothing tried yet';
  const { wordDelta, firstDivergence, branchChars } = divergence;
  const size = sizeOfChange(wordDelta);
  if (firstDivergence === null || branchChars === 0) return size;
  return `${size} · first change ${Math.min(100, Math.round((firstDivergence / branchChars) * 100))}% in`;
}

export function divergenceLabel(divergence: SectionDivergence): string {
  const state = divergenceState(divergence);
  const headline = DIVERGENCE_HEADLINE[state];
  return state === 'diverged' ? `${headline} · ${divergenceDetail(divergence)}` : headline;
}

type Spawned = { id: string; createdAt: string };
const byText = (a: string, b: string): number => (a < b ? -1 : a > b ? 1 : 0);
const bySpawn = (a: Spawned, b: Spawned): number => byText(a.createdAt, b.createdAt) || byText(a.id, b.id);

/** Orders a book's sections as a forest: each original with its variants beneath it, in the book's order. */
export function buildLineageOrder(rows: Omit<LineageRow, 'depth' | 'inBook'>[]): LineageRow[] {
  const ids = new Set(rows.map((row) => row.id));
  const childrenOf = new Map<string | null, typeof rows>();
  for (const row of [...rows].sort(bySpawn)) {
    const parent = row.parentId !== null && ids.has(row.parentId) ? row.parentId : null;
    childrenOf.set(parent, [...(childrenOf.get(parent) ?? []), row]);
  }
  const familyOf = (row: (typeof rows)[number], depth: number): LineageRow[] => [
    { ...row, depth, inBook: isInBook(row.number) },
    ...(childrenOf.get(row.id) ?? []).flatMap((child) => familyOf(child, depth + 1)),
  ];
  const placeOf = (family: LineageRow[]): number =>
    Math.min(...family.map((row) => (row.inBook ? row.number : Number.POSITIVE_INFINITY)));
  const families = (childrenOf.get(null) ?? []).map((root) => {
    const members = familyOf(root, 0);
    return { members, place: placeOf(members) };
  });
  // Families without a place keep their spawn order behind the others: the sort is stable, and equal places are equal.
  families.sort((a, b) => (a.place === b.place ? 0 : a.place - b.place));
  return families.flatMap((family) => family.members);
}
