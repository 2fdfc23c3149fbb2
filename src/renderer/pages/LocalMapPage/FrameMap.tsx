import { type ReactNode, useLayoutEffect, useMemo, useRef } from 'react';
import type { FrameGlyph, FrameMover } from '../../../shared/map/movement/choreography';
import type { FrameAssembly } from '../../../shared/types/map/frames';
import type { MoverFeed } from '../../components/map/drawing/options';
import { isFramePlaced } from '../../components/map/local/frameProjection';
import { useLocalMap } from '../../components/map/local/useLocalMap';
import type { MoverEditor } from '../../components/map/movers/useMoverEditor';
import { NewLocationHere } from '../../components/map/NewLocationHere';
import { useOpenGround } from '../../components/map/useOpenGround';
import type { MapView } from './useMapView';
import type { Placing } from './usePlacing';

/** The same list on every render: the drawing takes a new one for new content. */
const NOTHING: [] = [];

/** The drawing, with what lies over it: the children at its top, and the form for a new location. */
export function FrameMap({
  data,
  view,
  placing,
  ed,
  moverFeed,
  onOpenFrame,
  children,
}: {
  data: FrameAssembly | null;
  view: MapView;
  placing: Placing;
  ed: MoverEditor;
  moverFeed: MoverFeed<FrameMover, FrameGlyph>;
  onOpenFrame(frameId: string): void;
  children: ReactNode;
}) {
  const container = useRef<HTMLDivElement>(null);
  const frameId = data?.frame.id;
  const places = data?.places ?? NOTHING;
  const placeNames = useMemo(() => places.map(({ name }) => name), [places]);
  const { editing, group, moveArmed } = view;

  const offersGround = editing && data !== null && view.placing === null && moveArmed === null && !group;
  const ground = useOpenGround(offersGround, ({ placeId, name, reason }) => {
    placing.setReceipt(reason ?? `Created ${name} here (dashed until Mark as canon).`);
    return placing.refresh(placeId);
  });

  // The form hands the focus back to the map, and not to whichever button stands next to it.
  const formIsOpen = ground.form !== null;
  useLayoutEffect(() => {
    const map = container.current?.querySelector<HTMLElement>('[data-map]');
    return formIsOpen ? () => map?.focus() : undefined;
  }, [formIsOpen]);

  useLocalMap(container, {
    frameKey: frameId,
    places,
    terrainFeatures: data?.terrainFeatures ?? NOTHING,
    childFrames: data?.children ?? NOTHING,
    coordinateSpace: data?.coordinateSpace,
    fitNonce: view.fitNonce,
    selected: view.selected,
    onSelect: view.handleSelect,
    focus: view.focus,
    focusPoint: view.focusPoint,
    onEnterFrame: onOpenFrame,
    editing,
    placingPlaceId: view.placing,
    onMovePlace: placing.handleMovePlace,
    group,
    onMoveGroup: placing.handleMoveGroup,
    onOpenGroundClick: (pick, at) => ground.handleOpenGroundClick({ frameId, ...pick }, at),
    moverFeed: data && moverFeed,
    selectedMoverKey: ed.selectedMover,
    onGlyphClick: ed.onGlyphClick,
    onMoverStackClick: ed.onMoverStackClick,
    onMoverDrop: ed.handleMoverDrop,
    moverMoveArmed: moveArmed !== null,
    onArmedPlaceClick: (names) => moveArmed && ed.handleMoverDrop(moveArmed, names),
  });

  const isEmpty = data && data.terrainFeatures.length + data.children.length === 0 && !places.some(isFramePlaced);
  return (
    <div className="relative min-h-48 grow">
      <div ref={container} className="absolute inset-0" />
      {isEmpty && (
        <p className="pointer-events-none absolute inset-0 grid place-items-center p-10 text-center text-muted">
          {editing
            ? 'Click anywhere to make a location, or add one from the list.'
            : 'Nothing is on this frame yet. Press Edit to put places on it, or import terrain into it.'}
        </p>
      )}
      <div className="absolute inset-x-3 top-3 mx-auto max-h-[40%] w-fit max-w-[min(40rem,100%-1.5rem)] space-y-1 overflow-y-auto rounded-md bg-surface-raised shadow-raised empty:hidden">
        {children}
      </div>
      {ground.form && <NewLocationHere placeNames={placeNames} {...ground.form} />}
    </div>
  );
}
