import { type RefObject, useEffect, useInsertionEffect, useLayoutEffect, useRef, useState } from 'react';
import { measureRoom, type Room, roomKey } from './fit';
import type { FitAround, MoverOptions } from './options';

/** For a gesture, which needs what the page says now and not what it said when the listener was added. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useInsertionEffect(() => {
    latest.current = value;
  });
  return latest;
}

export interface Drawing {
  surface: HTMLElement;
  fit(room: Room): void;
  drawMovers(): void;
  remove(): void;
}

/** Keeps one drawing in the container, fitted to its room and with its movers up to date. Null until there is one. */
export function useDrawing<Made extends Drawing>(
  containerRef: RefObject<HTMLElement | null>,
  { fitAround, moverFeed, selectedMoverKey }: MoverOptions<unknown, unknown> & { fitAround?: FitAround },
  create: (container: HTMLElement) => Made,
): Made | null {
  const [container, setContainer] = useState<HTMLElement | null>(null);
  const [drawing, setDrawing] = useState<Made | null>(null);
  const createRef = useLatest(create);

  // A page may show its container only once it has loaded.
  useLayoutEffect(() => setContainer(containerRef.current));

  useLayoutEffect(() => {
    const newDrawing = container && createRef.current(container);
    setDrawing(newDrawing);
    return () => newDrawing?.remove();
  }, [container, createRef]);

  const { top, bottom } = fitAround ?? {};
  useLayoutEffect(() => {
    if (!container || !drawing) return;
    let fitted = '';
    const refit = (): void => {
      const room = measureRoom(container, { top, bottom });
      if (roomKey(room) !== fitted) drawing.fit(room);
      fitted = roomKey(room);
    };
    refit();
    const sizes = new ResizeObserver(refit);
    for (const element of [container, top, bottom]) if (element) sizes.observe(element);
    return () => sizes.disconnect();
  }, [container, drawing, top, bottom]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: the drawing reads the selected mover by itself
  useLayoutEffect(() => {
    drawing?.drawMovers();
    return drawing ? moverFeed?.subscribe(drawing.drawMovers) : undefined;
  }, [drawing, moverFeed, selectedMoverKey]);

  return drawing;
}

/**
 * Carries out each request to show something once. `show` says whether it could: the request often comes before the
 * data. It then waits for them, but only until the author takes hold of the map herself.
 */
export function useViewRequest<Request extends { nonce: number }>(
  drawing: Drawing | null,
  request: Request | null | undefined,
  show: (request: Request) => boolean | undefined,
): void {
  const settledNonce = useRef<number>(undefined);
  useEffect(() => {
    if (!drawing || !request || request.nonce === settledNonce.current) return;
    const settle = (): void => {
      settledNonce.current = request.nonce;
    };
    if (show(request)) return settle();
    drawing.surface.addEventListener('pointerdown', settle);
    return () => drawing.surface.removeEventListener('pointerdown', settle);
  });
}
