import { routeOf } from '../../../../shared/map/movement/asideStops';
import { lastStopAt, scenePosAt } from '../../../../shared/map/movement/choreography';
import type { MoverEditor } from './useMoverEditor';

/** The names of a mover's last place and of the last movement scene at a position. */
export function whereabouts({ c, nameOfPlace }: MoverEditor, moverKey: string, seqIndex: number) {
  const stop = lastStopAt(routeOf(c.waypointsOf(moverKey)), seqIndex);
  const scene = c.scenes[scenePosAt(c.scenes, seqIndex) - 1];
  return {
    where: stop && (nameOfPlace(stop.placeId) ?? stop.placeName),
    scene: scene === undefined ? undefined : c.sceneLabels.get(scene),
  };
}
