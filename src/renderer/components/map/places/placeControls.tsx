import { type MapPlace, PLACE_KINDS, type PlaceKind } from '../../../../shared/types/map/map';
import { Button } from '../../shared/buttons/Button';
import { Choice } from '../../shared/fields/Choice';
import { CommitField } from '../../shared/fields/Field';

/** What the author can change of a place on the globe and on a local map alike. */
export interface PlaceEdits {
  onSetCanon(placeId: string, canon: boolean): void;
  onSetPlaceKind(placeId: string, placeKind: PlaceKind): void;
  onSetPlaceTerrain(placeId: string, terrain: string): void;
}

type ControlOf<Edit extends keyof PlaceEdits> = { place: MapPlace } & Pick<PlaceEdits, Edit>;

const KIND_OPTIONS = PLACE_KINDS.map((kind) => ({ value: kind, label: kind }));

export const PlaceKindChoice = ({ place, onSetPlaceKind }: ControlOf<'onSetPlaceKind'>) => (
  <div title="What kind of place this is — the author's classification">
    <Choice
      small
      hideLabel
      label="Place kind"
      value={place.placeKind}
      options={KIND_OPTIONS}
      onChange={(kind) => onSetPlaceKind(place.id, kind)}
    />
  </div>
);

export const TerrainField = ({ place, onSetPlaceTerrain }: ControlOf<'onSetPlaceTerrain'>) => (
  <CommitField
    key={place.id}
    label="Terrain"
    placeholder="what it sits on — water, desert, forest…"
    value={place.terrain}
    onCommit={(typed) => typed.trim() !== place.terrain && onSetPlaceTerrain(place.id, typed.trim())}
  />
);

export const CanonButton = ({ place: { id, uncertain }, onSetCanon }: ControlOf<'onSetCanon'>) => (
  <Button
    small
    tone={uncertain ? 'accent' : 'plain'}
    hint={
      uncertain
        ? 'Confirm this position as canon (clears the provisional/dashed marking)'
        : 'Demote this position to provisional (marks it uncertain/dashed)'
    }
    onClick={() => onSetCanon(id, uncertain)}
  >
    {uncertain ? 'Mark as canon' : 'Mark as provisional'}
  </Button>
);
