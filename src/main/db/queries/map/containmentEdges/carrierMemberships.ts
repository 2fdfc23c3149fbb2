/*
 * Records which characters, props and frames are inside a frame, and over which scenes, as
 * containment edges whose parent is a frame. A new stay is trimmed, then checked for a name,
 * existing scenes, a forward range, nesting loops and rival drivers, and written only if no check
 * gives a reason against it. Refusals come back as sentences in the result and are not thrown.
 * Drivers share the same table under their own relation, which runs the other way: the frame takes
 * its place from the character.
 */
import { and, eq, ne, notInArray, or } from 'drizzle-orm';
import { isOneOf } from '../../../../../shared/common/unknownValues';
import type { MapFrame } from '../../../../../shared/types/map/map';
import {
  DRIVES_RELATION,
  type EventRange,
  type FrameMembership,
  MEMBER_KINDS,
  type MembershipRequest,
  type MembershipResult,
} from '../../../../../shared/types/map/movement';
import { getDatabase, schema } from '../../../database';
import { countRows } from '../../common/countRows';
import { getFrame } from '../mapFrames';
import { DEFAULT_RELATION, putEdge, removeEdges } from './edges';

/** Characters, props and frames inside a frame: aboard a ship, travelling with a group, in a wardrobe. */

const { containmentEdges: edges, mapFrames, storyEvents } = schema;

const isMembership = eq(edges.parentKind, 'frame');
const isInto = (frameId: string) => and(isMembership, eq(edges.parentRef, frameId));
const isOfFrame = (frameId: string) => and(eq(edges.childKind, 'frame'), eq(edges.childRef, frameId));

type Stay = Pick<FrameMembership, 'subjectKind' | 'subjectRef' | 'relation'> & EventRange;
type Span = [from: number, to: number];

const noMapFrame = (id: string): string => `There is no map frame with id "${id}".`;

/**
 * Null means that no such scene exists. A scene at index 0 still answers 0, because ?? replaces
 * only null and undefined.
 */
const seqOf = (eventId: string): number | null =>
  getDatabase().select({ seq: storyEvents.seqIndex }).from(storyEvents).where(eq(storyEvents.id, eventId)).get()?.seq ??
  null;

/** Null when an end names a scene that isn't there. */
function spanOf({ fromEventId, toEventId }: EventRange): Span | null {
  // An empty end leaves the range open on that side: no start and an end at index 12 gives
  // [-Infinity, 12], so plain comparisons work without special cases.
  const from = fromEventId ? seqOf(fromEventId) : -Infinity;
  const to = toEventId ? seqOf(toEventId) : Infinity;
  return from === null || to === null ? null : [from, to];
}

/** The frames that it lies on or is ever carried in, and theirs. */
function ancestorsOf(frameId: string): Set<string> {
  const parentsOf = (id: string): string[] => {
    // Scene ranges are not looked at here, so a frame counts as a carrier even if the two stays
    // never overlap. Driving edges are left out, since they do not put the frame inside anything.
    const carriers = getDatabase()
      .select({ parentRef: edges.parentRef })
      .from(edges)
      .where(and(isOfFrame(id), isMembership, ne(edges.relation, DRIVES_RELATION)))
      .all();
    const liesOn = getFrame(id)?.parentFrameId;
    return [...(liesOn ? [liesOn] : []), ...carriers.map(({ parentRef }) => parentRef)];
  };
  // The frame itself is not put in at the start. Because a set holds each id once, the walk ends
  // even if stored edges already form a loop.
  const ancestors = new Set(parentsOf(frameId));
  // A set's loop reaches what is added on the way, and nothing twice.
  for (const ancestor of ancestors) for (const parent of parentsOf(ancestor)) ancestors.add(parent);
  return ancestors;
}

function nestingRefusal(frame: MapFrame, memberId: string): string | null {
  const member = getFrame(memberId);
  if (!member) return noMapFrame(memberId);
  if (member.id === frame.id) return `${frame.name} cannot be inside itself.`;
  // If a cabin lies on a ship, the ship is among the cabin's ancestors, so putting the ship into
  // the cabin is refused here.
  if (!ancestorsOf(frame.id).has(member.id)) return null;
  return `${frame.name} is already inside ${member.name}, so ${member.name} cannot also be inside ${frame.name}. That would be a loop.`;
}

function driverRefusal(frame: MapFrame, stay: Stay, [from, to]: Span): string | null {
  if (stay.subjectKind !== 'character') {
    return `Only a character can drive a frame. ${stay.subjectRef} is a ${stay.subjectKind}.`;
  }
  if (frame.frameKind !== 'vessel' && frame.frameKind !== 'wardrobe') {
    return `${frame.name} is a ${frame.frameKind}. Only a vessel (a mount) or a wardrobe takes its place from a character.`;
  }
  // The same character over the same range is the very edge about to be rewritten, so it is no
  // rival. The same character over a different, overlapping range still is.
  const isAnother = or(
    ne(edges.childRef, stay.subjectRef),
    ne(edges.fromEventId, stay.fromEventId),
    ne(edges.toEventId, stay.toEventId),
  );
  const rival = getDatabase()
    .select()
    .from(edges)
    .where(and(isInto(frame.id), eq(edges.relation, DRIVES_RELATION), isAnother))
    .all()
    .find((driver) => {
      // Both ends belong to the range: drivers over [3, 7] and [7, 9] clash at 7, while [3, 7] and
      // [8, 9] do not. A stored driver whose scene no longer exists has no span and blocks nobody.
      const span = spanOf(driver);
      return span !== null && span[0] <= to && from <= span[1];
    });
  if (!rival) return null;
  return `${frame.name} already takes its place from ${rival.childRef} over some of those scenes. A frame has one driver at a time.`;
}

function refusalOf(frame: MapFrame, stay: Stay): string | null {
  const { subjectKind, subjectRef, fromEventId, toEventId, relation } = stay;
  if (!subjectRef) return `A member of ${frame.name} needs a name.`;
  const span = spanOf(stay);
  if (!span) {
    // A null span means that a named end was not found. If the start is empty or exists, the end
    // must be the missing one; if both are missing, the start is reported.
    const missing = fromEventId && seqOf(fromEventId) === null ? fromEventId : toEventId;
    return `"${missing}" is not a scene in this series, so it cannot start or end a stay in ${frame.name}.`;
  }
  // Equal ends pass, as a stay of a single scene.
  if (span[0] > span[1]) {
    return `That range runs backwards: its first scene comes after its last, so ${subjectRef} would leave ${frame.name} before boarding.`;
  }
  const nesting = subjectKind === 'frame' ? nestingRefusal(frame, subjectRef) : null;
  return nesting ?? (relation === DRIVES_RELATION ? driverRefusal(frame, stay, span) : null);
}

export function assertMembership(input: MembershipRequest & { source: string }): MembershipResult {
  const frame = getFrame(input.frameId);
  if (!frame) return { ok: false, reason: noMapFrame(input.frameId) };
  // Blank scene ids become '', which spanOf reads as an open end. The relation uses || and not ??,
  // so that one made only of spaces also falls back to the default.
  const stay: Stay = {
    subjectKind: input.subjectKind,
    subjectRef: input.subjectRef.trim(),
    fromEventId: input.fromEventId?.trim() ?? '',
    toEventId: input.toEventId?.trim() ?? '',
    relation: input.relation?.trim() || DEFAULT_RELATION,
  };
  const reason = refusalOf(frame, stay);
  if (reason) return { ok: false, reason };
  const { subjectKind: childKind, subjectRef: childRef, ...terms } = stay;
  // The relation is not part of what makes an edge unique. Asserting a character as driver over a
  // range where they are already a member turns that edge into the driving one instead of adding a
  // second.
  const id = putEdge({ childKind, childRef, parentKind: 'frame', parentRef: frame.id, ...terms, source: input.source });
  return { ok: true, id };
}

/** With the drivers. An edge outlives its frame, and is then listed no more. */
export function listMemberships(): FrameMembership[] {
  // A stored child kind outside MEMBER_KINDS is listed as a character.
  const { id, childKind, childRef: subjectRef, fromEventId, toEventId, relation, source } = edges;
  const { id: frameId, name: frameName, frameKind } = mapFrames;
  return getDatabase()
    .select({ id, childKind, subjectRef, frameId, frameName, frameKind, fromEventId, toEventId, relation, source })
    .from(edges)
    .innerJoin(mapFrames, eq(frameId, edges.parentRef))
    .where(isMembership)
    .orderBy(frameName, subjectRef, fromEventId)
    .all()
    .map(({ childKind: kind, ...row }) => ({ ...row, subjectKind: isOneOf(MEMBER_KINDS, kind) ? kind : 'character' }));
}

/**
 * The membership condition keeps the id of an edge between locations from being removed through
 * this call.
 */
export const retractMembership = (id: string): { removed: number } => removeEdges(and(isMembership, eq(edges.id, id)));

/** Removes what one source asserted into a frame, and into frames that are gone. Answers the frame of each. */
export function retractMembershipsOf(source: string, frameId = ''): string[] {
  // Excluding the other existing frames covers both cases at once. With frames A, B and C and a
  // call for A, the list holds B and C, so edges into A and into a deleted D go. A frame id is
  // answered once per removed edge, so it can repeat.
  const otherFrames = getDatabase().select({ id: mapFrames.id }).from(mapFrames).where(ne(mapFrames.id, frameId));
  return getDatabase()
    .delete(edges)
    .where(and(isMembership, eq(edges.source, source), notInArray(edges.parentRef, otherFrames)))
    .returning({ frameId: edges.parentRef })
    .all()
    .map((removed) => removed.frameId);
}

/** Whether anything is inside the frame, or it is inside another. */
export const takesPartInContainment = (frameId: string): boolean =>
  countRows(edges, or(isInto(frameId), isOfFrame(frameId))) > 0;
