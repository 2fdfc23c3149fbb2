import type { TimelineDeriveSummary } from '../timeline/storyClock';
import type { VoyageLegs } from '../timeline/voyage';
import { channel } from './channel';

export const CLOCK_CHANNELS = {
  'timeline:derive': channel<() => TimelineDeriveSummary>()({ write: 'series' }),
  'map:voyageLegs': channel<() => VoyageLegs>()(),
};
