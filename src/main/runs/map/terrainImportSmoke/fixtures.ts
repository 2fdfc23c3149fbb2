/*
 * Supplies the terrain import checks with tiny inputs and short, comparable outputs. Layers and
 * control points are built from bare names and numbers, while imports, frames and failures are
 * boiled down to arrays and strings. A check can then state a whole outcome as one literal and
 * hand it to the `Same` helper.
 */
import { isDeepStrictEqual } from 'node:util';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { ControlPoint } from '../../../../shared/map/terrain/terrainRegistration';
import type { AlignmentProposal } from '../../../../shared/types/ai/lanes';
import type { Point } from '../../../../shared/types/map/map';
import type { GeoJsonLayerInput } from '../../../../shared/types/map/terrain';
import { listPlaces } from '../../../db/queries/map/mapPlaces';
import { assembleFrame } from '../../../services/map/frames/frameGraph';
import { commitTerrainImport } from '../../../services/map/terrain/terrainImport';
import type { Recorder } from '../../kit/selfCheck';

export type Same = (label: string, found: unknown, expected: unknown) => void;

/**
 * Compares by content and strictly, so arrays match element by element and 1 is not '1'. The found
 * value goes along as the detail.
 */
export const sameOf =
  ({ ok }: Recorder): Same =>
  (label, found, expected) =>
    ok(label, isDeepStrictEqual(found, expected), found);

const fc = (features: unknown[]) => ({ type: 'FeatureCollection', features });

export const lines = (layer: string, ...all: number[][][]): GeoJsonLayerInput => ({
  layer,
  collection: fc(all.map((coordinates) => ({ geometry: { type: 'LineString', coordinates } }))),
});

/** The first stands at (1, 1), the second at (2, 2), and so on. */
export const markers = (...names: string[]): GeoJsonLayerInput => ({
  layer: 'markers',
  collection: fc(
    names.map((name, at) => ({ geometry: { type: 'Point', coordinates: [at + 1, at + 1] }, properties: { name } })),
  ),
});

export const pair = ([importX, importY]: Point, [frameX, frameY]: Point): ControlPoint => ({
  importX,
  importY,
  frameX,
  frameY,
});

/** Ten times as large, and moved by (100, 0). */
export const ENLARGED = [pair([0, 0], [100, 0]), pair([1, 0], [110, 0])];

/** Answers how many places were created, linked, preserved and pruned, and the warnings. */
export async function importNames(frameId: string, names: string[], alignments?: AlignmentProposal[]) {
  // The four counts come before the warnings, so a check may slice them off and read the first
  // warning at index 4.
  const done = await commitTerrainImport(frameId, [markers(...names)], [], undefined, { alignments });
  return [done.placesCreated, done.placesLinked, done.placesPreserved, done.placesPruned, ...done.warnings];
}

/**
 * Reads like `Mill 1,1`, or `Town null,null` for a member without a point.
 */
export const placesOn = (frameId: string): string[] =>
  assembleFrame(frameId).places.map(({ name, frameX, frameY }) => `${name} ${frameX},${frameY}`);

export const placeCalled = (name: string) => listPlaces().find((place) => place.name === name);

/**
 * Starting from a resolved promise turns a synchronous throw into a rejection as well. Null means
 * the job succeeded.
 */
export const failureOf = (job: () => unknown): Promise<string | null> =>
  Promise.resolve()
    .then(job)
    .then(() => null, messageOf);
