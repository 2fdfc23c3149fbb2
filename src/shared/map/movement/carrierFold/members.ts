import { groupBy } from '../../../common/groupBy';
import type { MapPlace } from '../../../types/map/map';
import type { FrameMembership, MoverAtEvent, MoverKind, PresenceJoin } from '../../../types/map/movement';
import type { StoryEvent } from '../../../types/timeline/timeline';
import { norm } from '../presenceLadder';

/** Who is inside which frame when, under keys by which a membership and a scene's spelling of the name meet. */

export type Scene = Pick<StoryEvent, 'id' | 'seqIndex' | 'title'>;

export interface MoverMerge {
  kind: MoverKind;
  losingRef: string;
  canonicalRef: string;
}

export interface Stay extends FrameMembership {
  /** Null for a frame inside a frame. */
  mover: { key: string; kind: MoverKind; displayName: string } | null;
  fromSeq: number | null;
  toSeq: number | null;
  covers: (scene: Scene) => boolean;
}

export interface Members {
  /** In the order of the memberships, with the drivers. */
  stays: Stay[];
  keyOf: (mover: Pick<MoverAtEvent, 'entityKind' | 'entityRef'>) => string;
  /** Whether it is present in any scene at all. */
  isInStory: (key: string) => boolean;
  /** Where the scene itself puts it. */
  placementOf: (key: string, scene: Scene) => MapPlace | undefined;
  isUnlocated: (key: string, scene: Scene) => boolean;
}

const MAX_MERGE_STEPS = 32;

function memberKeys(merges: readonly MoverMerge[]): Members['keyOf'] {
  const mergedInto = new Map(
    merges.map(({ kind, losingRef, canonicalRef }) => [`${kind}:${norm(losingRef)}`, `${kind}:${norm(canonicalRef)}`]),
  );
  const keysByName: Record<MoverKind, Map<string, string>> = { character: new Map(), item: new Map() };
  return ({ entityKind, entityRef }) => {
    let key = keysByName[entityKind].get(entityRef);
    if (key !== undefined) return key;
    key = `${entityKind}:${norm(entityRef)}`;
    for (let step = 0; step < MAX_MERGE_STEPS && mergedInto.has(key); step += 1) key = mergedInto.get(key) ?? key;
    keysByName[entityKind].set(entityRef, key);
    return key;
  };
}

function rangeOf({ fromEventId, toEventId }: FrameMembership, seqOf: ReadonlyMap<string, number>) {
  const [fromSeq, toSeq] = [seqOf.get(fromEventId) ?? null, seqOf.get(toEventId) ?? null];
  const lostAnEnd = (fromEventId !== '' && fromSeq === null) || (toEventId !== '' && toSeq === null);
  const covers = ({ seqIndex }: Scene) =>
    !lostAnEnd && (fromSeq ?? -Infinity) <= seqIndex && seqIndex <= (toSeq ?? Infinity);
  return { fromSeq, toSeq, covers };
}

export function indexMembers(
  join: PresenceJoin,
  scenes: readonly Scene[],
  memberships: readonly FrameMembership[],
  merges: readonly MoverMerge[],
): Members {
  const keyOf = memberKeys(merges);
  const placed = groupBy(join.presences, keyOf);
  const unlocated = groupBy(join.unlocatedPresence, keyOf);
  const unresolved = new Set(join.unresolvedPresence.map(keyOf));
  const seqOf = new Map(scenes.map(({ id, seqIndex }) => [id, seqIndex]));

  const moverOf = ({ subjectKind, subjectRef }: FrameMembership): Stay['mover'] => {
    if (subjectKind === 'frame') return null;
    const kind = subjectKind === 'prop' ? 'item' : 'character';
    const key = keyOf({ entityKind: kind, entityRef: subjectRef });
    return { key, kind, displayName: (placed.get(key) ?? unlocated.get(key))?.[0]?.entityRef ?? subjectRef };
  };
  const stays = memberships.map((given) => ({ ...given, ...rangeOf(given, seqOf), mover: moverOf(given) }));

  const keys = [...new Set(stays.flatMap(({ mover }) => mover?.key ?? []))];
  const byScene = <Mover extends MoverAtEvent>(movers: ReadonlyMap<string, Mover[]>) =>
    new Map(keys.map((key) => [key, groupBy(movers.get(key) ?? [], ({ eventId }) => eventId)]));
  const [placedAt, unlocatedAt] = [byScene(placed), byScene(unlocated)];
  return {
    stays,
    keyOf,
    isInStory: (key) => placed.has(key) || unlocated.has(key) || unresolved.has(key),
    placementOf: (key, scene) => placedAt.get(key)?.get(scene.id)?.[0]?.place,
    isUnlocated: (key, scene) => unlocatedAt.get(key)?.has(scene.id) ?? false,
  };
}
