/*
 * Plants places, frames and scenes in the open series by upsert, so planting an id again updates
 * it. The helpers `who`, `item` and `at` build the cast that `plantScene` stores.
 */
import type { FrameKind, PlaceKind, PositionSource } from '../../../shared/types/map/map';
import type { EventParticipant, ParticipantKind } from '../../../shared/types/timeline/timeline';
import { upsertFrame } from '../../db/queries/map/mapFrames';
import { upsertPlace } from '../../db/queries/map/mapPlaces';
import { type StoryEventInput, setParticipants, upsertEvent } from '../../db/queries/timeline/storyEvents';

/** Small worlds for whatever moves. A place's or a frame's id is its name, a scene's "s" and its seq index. */

export function plantPlace(
  name: string,
  [lat, lon]: [lat?: number, lon?: number] = [],
  placeKind: PlaceKind = 'settlement',
  positionSource: PositionSource = 'anchored',
): void {
  upsertPlace({ id: name, name, placeKind, lat, lon, positionSource });
}

export function plantFrame(name: string, frameKind: FrameKind, parentFrameId: string | null = null): void {
  upsertFrame({ id: name, name, frameKind, parentFrameId });
}

/**
 * The usual role applies when the argument is left out. An explicit null is kept, giving a
 * participant without a role.
 */
const taking =
  (entityKind: ParticipantKind, usualRole: string) =>
  (entityRef: string, role: string | null = usualRole): EventParticipant => ({ entityKind, entityRef, role });

export const who = taking('character', 'present');
export const item = taking('item', 'present');
export const at = taking('location', 'setting');

export function plantScene(seqIndex: number, cast: EventParticipant[], more: Partial<StoryEventInput> = {}): void {
  // `more` comes last and may replace the id. The cast is stored under the resulting id, so two
  // scenes can share a seq index.
  const event = { id: `s${seqIndex}`, seqIndex, title: `Scene ${seqIndex}`, ...more };
  upsertEvent(event);
  setParticipants(event.id, cast);
}
