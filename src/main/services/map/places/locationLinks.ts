import { inNameOrder } from '../../../../shared/common/collator';
import { groupBy } from '../../../../shared/common/groupBy';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import { placeSuggester } from '../../../../shared/map/places/placeSuggestions';
import { linksLeadingTo, orderedPair } from '../../../../shared/records/variantGroups';
import type { BatchLinkResult, LinkResult, LocationLinkCandidate } from '../../../../shared/types/map/places';
import { inTransaction } from '../../../db/database';
import { assertContainment, retractContainment } from '../../../db/queries/map/containmentEdges';
import { listPlaceNames } from '../../../db/queries/map/mapPlaces';
import { listEventSettings } from '../../../db/queries/map/placeSettings';
import { dismissedRefSet } from '../../../db/queries/map/refDismissals';
import {
  deleteVariantLink,
  listVariantLinks,
  upsertVariantLink,
} from '../../../db/queries/records/variants/entityVariants';
import { assembleMovement } from '../movement/movementGraph';
import { readVariantGroups } from './seedPlaces';

/** Events say where they happen in words of their own. Here the author tells which place those words mean. */

/** The name of the place that the words name, in whatever case. */
export const findPlaceName = (words: string): string | undefined =>
  listPlaceNames().find((name) => norm(name) === norm(words));

/** The place that the words are connected to already. */
export const findLinkedPlace = (words: string): string | undefined =>
  readVariantGroups()
    .get(norm(words))
    ?.map(findPlaceName)
    .find((name) => name !== undefined);

/** The words that are no place's name and that the author hasn't hidden, in story order. */
export function listUnplacedRefs(): Omit<LocationLinkCandidate, 'candidates'>[] {
  const placeNamed = new Map(listPlaceNames().map((name) => [norm(name), name]));
  const groupOf = readVariantGroups();
  const dismissed = dismissedRefSet('location');
  return [...groupBy(listEventSettings(), norm)]
    .filter(([words]) => !dismissed.has(words) && !placeNamed.has(words))
    .map(([words, spellings]) => {
      const [linkedTo = null] = groupOf.get(words)?.flatMap((name) => placeNamed.get(norm(name)) ?? []) ?? [];
      return { ref: spellings[0] ?? words, eventCount: spellings.length, linkedTo };
    });
}

export function listLocationLinkCandidates(): LocationLinkCandidate[] {
  const suggest = placeSuggester(listPlaceNames());
  return listUnplacedRefs()
    .map((unplaced) => ({ ...unplaced, candidates: suggest(unplaced.ref) }))
    .sort((one, other) => other.eventCount - one.eventCount || inNameOrder(one.ref, other.ref));
}

const noSuchPlace = (placeName: string): LinkResult => ({
  ok: false,
  reason: `No place named "${placeName}" in this series.`,
});

function link(ref: string, placeName: string, isOnMap: boolean): LinkResult {
  if (norm(ref) === norm(placeName)) return { ok: false, reason: 'A location cannot be linked to itself.' };
  if (!isOnMap) return noSuchPlace(placeName);
  upsertVariantLink('location', ...orderedPair(ref, placeName), 'human');
  return { ok: true };
}

/** Makes the words and the place two names of one location. */
export const linkLocationRef = (ref: string, placeName: string): LinkResult =>
  link(ref, placeName, findPlaceName(placeName) !== undefined);

export function unlinkLocationRef(ref: string, placeName: string): { ok: true } {
  const links = listVariantLinks('location').map(({ refA, refB }) => {
    return { refA: norm(refA), refB: norm(refB), storedRefs: [refA, refB] as const };
  });
  inTransaction(() => {
    for (const { storedRefs } of linksLeadingTo(links, norm(ref), norm(placeName)))
      deleteVariantLink('location', ...storedRefs);
  });
  return { ok: true };
}

const inside = (childRef: string, parentRef: string) =>
  ({ childKind: 'location', childRef, parentKind: 'location', parentRef }) as const;

export function containLocationRef(ref: string, placeName: string, relation?: string | null): LinkResult {
  if (norm(ref) === norm(placeName)) return { ok: false, reason: 'A location cannot be inside itself.' };
  if (findPlaceName(placeName) === undefined) return noSuchPlace(placeName);
  assertContainment({ ...inside(ref, placeName), relation, source: 'human' });
  return { ok: true };
}

export const uncontainLocationRef = (ref: string, placeName: string): { ok: true; removed: number } => ({
  ok: true,
  ...retractContainment(inside(ref, placeName)),
});

const byWords = (refs: readonly string[]): Map<string, string[]> =>
  groupBy(
    refs.filter((ref) => norm(ref) !== ''),
    norm,
  );

/** How often the globe can't draw somebody because a scene is set at these words. */
export function strandedRowsFor(refs: readonly string[]): number {
  const sought = byWords(refs);
  return sought.size === 0
    ? 0
    : assembleMovement().unplaced.filter(({ settingRef }) => sought.has(norm(settingRef))).length;
}

/** One that is refused stops none of the others. */
export function linkLocationRefs(refs: readonly string[], placeName: string): BatchLinkResult {
  const stranded = strandedRowsFor(refs);
  const isOnMap = findPlaceName(placeName) !== undefined;
  const linked: BatchLinkResult['linked'] = [];
  const refused: BatchLinkResult['refused'] = [];
  inTransaction(() => {
    for (const [ref = ''] of byWords(refs).values()) {
      const result = link(ref, placeName, isOnMap);
      if (result.ok) linked.push(ref);
      else refused.push({ ref, reason: result.reason });
    }
  });
  return { linked, refused, strandedCleared: stranded > 0 ? stranded - strandedRowsFor(refs) : 0 };
}
