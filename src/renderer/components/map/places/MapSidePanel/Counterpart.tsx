import type { MapPlace } from '../../../../../shared/types/map/map';
import { Button } from '../../../shared/buttons/Button';

/** The place that is inspected, among all that its relations and connections may lead to. */
export interface AmongPlaces {
  selected: MapPlace;
  places: readonly MapPlace[];
  onInspect(placeId: string): void;
}

export const titleWithCount = (title: string, count: number): string => (count > 0 ? `${title} · ${count}` : title);

/** The name at the other end, which leads to its place when it has one. */
export const Counterpart = ({
  name,
  place,
  onInspect,
}: { name: string; place: MapPlace | undefined } & Pick<AmongPlaces, 'onInspect'>) => (
  <span className="font-serif wrap-anywhere text-text-strong">
    {place ? (
      <Button tone="link" hint={`Inspect ${name}`} onClick={() => onInspect(place.id)}>
        {name}
      </Button>
    ) : (
      name
    )}
  </span>
);
