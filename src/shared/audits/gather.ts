import { beginningOf } from '../common/codePoints';
import { groupBy } from '../common/groupBy';
import { matchesQuery } from '../common/listSearch';
import {
  type EventAnnotation,
  GATHER_KIND_ORDER,
  type GatherGroup,
  type GatherItem,
  type GatherKind,
} from '../types/audits/gather';
import type { VariantKind } from '../types/records/variants';
import type { StoryEvent } from '../types/timeline/timeline';

/** Whose name the ref of an item is. The other kinds belong to nobody who can be in a scene. */
export const GATHER_SUBJECT: Partial<Record<GatherKind, VariantKind>> = {
  character_secret: 'character',
  character_thread: 'character',
  location_lore: 'location',
  prop_function: 'prop',
  prop_symbolism: 'prop',
};

const SNIPPET_MAX = 140;

export const nonEmpty = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export function snippetOf(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > SNIPPET_MAX ? `${beginningOf(line, SNIPPET_MAX - 1)}…` : line;
}

export const matchesGatherQuery = ({ label, snippet }: GatherItem, query: string): boolean =>
  matchesQuery([label, snippet], query);

export function groupGatherByKind(items: readonly GatherItem[]): GatherGroup[] {
  const byKind = groupBy(items, ({ kind }) => kind);
  return GATHER_KIND_ORDER.flatMap((kind) => {
    const ofKind = byKind.get(kind);
    return ofKind ? [{ kind, items: ofKind, count: ofKind.length }] : [];
  });
}

/** What an item and its pins have in common. */
export const keyOf = ({ kind, ref }: Pick<GatherItem, 'kind' | 'ref'>): string => `${kind}:${ref}`;

/** The catalogue as one event sees it: what is pinned to it, what names one of its participants, and the rest. */
export function sortGather(
  event: Pick<StoryEvent, 'id' | 'participants'>,
  catalog: readonly GatherItem[],
  attachments: readonly EventAnnotation[],
) {
  const pins = attachments.filter(({ eventId }) => eventId === event.id);
  const pinned = new Set(pins.map(keyOf));
  const present = new Set(event.participants.map(({ entityRef }) => entityRef));
  const unpinnedItems = catalog.filter((item) => !pinned.has(keyOf(item)));
  return {
    attached: pins.map((pin) => ({ pin, item: catalog.find((item) => keyOf(item) === keyOf(pin)) })),
    suggested: unpinnedItems.filter(({ ref }) => present.has(ref)),
    browse: unpinnedItems.filter(({ ref }) => !present.has(ref)),
  };
}
