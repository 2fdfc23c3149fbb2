import type { MapFrame } from '../../../../../shared/types/map/map';
import { getFrame } from '../../../../db/queries/map/mapFrames';

export function requireFrame(caller: string, frameId: string): MapFrame {
  const frame = getFrame(frameId);
  if (!frame) throw new Error(`${caller}: no frame with id "${frameId}"`);
  return frame;
}
