import type { MapPlace, PlaceRelation } from '../../types/map/map';
import type { PlaceLeverage } from '../../types/map/places';
import { relationsByEnd } from './coordinateSolver';
import { isLeftToSolver } from './placePositions';

/** For each place, how many others the solver could place once the author has placed this one. */
export function leverageOf(places: readonly MapPlace[], relations: readonly PlaceRelation[]): PlaceLeverage[] {
  const byName = new Map(places.map((place) => [place.name, place]));
  const byEnd = relationsByEnd(relations);
  const componentOf = new Map<MapPlace, { size: number; gaps: number }>();

  function walkFrom(start: MapPlace) {
    const members = new Set([start]);
    for (const { name } of members) {
      for (const { fromRef, toRef } of byEnd.get(name) ?? []) {
        const neighbour = byName.get(fromRef === name ? toRef : fromRef);
        if (neighbour) members.add(neighbour);
      }
    }
    const component = { size: members.size, gaps: [...members].filter(isLeftToSolver).length };
    for (const member of members) componentOf.set(member, component);
    return component;
  }

  return places.map((place) => {
    const { size, gaps } = componentOf.get(place) ?? walkFrom(place);
    const wouldPosition = gaps - Number(isLeftToSolver(place));
    return { placeId: place.id, name: place.name, componentSize: size, wouldPosition, isolated: size === 1 };
  });
}
