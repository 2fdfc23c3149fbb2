import { useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import type { MapFrame, VesselWaypoint } from '../../../../shared/types/map/map';
import type { VoyageAfterChange } from '../../../../shared/types/map/movement';
import type { LegReading, ReadingSlot } from '../../../../shared/types/timeline/voyage';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { Button, IconButton } from '../../shared/buttons/Button';
import { SearchChoice } from '../../shared/fields/SearchChoice';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { PanelGroup } from '../places/PanelGroup';
import { PanelList } from '../places/PanelList';
import { PLACE_NOUN } from '../places/PlaceChoice';

async function readChoices() {
  const [{ events }, { places }] = await Promise.all([taleweft.timeline.assemble(), taleweft.map.assemble()]);
  return {
    firstSeq: events[0]?.seqIndex,
    scenes: events.map(({ id, seqIndex, title }) => ({ value: id, label: `${seqIndex} · ${title}` })),
    places: places.map(({ id, name }) => ({ value: id, label: name })),
  };
}

async function readVoyage(frameId: string) {
  const [stops, { readings }] = await Promise.all([taleweft.map.vesselWaypoints(frameId), taleweft.map.voyageLegs()]);
  return { stops, legs: readings.filter(({ leg }) => leg.frameId === frameId) };
}

async function readPosition(frameId: string, seqIndex: number | undefined) {
  const positions = seqIndex === undefined ? [] : await taleweft.map.vesselPositions(seqIndex);
  return positions.find((position) => position.frameId === frameId);
}

/** The stops of a vessel, and what the story's dates and prose say of the legs between them. */
export function VesselVoyagePanel({
  frame,
  memberCount,
  onChanged,
}: {
  frame: MapFrame;
  memberCount: number;
  onChanged?(): void;
}) {
  const frameId = frame.id;
  const choices = useRequest(readChoices, []);
  const voyage = useRequest(() => readVoyage(frameId), [frameId]);
  const firstSeq = choices.data?.firstSeq;
  const position = useRequest(() => readPosition(frameId, firstSeq), [frameId, firstSeq], [voyage.data]).data;
  const { stops = [], legs = [] } = voyage.data ?? {};

  const [outcome, setOutcome] = useState<string | null>(null);
  const write = useAction(async (change: () => Promise<VoyageAfterChange>) => {
    setOutcome(null);
    const { applied } = await change();
    setOutcome(applied?.sentence ?? null);
    voyage.reload();
    onChanged?.();
  });
  const addStop = (eventId: string, placeId: string) =>
    write.run(async () => {
      const answer = await taleweft.map.setVesselWaypoint({ frameId, eventId, placeId });
      if (!answer.ok) throw new Error(answer.reason || 'The voyage could not be written.');
      return answer;
    });
  const removeStop = ({ id }: VesselWaypoint) => write.run(() => taleweft.map.deleteVesselWaypoint({ id, frameId }));

  return (
    <PanelGroup
      title="Voyage"
      note={`Where ${frame.name} is, scene by scene. The ${counted(memberCount, 'place')} aboard it take its position, and keep it if they ever leave.`}
    >
      {position && <Aside>{position.sentence}</Aside>}
      <Failure sentence={voyage.failure} onRetry={voyage.reload} />
      <PanelList
        label="Stops"
        height="tall"
        rowRem={2.5}
        rows={stops}
        rowKey={({ id }) => id}
        renderRow={({ seqIndex, placeName, lat }) => (
          <p className="text-sm wrap-anywhere text-muted">
            {`${seqIndex} · `}
            <span className="font-serif text-base text-text-strong">{placeName}</span>
            {lat === null && <span className="text-warning-text"> · not on the globe</span>}
          </p>
        )}
        actions={(stop) => (
          <IconButton
            small
            icon="×"
            label={`Remove the stop at ${stop.placeName}`}
            disabled={write.busy}
            onClick={() => void removeStop(stop)}
          />
        )}
      />
      {stops.length > 1 && <Legs legs={legs} />}
      {stops.length === 1 && (
        <Aside>
          One stop is a position, not a passage. Add a second and the distance, the time it claims and the rate that
          implies will be read out here.
        </Aside>
      )}
      <Failure sentence={choices.failure} onRetry={choices.reload} />
      {choices.data && <AddStop {...choices.data} busy={write.busy} onAdd={addStop} />}
      {write.failure && (
        <Note role="alert" tone="warning">
          {write.failure}
        </Note>
      )}
      {outcome && <Note role="status">{outcome}</Note>}
    </PanelGroup>
  );
}

const Aside = ({ children }: { children: string }) => (
  <Note>
    <em>{children}</em>
  </Note>
);

function AddStop({
  scenes,
  places,
  busy,
  onAdd,
}: Awaited<ReturnType<typeof readChoices>> & { busy: boolean; onAdd(eventId: string, placeId: string): unknown }) {
  const [eventId, setEventId] = useState(scenes[0]?.value ?? '');
  const [placeId, setPlaceId] = useState(places[0]?.value ?? '');
  return (
    <>
      <SearchChoice
        wide
        label="Scene"
        noun={{ one: 'scene', many: 'scenes' }}
        value={eventId}
        options={scenes}
        onChange={setEventId}
      />
      <SearchChoice wide label="Place" noun={PLACE_NOUN} value={placeId} options={places} onChange={setPlaceId} />
      <Button small disabled={busy || !eventId || !placeId} onClick={() => onAdd(eventId, placeId)}>
        Add stop
      </Button>
    </>
  );
}

const Legs = ({ legs }: { legs: readonly LegReading[] }) => (
  <>
    <h4 className="pt-1 text-sm font-medium">Between the stops — distance, and every rate reading separately</h4>
    {legs.length === 0 && <Aside>No passage between these stops could be read.</Aside>}
    <PanelList
      label="Legs"
      height="tall"
      rowRem={9}
      rows={legs}
      rowKey={({ leg }) => `${leg.fromWaypointId} ${leg.toWaypointId}`}
      renderRow={(reading) => <LegRow reading={reading} />}
    />
  </>
);

/** The three rates rest on different things, and are never blended into one. */
const LegRow = ({ reading }: { reading: LegReading }) => (
  <div className="space-y-1">
    <Note tone="plain">{reading.sentence}</Note>
    <ReadingChip slot={reading.impliedRate} />
    <ReadingChip slot={reading.statedRate} />
    <ReadingChip slot={reading.defaultRate} />
  </div>
);

const ReadingChip = ({ slot }: { slot: ReadingSlot }) =>
  slot.present ? (
    <p className="border-l-2 border-accent pl-2 text-xs wrap-anywhere">
      <strong>{slot.reading.label}</strong>
      {` · ${slot.reading.detail}`}
    </p>
  ) : (
    <p className="border-l-2 border-border pl-2 text-xs wrap-anywhere text-muted">{`— ${slot.absent.reason}`}</p>
  );
