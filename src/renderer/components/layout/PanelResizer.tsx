import { type KeyboardEvent, type PointerEvent, useEffect, useState } from 'react';
import { CANVAS_FLOOR_REM, type PanelId, resolvePanelWidth, specFor } from '../../../shared/app/panelWidths';
import { applyPanelWidth, pxPerRem, readPanelWidth } from '../../appearance';

const KEY_STEP_REM = 1;

/** The handle on one edge of a panel: dragged, or moved with the keys. */
export function PanelResizer({
  panel,
  edge,
  availablePx,
  onCommit,
}: {
  panel: PanelId;
  edge: 'left' | 'right';
  /** The width of the drawing beside the panel, which a drag never eats up. */
  availablePx?(): number;
  /** Once a drag or a key press has settled. */
  onCommit(rem: number): void;
}) {
  const { label, defaultRem, minRem, maxRem } = specFor(panel);
  const [announced, setAnnounced] = useState(defaultRem);
  useEffect(() => setAnnounced(readPanelWidth(panel)), [panel]);

  /** Less than the author's width where the window has no room for that. */
  function drawnRem(handle: HTMLElement): number {
    const chosenRem = readPanelWidth(panel);
    const shownRem = (handle.parentElement?.getBoundingClientRect().width ?? 0) / pxPerRem();
    return shownRem > 0 && shownRem < chosenRem - 0.1 ? shownRem : chosenRem;
  }

  function settle(desiredRem: number): number {
    const spare = availablePx?.();
    const ceiling = Number.isFinite(spare)
      ? readPanelWidth(panel) + Number(spare) / pxPerRem() - CANVAS_FLOOR_REM
      : undefined;
    return applyPanelWidth(panel, resolvePanelWidth(desiredRem, panel, ceiling));
  }

  function commit(rem: number): void {
    setAnnounced(rem);
    onCommit(rem);
  }

  function drag(press: PointerEvent<HTMLElement>): void {
    if (press.button !== 0) return;
    const handle = press.currentTarget;
    const startRem = drawnRem(handle);
    const outwards = edge === 'right' ? 1 : -1;
    let newRem = startRem;
    const follow = (move: globalThis.PointerEvent): void => {
      newRem = settle(startRem + (outwards * (move.clientX - press.clientX)) / pxPerRem());
    };
    const listening = new AbortController();
    const release = (): void => {
      listening.abort();
      if (handle.hasPointerCapture(press.pointerId)) handle.releasePointerCapture(press.pointerId);
      commit(newRem);
    };
    handle.setPointerCapture(press.pointerId);
    handle.addEventListener('pointermove', follow, listening);
    handle.addEventListener('pointerup', release, listening);
    handle.addEventListener('pointercancel', release, listening);
  }

  function press(event: KeyboardEvent<HTMLElement>): void {
    const current = drawnRem(event.currentTarget);
    const desiredRem = new Map([
      ['ArrowLeft', current - KEY_STEP_REM],
      ['ArrowRight', current + KEY_STEP_REM],
      ['Home', minRem],
      ['End', maxRem],
    ]).get(event.key);
    if (desiredRem === undefined) return;
    event.preventDefault();
    commit(settle(desiredRem));
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a rule between paragraphs can't be dragged
    <div
      role="separator"
      aria-orientation="vertical"
      aria-label={`Resize ${label}`}
      aria-valuenow={Math.round(announced)}
      aria-valuemin={minRem}
      aria-valuemax={maxRem}
      title={`Drag to resize ${label} — or focus and use ← → Home End. Double-click to reset.`}
      tabIndex={0}
      onPointerDown={drag}
      onKeyDown={press}
      onDoubleClick={() => commit(settle(defaultRem))}
      className={`group absolute inset-y-0 z-raised w-2 cursor-col-resize touch-none outline-none ${edge === 'right' ? '-right-1' : '-left-1'}`}
    >
      <span className="mx-auto block h-full w-[0.125rem] group-hover:bg-accent group-focus-visible:bg-accent" />
    </div>
  );
}
