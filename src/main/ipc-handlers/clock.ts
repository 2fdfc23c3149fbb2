/*
 * Answers two requests about story time. Deriving the timeline is a series write; the voyage legs
 * are a plain request.
 */
import { assembleVoyageLegs } from '../services/map/movement/voyageLegs';
import { deriveTimelineInSlices } from '../services/timeline/deriveTimeline';
import { handle, handleSeriesWrite } from './frame';

export function registerClockChannels(): void {
  handleSeriesWrite('timeline:derive', () => deriveTimelineInSlices());
  handle('map:voyageLegs', () => assembleVoyageLegs());
}
