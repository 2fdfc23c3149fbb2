import type { Rotation } from '../../../../shared/map/drawing/globeGeometry';
import type { ZoomTransform } from '../../../../shared/map/drawing/mapPointer';
import { registerSeriesScopedStore } from '../../../stores/seriesScope';

/** How each map was left, for as long as the series stays open: two series can have maps of the same id. */

export interface GlobeView {
  rotation: Rotation;
  k: number;
}

export type FrameView = ZoomTransform;

let globeView: GlobeView | undefined;
const frameViews = new Map<string, FrameView>();

export const recallGlobeView = (): GlobeView | undefined => globeView;
export function rememberGlobeView(view: GlobeView): void {
  globeView = view;
}
function clearGlobeView(): void {
  globeView = undefined;
}

export const recallFrameView = (frameKey: string): FrameView | undefined => frameViews.get(frameKey);
export function rememberFrameView(frameKey: string, view: FrameView): void {
  frameViews.set(frameKey, view);
}

registerSeriesScopedStore('mapViews', () => {
  clearGlobeView();
  frameViews.clear();
});
