/** Whether a series holds enough different kinds of story element to plan a chapter from. */

export const STORY_ELEMENT_KINDS = ['character', 'location', 'event', 'prop', 'arc', 'secret'] as const;
export type StoryElementKind = (typeof STORY_ELEMENT_KINDS)[number];

/** A phrase for one, and a heading for many. */
export const STORY_KIND_WORDS: Record<StoryElementKind, { one: string; many: string }> = {
  character: { one: 'a character', many: 'Characters' },
  location: { one: 'a location', many: 'Locations' },
  event: { one: 'an event', many: 'Events' },
  prop: { one: 'a prop', many: 'Props' },
  arc: { one: 'a story arc', many: 'Story arcs' },
  secret: { one: 'a secret', many: 'Secrets' },
};

/** So many different kinds have to be there before a chapter can be planned. */
export const STORY_KINDS_TO_PLAN = 2;

export interface StoryReadinessReport {
  ready: boolean;
  kindsPresent: number;
  have: { kind: StoryElementKind; count: number }[];
  /** What to add; empty when ready. */
  missing: string;
}

/** "a character, a prop or a secret". */
const orList = (words: string[]): string =>
  words.length < 2 ? words.join() : `${words.slice(0, -1).join(', ')} or ${words.at(-1)}`;

function whatIsMissing(absentKinds: StoryElementKind[]): string {
  if (absentKinds.length === STORY_ELEMENT_KINDS.length) {
    return 'Add two different kinds of story element first: for example a character and a location, or a location and an event.';
  }
  return `Add one more kind of element: ${orList(absentKinds.map((kind) => STORY_KIND_WORDS[kind].one))}.`;
}

export function storyReadiness(counts: Partial<Record<StoryElementKind, number>>): StoryReadinessReport {
  const kinds = STORY_ELEMENT_KINDS.map((kind) => ({ kind, count: Math.max(0, counts[kind] ?? 0) }));
  const absentKinds = kinds.filter(({ count }) => count === 0).map(({ kind }) => kind);
  const kindsPresent = kinds.length - absentKinds.length;
  const ready = kindsPresent >= STORY_KINDS_TO_PLAN;
  return { ready, kindsPresent, have: kinds, missing: ready ? '' : whatIsMissing(absentKinds) };
}
