import type { TimelineDeriveSummary } from '../storyClock';
import type { VoyageLegs } from '../voyage';
import { channel } from './channel';

export const CLOCK_CHANNELS = {
  'timeline:derive': channel<() => TimelineDeriveSummary>()({ write: 'series' }),
  'map:voyageLegs': channel<() => VoyageLegs>()(),
};
