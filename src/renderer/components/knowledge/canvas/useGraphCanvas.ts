import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import type { Positions } from '../../../../shared/knowledge/view/graphArrangements';
import type { GraphScene } from '../../../../shared/knowledge/view/graphScene';
import { useCanvasTextScale } from '../../../appearance';
import { useCanvasPalette } from '../../../canvasPalette';
import { useElementSize } from '../../../hooks/useElementSize';
import { NAME_FACE } from './drawLabels';
import { type CanvasEvents, GraphCanvas } from './GraphCanvas';
import { recallGraphView, rememberGraphView } from './viewMemory';

interface Options extends Omit<CanvasEvents, 'onViewChange' | 'onCrowding'> {
  scene: GraphScene;
  /** Each new set of them is framed once; a change of the scene alone never moves the view. */
  positions: Positions | null;
  canDrag: boolean;
  /** Under which the view is remembered. */
  viewKey: string;
}

/** Keeps a live canvas in the container. It is `crowded` while it leaves out the names. */
export function useGraphCanvas(container: RefObject<HTMLElement | null>, options: Options) {
  const { scene, positions, canDrag, viewKey } = options;
  const canvas = useRef<GraphCanvas | null>(null);
  const [crowded, onCrowding] = useState(false);
  const { width, height } = useElementSize(container);
  const palette = useCanvasPalette();
  const textScale = useCanvasTextScale();

  const events = useEffectEvent(
    (): CanvasEvents => ({ ...options, onCrowding, onViewChange: (view) => rememberGraphView(viewKey, view) }),
  );
  const open = useEffectEvent(
    (element: HTMLElement) =>
      new GraphCanvas(element, { scene, palette, width, height, textScale, canDrag }, () => events()),
  );

  useLayoutEffect(() => {
    const opened = container.current && open(container.current);
    canvas.current = opened;
    // A canvas doesn't notice a font that arrives after it was drawn.
    void document.fonts.load(`1rem ${NAME_FACE}`).then(() => canvas.current?.paint(), console.error);
    return () => {
      opened?.close();
      canvas.current = null;
    };
  }, [container]);

  useLayoutEffect(() => {
    canvas.current?.show({ scene, palette, width, height, textScale, canDrag });
  }, [scene, palette, width, height, textScale, canDrag]);

  useLayoutEffect(() => {
    if (positions?.size) canvas.current?.frame([...positions.values()], recallGraphView(viewKey));
  }, [positions, viewKey]);

  // The window may be moved to a screen with finer pixels.
  useEffect(() => {
    const ratio = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    ratio.onchange = () => canvas.current?.paint();
    return () => {
      ratio.onchange = null;
    };
  }, []);

  return { canvas, crowded };
}
