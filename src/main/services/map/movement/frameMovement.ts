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
export function readPlane(frameId: string, { places }: Book): FramePlane {
  const members = places.flatMap((place) =>
    place.frames.filter((ref) => ref.frameId === frameId).map((ref) => ({ ...place, ...ref })),
  );
  return planeOf(assembleFrame(frameId, members));
}

export function* storyMovementIn(book: Book): Steps<StoryMovement> {
  const join = yield* presencesIn(book);
  const movement = yield* movementOf(join, book.events, book.lens);
  return { movement, frames: book.frames, visited: visitedPlaces(join, book.places) };
}

/** The defaults are read at the call, and so at one moment, however long the steps take. */
function* movementOn(frameId: string, book = readBook(), plane = readPlane(frameId, book)): Steps<FrameMovement> {
  return yield* frameMovementOf(plane, yield* storyMovementIn(book));
}

export const assembleFrameMovement = (frameId: string): FrameMovement => finishAtOnce(movementOn(frameId));

/** The same for the page, whose other requests are answered meanwhile. */
export const assembleFrameMovementInSlices = (frameId: string): Promise<FrameMovement> =>
  finishInSlices(movementOn(frameId));

export async function assembleAttentionList(frameId: string): Promise<AttentionList> {
  const events = listEventsWithChapter();
  return placesNeedingAttention(await assembleFrameMovementInSlices(frameId), events);
}
