import { counted } from '../../../../../shared/common/counted';
import { isPositioned } from '../../../../../shared/map/places/placePositions';
import type { MapFrame, MapPlace } from '../../../../../shared/types/map/map';
import type { LocationLinkCandidate } from '../../../../../shared/types/map/places';
import { Button } from '../../../shared/buttons/Button';
import { Note } from '../../../shared/status/Note';

export interface FrameNoteProps {
  places: readonly MapPlace[];
  frames: readonly MapFrame[];
  onOpenFrame(placeId: string, frameId: string): void;
}

/** What a connection covers, and what still keeps its scenes off the globe. */
export function ConnectedNote({
  row: { linkedTo, eventCount },
  focused,
  rowCost,
  ...frameNote
}: FrameNoteProps & { row: LocationLinkCandidate; focused: boolean; rowCost: number | undefined }) {
  const scenes = eventCount === 1 ? 'this scene' : `these ${eventCount} scenes`;
  const rows = rowCost === undefined ? '' : `, ${counted(rowCost, 'row')} in all`;
  return (
    <div className="space-y-1 border-l-2 border-border pl-2.5">
      {focused && (
        <Note tone="plain">
          These words are already connected to <strong>{linkedTo}</strong>.
        </Note>
      )}
      <Note>
        Connecting is per <em>sentence</em>
        {`, not per person — one connection covers everyone in ${scenes}${rows}.`}
      </Note>
      <FrameNote placeName={linkedTo} {...frameNote} />
    </div>
  );
}

function FrameNote({ placeName, places, frames, onOpenFrame }: FrameNoteProps & { placeName: string | null }) {
  const place = places.find(({ name }) => name === placeName);
  const unanchored = place?.frames
    .flatMap(({ frameId }) => frames.filter(({ id }) => id === frameId))
    .find(({ rootLat, rootLon }) => rootLat === null && rootLon === null);
  if (!place) return null;
  if (!unanchored) {
    return (
      !isPositioned(place) && (
        <Note tone="warning">
          {`${place.name} has no position yet, so its scenes stay on the Movers list even though they are connected. Place it on the globe, and they clear.`}
        </Note>
      )
    );
  }
  const { id, name, frameKind } = unanchored;
  if (frameKind !== 'vessel') {
    return (
      <Note tone="warning">
        {`${name} is not anchored to the globe yet, so its scenes stay on the Movers list even though they are connected. Anchor the ${frameKind}, and they clear.`}
      </Note>
    );
  }
  return (
    <Note>
      {`${name} is a vessel, so it has no fixed point on the globe — it is wherever the story has it. Give it a voyage and everything aboard travels with it. `}
      <Button tone="link" onClick={() => onOpenFrame(place.id, id)}>
        Open its voyage →
      </Button>
    </Note>
  );
}
