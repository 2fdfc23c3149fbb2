import { groupBy } from '../../../../../shared/common/groupBy';
import type { PlaceRelation } from '../../../../../shared/types/map/map';
import type { RelationHint } from '../../../lanes/mapRelationExtractor';
import { canonicalNameOf, type Seeds, seedFinder } from '../seedPlaces';
import type { PlacePlan } from './planPlaces';

export type StatedRelation = Omit<PlaceRelation, 'id'>;

/** Of two relations of one kind to one place, the first. */
const withoutRepeats = (list: readonly StatedRelation[]): StatedRelation[] =>
  list.filter(
    (one) => list.find(({ toRef, relationKind }) => toRef === one.toRef && relationKind === one.relationKind) === one,
  );

/**
 * All relations after a derivation, by the name that they are stated from. Those of a seed are made anew from the bible
 * and the model's hints, which may use a name that was changed while the model read; those of any other place stay.
 */
export function planRelations(
  collected: Seeds,
  { places, renamed }: PlacePlan,
  storedRelations: readonly PlaceRelation[],
  hints: readonly RelationHint[],
  survivingNames: ReadonlyMap<string, string>,
): Map<string, StatedRelation[]> {
  const { seeds, within, canonical } = collected;
  const findSeed = seedFinder(collected, survivingNames);
  const onMap = new Set(places.map(({ name }) => name));
  const placeNamed = (name: string) => renamed.get(name) ?? findSeed(name)?.name ?? canonicalNameOf(canonical, name);

  const containments = [...within].flatMap(([fromRef, parents]) =>
    parents.map((toRef) => ({ fromRef, toRef, relationKind: 'within' as const, bearing: null, distanceLabel: null })),
  );
  const hinted = hints
    .map((hint) => ({ ...hint, fromRef: placeNamed(hint.fromRef), toRef: placeNamed(hint.toRef) }))
    .filter(({ fromRef, toRef }) => fromRef !== toRef && seeds.has(fromRef) && onMap.has(toRef));
  const keptRows = storedRelations
    .filter(({ fromRef }) => !seeds.has(fromRef) && !renamed.has(fromRef))
    .map((relation) => ({ ...relation, toRef: renamed.get(relation.toRef) ?? relation.toRef }));

  const byFrom = groupBy<StatedRelation, string>([...containments, ...hinted, ...keptRows], ({ fromRef }) => fromRef);
  return new Map(Array.from(byFrom, ([name, list]) => [name, withoutRepeats(list)]));
}
