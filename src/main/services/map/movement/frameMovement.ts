import { finishAtOnce } from '../../../../shared/common/steps';
import { type FramePlane, frameMovementOf, planeOf } from '../../../../shared/map/movement/frameMovement';
import { placesNeedingAttention } from '../../../../shared/map/movement/frameMovement/attention';
import type { AttentionList, FrameMovement } from '../../../../shared/types/map/frameMovement';
import { isExactGlobeFold } from '../../../db/queries/map/mapFrames';
import { listEventsWithChapter } from '../../../db/queries/timeline/storyEvents';
import { finishInSlices } from '../../tasks/inSlices';
import { readEventsInSlices } from '../../tasks/readEventsInSlices';
import { liesAcrossDateLine } from '../frames/frameGlobeRegistration';
import { assembleFrame } from '../frames/frameGraph';
import { type Book, movementSnapshot, readBook, storyMovementIn } from './movementGraph';

const planesOfBook = new WeakMap<Book, Map<string, FramePlane>>();

/** Fails for a map that isn't there. It is measured once for each reading of the book. */
export function readPlane(frameId: string, book: Book): FramePlane {
  const planes = planesOfBook.get(book) ?? new Map<string, FramePlane>();
  const cachedPlane = planes.get(frameId);
  if (cachedPlane) return cachedPlane;
  const members = book.places.flatMap((place) =>
    place.frames.filter((ref) => ref.frameId === frameId).map((ref) => ({ ...place, ...ref })),
  );
  const assembly = assembleFrame(frameId, members);
  const plane = planeOf(assembly, {
    liesAcrossDateLine: liesAcrossDateLine(frameId, book.places),
    rootIsBasemap: isExactGlobeFold(assembly.parentChain[0]),
  });
  planesOfBook.set(book, planes.set(frameId, plane));
  return plane;
}

export function assembleFrameMovement(frameId: string): FrameMovement {
  const book = readBook();
  return finishAtOnce(frameMovementOf(readPlane(frameId, book), finishAtOnce(storyMovementIn(book))));
}

/** All is read at once, and worked out by the function that it answers. */
function readFrameMovement(frameId: string): () => Promise<FrameMovement> {
  const { book, story } = movementSnapshot();
  const plane = readPlane(frameId, book);
  return async () => finishInSlices(frameMovementOf(plane, await story));
}

/** The same for the page, whose other requests are answered meanwhile. */
export const assembleFrameMovementInSlices = async (frameId: string): Promise<FrameMovement> =>
  (await readEventsInSlices(() => readFrameMovement(frameId)))();

export async function assembleAttentionList(frameId: string): Promise<AttentionList> {
  const { events, movement } = await readEventsInSlices(() => ({
    events: listEventsWithChapter(),
    movement: readFrameMovement(frameId),
  }));
  return placesNeedingAttention(await movement(), events);
}
