import { eq, getTableColumns, type SQL, sql } from 'drizzle-orm';
import { isOneOf } from '../../../../../shared/common/unknownValues';
import { chainOf } from '../../../../../shared/map/frames/frameAnchors';
import { FRAME_KINDS, type FrameKind, type MapFrame } from '../../../../../shared/types/map/map';
import { getDatabase, type SeriesDatabase, schema } from '../../../database';
import { perConnection } from '../../../perConnection';
import { insertedRow } from '../../common/returnedRows';

const { mapFrames } = schema;
const { createdAt, updatedAt, ...frameColumns } = getTableColumns(mapFrames);

export type FrameInput = Pick<MapFrame, 'id' | 'name'> & { frameKind: string } & Partial<Omit<MapFrame, 'frameKind'>>;

export const noSuchFrame = (id: string): string => `There is no frame with id "${id}".`;

function assertFrameKind(kind: string): asserts kind is FrameKind {
  if (isOneOf(FRAME_KINDS, kind)) return;
  throw new Error(`"${kind}" is not a kind of map frame. The kinds are: ${FRAME_KINDS.join(', ')}.`);
}

const listWhere = (where?: SQL): MapFrame[] =>
  getDatabase().select(frameColumns).from(mapFrames).where(where).orderBy(mapFrames.name).all();

/** By the bytes of their names. */
export const listFrames = (): MapFrame[] => listWhere();
export const listChildFrames = (parentId: string): MapFrame[] => listWhere(eq(mapFrames.parentFrameId, parentId));

const frameWithId = perConnection((series: SeriesDatabase) =>
  series
    .select(frameColumns)
    .from(mapFrames)
    .where(eq(mapFrames.id, sql.placeholder('id')))
    .prepare(),
);

export const getFrame = (id: string): MapFrame | null => frameWithId(getDatabase()).get({ id }) ?? null;

export const parentChainOf = (frameId: string): MapFrame[] => chainOf(frameId, getFrame);

function wholeRow({ id, name, frameKind, ...placement }: FrameInput) {
  assertFrameKind(frameKind);
  const { parentFrameId = null, rootLat = null, rootLon = null } = placement;
  const { anchorTx = 0, anchorTy = 0, anchorScale = 1, anchorRotationDeg = 0 } = placement;
  return {
    id,
    name,
    frameKind,
    parentFrameId,
    rootLat,
    rootLon,
    anchorTx,
    anchorTy,
    anchorScale,
    anchorRotationDeg,
    updatedAt: new Date().toISOString(),
  };
}

/** Writes the whole frame: without its parent and anchor it becomes a root with the identity anchor. */
export function upsertFrame(frame: FrameInput): void {
  const row = wholeRow(frame);
  getDatabase().insert(mapFrames).values(row).onConflictDoUpdate({ target: mapFrames.id, set: row }).run();
}

export function createChildFrame(
  child: Pick<FrameInput, 'id' | 'name' | 'frameKind'> & { parentFrameId: string; anchorTx: number; anchorTy: number },
): MapFrame {
  const { id, name, frameKind, parentFrameId, anchorTx, anchorTy } = child;
  const row = wholeRow({ id, name, frameKind, parentFrameId, anchorTx, anchorTy });
  if (!getFrame(parentFrameId)) throw new Error(`createChildFrame: no parent frame with id "${parentFrameId}"`);
  return insertedRow(getDatabase().insert(mapFrames).values(row).returning(frameColumns));
}

export function changeFrame(id: string, changes: Partial<Omit<MapFrame, 'id'>>): void {
  getDatabase()
    .update(mapFrames)
    .set({ ...changes, updatedAt: new Date().toISOString() })
    .where(eq(mapFrames.id, id))
    .run();
}

export const setFrameAnchor = (
  id: string,
  anchorTx: number,
  anchorTy: number,
  anchorScale: number,
  anchorRotationDeg: number,
  rootLat: number | null,
  rootLon: number | null,
): void => changeFrame(id, { anchorTx, anchorTy, anchorScale, anchorRotationDeg, rootLat, rootLon });

export const setChildFrameAnchor = (
  id: string,
  anchorTx: number,
  anchorTy: number,
  anchorScale: number,
  anchorRotationDeg: number,
): void => changeFrame(id, { anchorTx, anchorTy, anchorScale, anchorRotationDeg });

export function setFrameKind(id: string, frameKind: string): MapFrame | null {
  assertFrameKind(frameKind);
  changeFrame(id, { frameKind });
  return getFrame(id);
}
