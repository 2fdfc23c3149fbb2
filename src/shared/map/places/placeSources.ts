import { inNameOrder } from '../../common/collator';
import { counted } from '../../common/counted';
import type { MapPlace } from '../../types/map/map';
import type { PositionExplanation } from '../../types/map/places';
import { isPositioned } from './placePositions';

/** Where each position came from, in the author's words. */

type ListedPlace = Pick<MapPlace, 'id' | 'name' | 'lat' | 'lon'>;
/** By the ids of their places; null while they are not known. */
type Explanations = ReadonlyMap<string, PositionExplanation> | null;

export function explainSentence(why?: PositionExplanation | null): string {
  if (!why) return '';
  if (why.kind === 'seed') return `you placed this (${why.seedProvenance})`;
  if (why.kind === 'unreachable') return 'nothing reaches this place — no path to any placement';
  return `${counted(why.hops, 'hop')} from ${why.anchorName} — via ${why.relationKind} from ${why.fromName}`;
}

/** The positioned places, those first that are furthest from any placement. */
export const placeSourceRows = <Place extends ListedPlace>(places: readonly Place[], explanations: Explanations) =>
  places
    .flatMap((place) => {
      const why = explanations?.get(place.id);
      return why && isPositioned(place) ? { place, why } : [];
    })
    .sort((one, other) => other.why.hops - one.why.hops || inNameOrder(one.place.name, other.place.name));

/** Of the places without a coordinate, how many the next derivation would place and how many it wouldn't. */
export function splitUnpositioned(places: readonly ListedPlace[], explanations: Explanations) {
  const split = { solvable: 0, unreachable: 0, unexplained: 0 };
  if (!explanations) return split;
  for (const place of places.filter((one) => !isPositioned(one))) {
    const kind = explanations.get(place.id)?.kind;
    if (!kind) split.unexplained += 1;
    else split[kind === 'unreachable' ? kind : 'solvable'] += 1;
  }
  return split;
}

export const sourcesHeadline = (positioned: number, total: number): string =>
  total === 0
    ? 'No places in this series yet'
    : `${positioned} of ${total} ${total === 1 ? 'place has' : 'places have'} a coordinate`;

export const sourcesEmptyState = (total: number): { title: string; detail: string } =>
  total === 0
    ? {
        title: 'No places yet',
        detail:
          'Places arrive when you derive the map from your corpus, or when you connect a scene’s setting to a place on the Scenes tab.',
      }
    : {
        title: 'Nothing is on the globe yet',
        detail:
          'This series has places, but none of them has a coordinate. Place one from the Audit tab, or drag a name onto the globe — everything reachable from it is then solved from that first placement.',
      };
