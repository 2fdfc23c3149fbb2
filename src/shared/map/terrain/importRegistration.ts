/*
 * Moves the features and places of an import through one solved registration. The registration is
 * solved from control points first; `registerImport` then applies it to copies of the features and
 * places and grows one bounding box around them. Coordinates may be nested to any depth, and
 * recursive helpers walk them down to the positions. A shape that leaves the finite range is
 * dropped whole and counted into a single warning.
 */
import type { Steps } from '../../common/steps';
import type { Point } from '../../types/map/map';
import type { Bbox, ImportFeature, ImportPlaceCandidate } from '../../types/map/terrain';
import type { ImportInputs } from './importInputs';
import { type ControlPoint, type Registration, solveRegistration } from './terrainRegistration';

/** Carries what an import offers into a frame's coordinates. */

export type RegisteredPlace = ImportPlaceCandidate & { at: Point };

export interface RegisteredImport {
  features: ImportFeature[];
  places: RegisteredPlace[];
  /**
   * Null as long as nothing with a position has been taken in.
   */
  bbox: Bbox | null;
  /**
   * Only what registering adds: the warnings in the inputs are not carried over.
   */
  warnings: string[];
}

/**
 * Tells a position from a list of them by its first entry. An empty list is no position, so it
 * counts zero vertices.
 */
const isPosition = (coords: unknown[]): coords is Point => typeof coords[0] === 'number';
const inside = (coords: unknown[]) => coords as unknown[][];

const transformCoords = (registration: Registration, coords: unknown[]): unknown[] =>
  isPosition(coords) ? registration.apply(coords) : inside(coords).map((inner) => transformCoords(registration, inner));

export const countVertices = (coords: unknown[]): number =>
  isPosition(coords) ? 1 : inside(coords).reduce((sum, inner) => sum + countVertices(inner), 0);

function extendBbox(bbox: Bbox | null, coords: unknown[]): Bbox | null {
  if (!isPosition(coords)) return inside(coords).reduce(extendBbox, bbox);
  const [x, y] = coords;
  // Without a box yet, the point makes its own: (3, 4) starts one with both corners at (3, 4).
  const { minX = x, minY = y, maxX = x, maxY = y } = bbox ?? {};
  return { minX: Math.min(minX, x), minY: Math.min(minY, y), maxX: Math.max(maxX, x), maxY: Math.max(maxY, y) };
}

/** It has to work backwards too: targets at one spot, or on one line, would crush the whole map onto them. */
export function solveImportRegistration(points: readonly ControlPoint[]): Registration {
  const registration = solveRegistration(points);
  // Source and target are swapped and the result is dropped, so this call matters only by failing.
  solveRegistration(
    points.map((p) => ({ importX: p.frameX, importY: p.frameY, frameX: p.importX, frameY: p.importY })),
  );
  return registration;
}

export function* registerImport(registration: Registration, inputs: ImportInputs): Steps<RegisteredImport> {
  const registered: RegisteredImport = { features: [], places: [], bbox: null, warnings: [] };
  let outOfRange = 0;

  /** A coordinate that is no longer finite would be stored as null. */
  function takeIntoBbox(coords: unknown[]): boolean {
    // `extendBbox` returns a new box, so a rejected shape leaves the old one as it was. NaN or an
    // infinity in any vertex reaches at least one bound, so testing the four bounds covers them
    // all.
    const grown = extendBbox(registered.bbox, coords);
    const isFinitelyFar = Object.values(grown ?? {}).every(Number.isFinite);
    if (isFinitelyFar) registered.bbox = grown;
    else outOfRange += 1;
    return isFinitelyFar;
  }

  for (const feature of inputs.features) {
    const coordinates = transformCoords(registration, feature.coordinates);
    if (takeIntoBbox(coordinates)) registered.features.push({ ...feature, coordinates });
    yield;
  }
  for (const place of inputs.places) {
    const at = registration.apply([place.importX, place.importY]);
    if (takeIntoBbox(at)) registered.places.push({ ...place, at });
    yield;
  }
  if (outOfRange > 0)
    registered.warnings.push(`${outOfRange} shape(s) or place(s) with coordinates out of range — skipped`);
  return registered;
}
