import { norm } from '../../../../shared/map/movement/presenceLadder';
import type { PlaceFromRefInput, PlaceFromRefResult } from '../../../../shared/types/map/places';
import { getFrame } from '../../../db/queries/map/mapFrames';
import { getPlace, setPlacePosition } from '../../../db/queries/map/mapPlaces';
import type { GraphClient } from '../../graph/GraphClient';
import { createdWrite } from '../../history/notedWrites';
import { joinPlaceToFrame } from '../movement/vesselMovement';
import { linkLocationRefs, strandedRowsFor } from './locationLinks';
import { createMapLocationRows, FROM_REF_SETBY, pointOf, refuseNewPlaceName } from './mapMadeLocations';

const refsOf = ({ ref, alsoLinkRefs }: PlaceFromRefInput): string[] => [ref, ...(alsoLinkRefs ?? [])];

export function refuseCreate(input: PlaceFromRefInput): string | null {
  const refusal = refuseNewPlaceName(
    input.name,
    input.placeKind,
    'Type the name you want to use for these words.',
    'Point these words at that one instead of making a second.',
  );
  if (refusal) return refusal;
  if (input.frameId && !getFrame(input.frameId)) return 'That frame no longer exists. Reopen the map and choose again.';
  if (refsOf(input).some((ref) => norm(ref) === norm(input.name))) {
    return 'That name is the setting sentence itself. Give the place a name an author would use.';
  }
  return null;
}

const NOTHING_MADE = { placeId: null, place: null, linked: [], refused: [], strandedCleared: 0, strandedPredicted: 0 };

/** Makes a location for words that no place fits, and links them to it. */
export const createPlaceFromRef = (graph: GraphClient, input: PlaceFromRefInput): Promise<PlaceFromRefResult> =>
  createdWrite<PlaceFromRefResult>(['location'], 'map', () => {
    const refusal = refuseCreate(input);
    if (refusal) return { ok: false, reason: refusal, ...NOTHING_MADE };
    const strandedPredicted = strandedRowsFor(refsOf(input));
    const { id, name } = createMapLocationRows(graph, input, FROM_REF_SETBY);
    const onGlobe = pointOf(input.lat, input.lon);
    if (onGlobe) setPlacePosition(id, ...onGlobe);
    const [frameX, frameY] = pointOf(input.frameX, input.frameY) ?? [];
    const notJoined = input.frameId ? joinPlaceToFrame(id, input.frameId, frameX, frameY).reason : null;
    const reason = notJoined && `“${name}” was created, but it was not placed inside that frame: ${notJoined}`;
    const links = linkLocationRefs(refsOf(input), name);
    return { ok: true, reason, placeId: id, place: getPlace(id), ...links, strandedPredicted };
  });
