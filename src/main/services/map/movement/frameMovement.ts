import { finishAtOnce, type Steps } from '../../../../shared/common/steps';
import {
  type FramePlane,
  frameMovementOf,
  planeOf,
  type StoryMovement,
  visitedPlaces,
} from '../../../../shared/map/frameMovement';
import { placesNeedingAttention } from '../../../../shared/map/frameMovement/attention';
import { movementOf } from '../../../../shared/map/movementModel';
import type { AttentionList, FrameMovement } from '../../../../shared/types/frameMovement';
import { listEventsWithChapter } from '../../../db/queries/timeline/storyEvents';
import { finishInSlices } from '../../tasks/inSlices';
import { assembleFrame } from '../frames/frameGraph';
import { type Book, presencesIn, readBook } from './movementGraph';

/** Fails for a map that isn't there. */
export const readPlane = (frameId: string): FramePlane => planeOf(assembleFrame(frameId));

export function* storyMovementIn(book: Book): Steps<StoryMovement> {
  const join = yield* presencesIn(book);
  const movement = yield* movementOf(join, book.events, book.lens);
  return { movement, frames: book.frames, visited: visitedPlaces(join, book.places) };
}

function* movementOn(plane: FramePlane, book: Book): Steps<FrameMovement> {
  return yield* frameMovementOf(plane, yield* storyMovementIn(book));
}

export const assembleFrameMovement = (frameId: string): FrameMovement =>
  finishAtOnce(movementOn(readPlane(frameId), readBook()));

/** The same for the page, whose other requests are answered meanwhile. */
export const assembleFrameMovementInSlices = (frameId: string): Promise<FrameMovement> =>
  finishInSlices(movementOn(readPlane(frameId), readBook()));

export async function assembleAttentionList(frameId: string): Promise<AttentionList> {
  const events = listEventsWithChapter();
  return placesNeedingAttention(await assembleFrameMovementInSlices(frameId), events);
}
