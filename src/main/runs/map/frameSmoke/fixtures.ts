/*
 * Supplies the assertions and short readers that the frame checks are written with. The assertions
 * end in one call that names what was expected and prints what was found; the readers turn stored
 * places and frames into plain arrays that can be compared in one go. Points on the globe are
 * written longitude first.
 */
import { isDeepStrictEqual } from 'node:util';
import { messageOf } from '../../../../shared/common/unknownValues';
import { resolveToGlobe } from '../../../../shared/map/frames/frameAnchors';
import type { MapPlace, PlaceKind, Point } from '../../../../shared/types/map/map';
import { assignPlaceToFrame, getFrame, parentChainOf } from '../../../db/queries/map/mapFrames';
import { getPlace, upsertPlace } from '../../../db/queries/map/mapPlaces';
import { must } from '../../kit/selfCheck';

const TOLERANCE = 1e-9;

const assertThat = (holds: boolean, what: string, found: unknown): void =>
  must(holds, `FRAME_SMOKE assertion failed: ${what}, but got ${JSON.stringify(found)}`);

export const same = (what: string, found: unknown, expected: unknown): void =>
  assertThat(isDeepStrictEqual(found, expected), what, found);

/** For numbers that were worked out, not stored as given. */
export function near(what: string, found: readonly (number | null | undefined)[], expected: readonly number[]): void {
  // A missing or null number becomes NaN, which fails the comparison. Found numbers beyond the
  // length of expected are not looked at.
  const holds = expected.every((number, at) => Math.abs((found[at] ?? Number.NaN) - number) < TOLERANCE);
  assertThat(holds, `${what} is ${expected.join(', ')}`, found);
}

export function says(what: string, warnings: readonly string[], words: string): void {
  assertThat(warnings.join('\n').includes(words), `${what} with "${words}"`, warnings);
}

export function throws(what: string, job: () => unknown, words: string): void {
  // Stays empty when the job returns normally, so a job that does not throw fails the search for
  // the words.
  const thrown: string[] = [];
  try {
    job();
  } catch (failure) {
    // The error's name stands in front of the message, so the words may also name an error class,
    // such as RegistrationError.
    thrown.push(`${failure instanceof Error && failure.name}: ${messageOf(failure)}`);
  }
  says(`${what} is refused`, thrown, words);
}

/** A place's id is its name. */
export function plantOn(frameId: string | null, name: string, placeKind: PlaceKind, point?: Point): void {
  // Without a frame the place stands on no map; with a frame but no point it becomes a member that
  // still lacks its position.
  upsertPlace({ id: name, name, placeKind });
  if (frameId) assignPlaceToFrame(name, frameId, point?.[0], point?.[1]);
}

export const namesOf = (named: readonly { name: string }[]): string[] => named.map(({ name }) => name);

/**
 * For a null thing each field reads undefined, which strict equality tells apart from a stored
 * null.
 */
export const fieldsOf = <Thing>(thing: Thing | null, ...fields: (keyof Thing)[]) =>
  fields.map((field) => thing?.[field]);

export const placeFields = (id: string, ...fields: (keyof MapPlace)[]) => fieldsOf(getPlace(id), ...fields);

export const lonLatOf = (id: string) => [getPlace(id)?.lon, getPlace(id)?.lat];

export function anchorOf(frameId: string) {
  const frame = getFrame(frameId);
  return [frame?.anchorTx, frame?.anchorTy, frame?.anchorScale, frame?.anchorRotationDeg];
}

export const onGlobe = (frameId: string, point: Point): Point => resolveToGlobe(parentChainOf(frameId), point);
