import type { VariantAxes } from '../../../shared/audits/crossVariant';
import { auditFrame } from '../../../shared/audits/frameAudit';
import { type AuditSnapshot, globeContext, globeLegVerdicts } from '../../../shared/audits/legs';
import { auditGlobe } from '../../../shared/audits/spatialAudit';
import { finishAtOnce, type Steps } from '../../../shared/common/steps';
import type { FramePlane, StoryMovement } from '../../../shared/map/movement/frameMovement';
import type { FrameAuditResult, SpatialAuditResult } from '../../../shared/types/audits/audit';
import { keptUntilWritten } from '../../db/keptUntilWritten';
import { readParticipantsAhead } from '../../db/queries/timeline/storyEvents';
import { readPlane } from '../map/movement/frameMovement';
import { type Book, movementSnapshot, readBook, storyMovementIn } from '../map/movement/movementGraph';
import { finishInSlices } from '../tasks/inSlices';
import { readEventsInSlices } from '../tasks/readEventsInSlices';
import { readInSlices } from '../tasks/readInSlices';
import { loadVariantAxes } from './variantAxes';

/**
 * The audits of the globe and of the local maps. All is read before anything is judged, so those that run in slices judge
 * the series as it was at one moment.
 */

function* snapshotOf(book: Book, axes: VariantAxes, storyMovement?: StoryMovement): Steps<AuditSnapshot> {
  const story = storyMovement ?? (yield* storyMovementIn(book));
  const context = globeContext(book);
  return { ...story, context, axes, globeLegs: yield* globeLegVerdicts(context, story.movement.movements) };
}

const auditSnapshot = keptUntilWritten(async () => {
  const { book, story } = movementSnapshot();
  const axes = loadVariantAxes();
  return finishInSlices(snapshotOf(book, axes, await story));
});

function* ofGlobe(book = readBook(), axes = loadVariantAxes()): Steps<SpatialAuditResult> {
  return yield* auditGlobe(yield* snapshotOf(book, axes));
}

function* ofFrame(
  frameId: string,
  book = readBook(),
  plane = readPlane(frameId, book),
  axes = loadVariantAxes(),
): Steps<FrameAuditResult> {
  return yield* auditFrame(yield* snapshotOf(book, axes), plane);
}

export interface AuditsOfAllMaps {
  spatial: SpatialAuditResult;
  /** By the names of the maps. */
  frames: FrameAuditResult[];
}

function* ofAllMaps(planes: readonly FramePlane[], book: Book, axes: VariantAxes): Steps<AuditsOfAllMaps> {
  const snapshot = yield* snapshotOf(book, axes);
  const spatial = yield* auditGlobe(snapshot);
  const frames: FrameAuditResult[] = [];
  for (const plane of planes) frames.push(yield* auditFrame(snapshot, plane));
  return { spatial, frames };
}

export const assembleSpatialAudit = (): SpatialAuditResult => finishAtOnce(ofGlobe());
export async function assembleSpatialAuditInSlices(): Promise<SpatialAuditResult> {
  const { snapshot } = await readEventsInSlices(() => ({ snapshot: auditSnapshot() }));
  return finishInSlices(auditGlobe(await snapshot));
}

export const assembleFrameContinuityAudit = (frameId: string): FrameAuditResult => finishAtOnce(ofFrame(frameId));
export async function assembleFrameContinuityAuditInSlices(frameId: string): Promise<FrameAuditResult> {
  const { plane, snapshot } = await readEventsInSlices(() => ({
    plane: readPlane(frameId, movementSnapshot().book),
    snapshot: auditSnapshot(),
  }));
  return finishInSlices(auditFrame(await snapshot, plane));
}

/** Measuring the local maps takes a turn for each. */
function* readAllMaps() {
  readParticipantsAhead();
  yield;
  const book = readBook();
  const planes: FramePlane[] = [];
  for (const { id } of book.frames) {
    yield;
    planes.push(readPlane(id, book));
  }
  return { book, planes, axes: loadVariantAxes() };
}

/** The globe and every local map, with the movement and the globe's verdicts worked out once for all. */
export async function auditAllMaps(): Promise<AuditsOfAllMaps & { book: Book }> {
  const { book, planes, axes } = await readInSlices(readAllMaps);
  return { book, ...(await finishInSlices(ofAllMaps(planes, book, axes))) };
}
