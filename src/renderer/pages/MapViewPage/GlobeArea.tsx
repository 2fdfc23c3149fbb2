import { useMemo, useRef, useState } from 'react';
import { TIMELINE_TAB } from '../../../shared/app/links';
import { withheldNote } from '../../../shared/map/drawing/globeMarkers';
import { moverMember } from '../../../shared/map/movement/moverKeys';
import { isPositioned } from '../../../shared/map/places/placePositions';
import { demandOf } from '../../../shared/map/worklists/unplacedBox';
import { pxPerRem } from '../../appearance';
import { useGlobe } from '../../components/map/globe/useGlobe';
import { MapLegend } from '../../components/map/MapLegend';
import { NewLocationHere } from '../../components/map/NewLocationHere';
import { ArmedLine } from '../../components/map/places/ArmedLine';
import { UnplacedBox } from '../../components/map/places/UnplacedBox';
import { useOpenGround } from '../../components/map/useOpenGround';
import { Note } from '../../components/shared/status/Note';
import { useElementSize } from '../../hooks/useElementSize';
import { GlobeNotices } from './GlobeNotices';
import type { Jobs } from './useGlobePage';

type HintJobs = 'map' | 'view' | 'gestures' | 'tray' | 'drop';

/** In a narrower area the corner box reaches to the middle of the globe. */
const ROOM_FOR_BOX_REM = 44;

/** The globe, and what lies over it. */
export function GlobeArea(jobs: Jobs<HintJobs | 'movers' | 'writes' | 'placement' | 'registration' | 'drawing'>) {
  const { map, view, gestures, writes, placement, drop, drawing } = jobs;
  const { choreo, moverEd } = jobs.movers;
  const { places, relations, movement } = map;
  const { markerCensus } = drawing;
  const container = useRef<HTMLDivElement>(null);
  const widthRem = useElementSize(container).width / pxPerRem();
  const narrow = widthRem < ROOM_FOR_BOX_REM ? 'narrow' : null;
  const cramped = view.rightTab === TIMELINE_TAB ? 'timeline' : narrow;
  const [top, setTop] = useState<HTMLElement | null>(null);
  const [bottom, setBottom] = useState<HTMLElement | null>(null);
  const openGround = useOpenGround(view.editing, ({ placeId, reason }) =>
    view.attempt(async () => {
      if (reason) view.setNotice({ kind: 'refused', message: reason });
      await map.rereadPositions();
      view.handleAuditFocus(placeId);
      view.setRightTab('inspector');
    }),
  );
  const placeNames = useMemo(() => places.map(({ name }) => name), [places]);
  const demandByPlaceId = useMemo(
    () => (movement ? demandOf(places, movement.unplaced) : undefined),
    [places, movement],
  );

  useGlobe(container, {
    places,
    relations,
    fitAround: { top, bottom },
    showBasemap: drawing.showBasemap,
    selectedId: view.selectedId,
    onSelect: view.setSelectedId,
    focus: view.focus,
    onMarkerCensus: drawing.setMarkerCensus,
    onPlaceCommit: view.editing ? writes.handlePlaceCommit : undefined,
    placing: gestures.placing,
    onPlacePick: placement.handlePlacePick,
    boxDragActive: gestures.boxDragging,
    onBoxDropAt: placement.handleBoxDropAt,
    dropArmed: drop.dropArmed,
    onPlaceDrop: drop.handlePlaceDrop,
    onEmptyDrop: gestures.handleEmptyDrop,
    onOpenGroundClick: openGround.handleOpenGroundClick,
    moverFeed: choreo.moverFeed,
    onMoversClipped: choreo.setClipped,
    selectedMoverKey: moverEd.selectedMover,
    onGlyphClick: moverEd.onGlyphClick,
    onMoverStackClick: moverEd.onMoverStackClick,
    onMoverDrop: moverEd.handleMoverDrop,
  });

  return (
    <>
      <GlobeNotices {...jobs} />
      <div className="relative min-h-56 shrink-0 grow">
        <div ref={container} className="absolute inset-0" />
        {/* It keeps its room, so that the globe holds still under a hand that is about to point at it. */}
        <div
          ref={setTop}
          className="pointer-events-none absolute inset-x-3 top-1 flex h-11 items-center justify-center"
        >
          <Hint {...jobs} />
        </div>
        {(places.length > 0 || map.unplaced.length > 0) && (
          <UnplacedBox
            key={String(cramped)}
            cramped={cramped}
            lineRef={setBottom}
            places={places}
            unplaced={map.unplaced}
            demandByPlaceId={demandByPlaceId}
            armedPlaceId={gestures.placing?.id ?? null}
            pinnedPlaceId={view.searchPinnedPlaceId}
            missed={gestures.dropMissed && gestures.placing !== null}
            onArmPlace={placement.handleArmPlace}
            onDragStateChange={gestures.setBoxDragging}
          />
        )}
        {openGround.form && <NewLocationHere {...openGround.form} placeNames={placeNames} />}
      </div>
      {/* Where all doesn't fit, the play button comes into view before the legend. */}
      <div className="@max-xs/globe:order-last">
        <MapLegend signs={['place', 'provisional', 'relation', 'character or item', 'group or vessel']}>
          {map.data && markerCensus && <span>{withheldNote(markerCensus.markerCount, markerCensus.placeCount)}</span>}
        </MapLegend>
      </div>
    </>
  );
}

function armedWords({ gestures: { placing, moveArmed, dropMissed }, tray, drop }: Jobs<HintJobs>): string | null {
  if (placing) return `${dropMissed ? 'That was beside the globe. ' : ''}Click the globe where ${placing.name} lies.`;
  const mover = moveArmed ? moverMember(moveArmed) : tray.selectedUnplacedRow;
  if (!mover || !drop.dropArmed) return null;
  return `${dropMissed ? 'That missed every place. ' : ''}Click the place where ${mover.entityRef} is.`;
}

function idleWords({ map: { data, error }, view: { editing } }: Jobs<HintJobs>): string | null {
  if (!data) return error ? null : 'Loading the map…';
  if (editing) return 'Drag a place to move it, or click open ground to make a new Location there.';
  if (data.places.length === 0) {
    return 'No places yet. Derive map lists those of your story bible, and can place them once you have put one on the globe.';
  }
  if (data.places.some(isPositioned)) return null;
  return 'No place has a position yet. Put one on the globe; Re-derive then places those that are linked to it.';
}

/** What the next click on the globe will do. */
function Hint(jobs: Jobs<HintJobs>) {
  const { dropMissed, disarm } = jobs.gestures;
  const [armed, idle] = [armedWords(jobs), idleWords(jobs)];
  if (armed) {
    return (
      <div className="pointer-events-auto rounded-sm bg-bg">
        <ArmedLine missed={dropMissed} onCancel={() => disarm()}>
          {/* A place can bear a whole sentence as its name. */}
          <span title={armed} className="line-clamp-2">
            {armed}
          </span>
        </ArmedLine>
      </div>
    );
  }
  return (
    idle && (
      <div className="rounded-sm bg-bg px-2 text-center">
        <Note>{idle}</Note>
      </div>
    )
  );
}
