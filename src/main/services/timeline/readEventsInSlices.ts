import { readParticipantsAhead } from '../../db/queries/timeline/storyEvents';
import { readInSlices } from '../tasks/readInSlices';

/**
 * For a page's request that begins by listing the events: half of that is done in a turn of its own. What `read` answers
 * is an object that may hold a promise, so that nobody waits for it between the two.
 */
export const readEventsInSlices = <Answer extends object>(read: () => Answer): Promise<Answer> =>
  readInSlices(function* () {
    readParticipantsAhead();
    yield;
    return read();
  });
