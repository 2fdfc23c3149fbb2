import { readParticipantsAhead } from '../../db/queries/timeline/storyEvents';
import { readInSlices } from './readInSlices';

/**
 * For a page's request that begins by listing the events: half of that is done in a turn of its own. The answer may hold
 * a promise but not be one, which would be waited for before it is known whether anything was written meanwhile.
 */
export const readEventsInSlices = <Answer extends object>(readAnswer: () => Answer): Promise<Answer> =>
  readInSlices(function* () {
    readParticipantsAhead();
    yield;
    return readAnswer();
  });
