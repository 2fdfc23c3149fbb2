import type { GlideBasis } from '../../../../shared/types/timeline/storyClock';
import { TONE_TEXT } from '../../shared/tones';

export const sweepAxisWord = (basis: GlideBasis): string => (basis === 'story-time' ? 'story time' : 'scene order');

/** A class that sets the colour of the text; frames and fills take it from there. */
export const sweepAxisTint = (basis: GlideBasis): string => TONE_TEXT[basis === 'story-time' ? 'info' : 'accent'];
