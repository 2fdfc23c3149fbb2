/*
 * Works out which characters could be handled as one carrier, and writes or undoes the ones the
 * user approves. One reading of the book feeds two kinds of proposal: sets that travel together,
 * and names in scenes that have no character profile. Nothing stores a proposal itself: its id is
 * derived from its members, and its state is looked up by that id among the written memberships
 * and the dismissed findings. Approving therefore assembles the proposals afresh, then writes a
 * frame with one membership for each member, and undoing finds those memberships again.
 */
import { randomUUID } from 'node:crypto';
import { inNameOrder } from '../../../../shared/common/collator';
import { counted } from '../../../../shared/common/counted';
import { groupBy } from '../../../../shared/common/groupBy';
import { messageOf } from '../../../../shared/common/unknownValues';
import { type CharacterPresence, detectCoTravel, looksCollective } from '../../../../shared/map/movement/carrierSigns';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import {
  type CarrierApproval,
  type CarrierApprovalOutcome,
  type CarrierApprovalReport,
  type CarrierProposal,
  type CarrierProposalReport,
  type CarrierShape,
  type CarrierUndoResult,
  PROPOSAL_FINDING_KIND,
  type SceneRef,
} from '../../../../shared/types/map/mapProposals';
import { DRIVES_RELATION, type FrameMembership } from '../../../../shared/types/map/movement';
import { inTransaction } from '../../../db/database';
import { dismissedFindingSet } from '../../../db/queries/audits/findingDismissal';
import {
  assertMembership,
  listMemberships,
  retractMembershipsOf,
  takesPartInContainment,
} from '../../../db/queries/map/containmentEdges';
import { deleteFrame, getFrame, upsertFrame } from '../../../db/queries/map/mapFrames';
import { listCharacterProfiles } from '../../../db/queries/records/characters/characterProfiles';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { joinBookPresences } from './movementGraph';

/** Groups and mounts that the scenes suggest. An approved one is known again by the source of its memberships. */

const sourceOf = (proposalId: string): string => `proposal:${proposalId}`;
const coTravelId = (members: readonly string[]): string => `co-travel:${members.join('|')}`;
const collectiveId = (name: string): string => `collective:${name}`;
const groupName = (members: readonly string[]): string => members.join(' + ');

/** A rename reaches the members of an approved proposal but not its source, so they say which proposal it is now. */
function currentIdOf(memberships: readonly FrameMembership[]): string {
  // Cuts off the prefix: proposal:co-travel:Ann|Bob leaves co-travel:Ann|Bob.
  const id = memberships[0]?.source.slice(sourceOf('').length) ?? '';
  const members = [...new Set(memberships.map(({ subjectRef }) => subjectRef))].sort();
  if (!id.startsWith(coTravelId([]))) return collectiveId(members[0] ?? '');
  // The bars on both ends make only whole names match, so Ann isn't found inside Joanne.
  const approvedWith = `|${id.slice(coTravelId([]).length)}|`;
  // Losing a member keeps the id: Ann|Bob|Cal with only Ann and Bob left is still the same
  // proposal. Once Bob is renamed Rob, he isn't among the approved names, and the id becomes
  // co-travel:Ann|Rob.
  return members.every((member) => approvedWith.includes(`|${member}|`)) ? id : coTravelId(members);
}

/** The memberships of each approved proposal, by its id. */
function readApprovals(): Map<string, FrameMembership[]> {
  const memberships = listMemberships().filter(({ source }) => source.startsWith(sourceOf('')));
  // Each approval makes a frame of its own, so the memberships of one frame are those of one
  // proposal.
  const byFrame = groupBy(memberships, ({ frameId }) => frameId);
  return new Map(Array.from(byFrame.values(), (written) => [currentIdOf(written), written]));
}

interface BookReading {
  scenes: Map<string, SceneRef>;
  /** As the scenes have them: a group would otherwise be proposed by what it carries itself. */
  presences: CharacterPresence[];
  /**
   * The ids of the scenes by trimmed character name, in the order of the events and without
   * repeats.
   */
  scenesNaming: Map<string, string[]>;
  /** The keys of every character's name and aliases. */
  rowed: Set<string>;
  /**
   * Keyed by the id a proposal has now, which after a rename differs from the one in the source.
   */
  approvals: Map<string, FrameMembership[]>;
  dismissed: Set<string>;
}

function readBook(): BookReading {
  const events = listEvents();
  const scenesNaming = new Map<string, string[]>();
  for (const { id, participants } of events) {
    for (const { entityKind, entityRef } of participants) {
      const name = entityRef.trim();
      if (entityKind !== 'character' || name === '') continue;
      const naming = scenesNaming.get(name) ?? [];
      // Looking at the last id is enough, because all participants of one event are handled before
      // the next event begins.
      if (naming.at(-1) !== id) naming.push(id);
      scenesNaming.set(name, naming);
    }
  }
  return {
    scenes: new Map(events.map(({ id, title }, at) => [id, { eventId: id, title, number: at + 1 }])),
    presences: joinBookPresences(events)
      .presences.filter(({ entityKind }) => entityKind === 'character')
      .map(({ eventId, entityRef, place }) => ({ eventId, entityRef, placeId: place.id })),
    scenesNaming,
    rowed: new Set(listCharacterProfiles().flatMap(({ name, aliases }) => [name, ...aliases].map(norm))),
    approvals: readApprovals(),
    dismissed: dismissedFindingSet(PROPOSAL_FINDING_KIND),
  };
}

/**
 * An approval outweighs a dismissal: the dismissed set is consulted only when no membership was
 * written. A single driving membership is enough to call the carrier a mount.
 */
function stateOf(id: string, book: BookReading): Pick<CarrierProposal, 'id' | 'state' | 'approvedAs' | 'frameId'> {
  const memberships = book.approvals.get(id) ?? [];
  if (!memberships[0])
    return { id, state: book.dismissed.has(id) ? 'dismissed' : 'open', approvedAs: null, frameId: null };
  const approvedAs = memberships.some(({ relation }) => relation === DRIVES_RELATION) ? 'mount' : 'group';
  return { id, state: 'approved', approvedAs, frameId: memberships[0].frameId };
}

/**
 * Relies on the ids being in story order, since the first and last of them become the span.
 * Without any ids both ends are null.
 */
const extentOf = (eventIds: readonly string[], { scenes }: BookReading) => ({
  sceneCount: eventIds.length,
  firstScene: scenes.get(eventIds[0] ?? '') ?? null,
  lastScene: scenes.get(eventIds.at(-1) ?? '') ?? null,
});

function coTravelProposals(book: BookReading): CarrierProposal[] {
  const sets = detectCoTravel(book.presences).map((set, rank) => ({ ...set, rank, name: groupName(set.members) }));
  // Lists the sets under each of their members, so that overlaps are found through shared names.
  // With Ann + Bob, Bob + Cal and Cal + Dee, the middle one overlaps both others, and the first
  // only the middle one.
  const setsWith = groupBy(
    sets.flatMap((set) => set.members.map((member) => ({ member, set }))),
    ({ member }) => member,
  );
  // A set reached through two shared members is still the same object, so the Set keeps it once.
  // The rank then removes the proposal itself and puts the others in the order of detection.
  return sets.map(({ members, name, rank, sharedMoves, togetherEventIds }) => ({
    ...stateOf(coTravelId(members), book),
    ...extentOf(togetherEventIds, book),
    kind: 'co-travel',
    name,
    members,
    looksCollective: false,
    sharedMoves,
    overlapsWith: [...new Set(members.flatMap((member) => setsWith.get(member) ?? []).map(({ set }) => set))]
      .filter((other) => other.rank !== rank)
      .sort((one, other) => one.rank - other.rank)
      .map((other) => other.name),
  }));
}

/**
 * Names are compared with the profiles by their normalised key, but each spelling in the scenes
 * stays a proposal of its own. Likely crowds come first, then the names with the most scenes, then
 * the alphabet.
 */
const refProposals = (book: BookReading): CarrierProposal[] =>
  [...book.scenesNaming]
    .filter(([name]) => !book.rowed.has(norm(name)))
    .map(
      ([name, eventIds]): CarrierProposal => ({
        ...stateOf(collectiveId(name), book),
        ...extentOf(eventIds, book),
        kind: 'ref',
        name,
        members: [name],
        looksCollective: looksCollective(name),
        sharedMoves: 0,
        overlapsWith: [],
      }),
    )
    .sort(
      (proposal, otherProposal) =>
        Number(otherProposal.looksCollective) - Number(proposal.looksCollective) ||
        otherProposal.sceneCount - proposal.sceneCount ||
        inNameOrder(proposal.name, otherProposal.name),
    );

export function assembleCarrierProposals(): CarrierProposalReport {
  const book = readBook();
  const [sets, names] = [coTravelProposals(book), refProposals(book)];
  const crowds = names.filter((proposal) => proposal.looksCollective).length;
  const sentence =
    sets.length + names.length === 0
      ? 'Nobody in this book moves with anyone else between two mapped places, and every character your scenes name already has a profile — so there is nothing to offer as a group.'
      : `${counted(sets.length, 'set')} of characters travel together between mapped places, and ${counted(names.length, 'name')} in your scenes ${names.length === 1 ? 'has' : 'have'} no character profile (${crowds} of them look like a crowd). Nothing becomes a group until you tick it and approve.`;
  return { proposals: [...sets, ...names], sentence };
}

/** A crowd or a mount is itself at every scene, so its membership has no bounds. */
function termsOf({ kind, firstScene, lastScene }: CarrierProposal, shape: CarrierShape) {
  // No events are given here, which is what leaves the membership unbounded.
  if (kind === 'ref') return { relation: shape === 'mount' ? DRIVES_RELATION : 'stands for' };
  // The members belong together only from the first to the last scene they share. A missing scene
  // leaves that end undefined.
  return { relation: 'travelling with', fromEventId: firstScene?.eventId, toEventId: lastScene?.eventId };
}

/** The frame with all its members, or nothing: a refusal is thrown. */
function writeCarrier(proposal: CarrierProposal, shape: CarrierShape): string {
  const frameId = `${shape}:${randomUUID()}`;
  // All members carry the same source, and it is the only record of which proposal the frame came
  // from. A change to its form would cut existing approvals off from their proposals.
  const stay = { ...termsOf(proposal, shape), frameId, source: sourceOf(proposal.id) };
  inTransaction(() => {
    // The shape called mount here is stored as a vessel.
    upsertFrame({ id: frameId, name: proposal.name, frameKind: shape === 'mount' ? 'vessel' : 'group' });
    for (const subjectRef of proposal.members) {
      const result = assertMembership({ ...stay, subjectKind: 'character', subjectRef });
      // A refusal arrives as a result, so it has to be thrown to undo the transaction: if the
      // third member is refused, the frame and the first two go as well.
      if (!result.ok) throw new Error(result.reason);
    }
  });
  return frameId;
}

function approvedSentence({ kind, name, firstScene: first, lastScene: last }: CarrierProposal, shape: CarrierShape) {
  if (shape === 'mount') return `${name} is now a mount: a vessel that goes wherever your scenes put ${name}.`;
  if (kind === 'ref') return `${name} is now a group, standing wherever your scenes put ${name}.`;
  // The span is mentioned only when both ends are known.
  const span =
    first && last ? ` from “${first.title}” (timeline #${first.number}) to “${last.title}” (#${last.number})` : '';
  return `${name} now travel as one group${span}. A member a scene leaves out follows the group.`;
}

/** Notes the approval in `proposals`, so that an id given twice makes one frame. */
function approve({ id, as }: CarrierApproval, proposals: Map<string, CarrierProposal>): CarrierApprovalOutcome {
  const refused = (reason: string) => ({ id, ok: false, sentence: '', reason, frameId: null });
  const done = (frameId: string | null, sentence: string) => ({ id, ok: true, sentence, reason: '', frameId });
  const proposal = proposals.get(id);
  if (!proposal) {
    return refused(`There is no proposal "${id}" in this book any more — the list may be out of date. Reload it.`);
  }
  // Asking again counts as success and returns the existing frame. The shape stays too: a group
  // asked for as a mount remains a group. A dismissed proposal isn't stopped here and can be
  // approved.
  if (proposal.state === 'approved') {
    return done(proposal.frameId, `${proposal.name} is already a ${proposal.approvedAs} — nothing changed.`);
  }
  // Only a single name can become a mount; a set that travels together becomes a group even when a
  // mount was asked for.
  const shape = proposal.kind === 'ref' && as === 'mount' ? 'mount' : 'group';
  try {
    const frameId = writeCarrier(proposal, shape);
    proposals.set(id, { ...proposal, state: 'approved', approvedAs: shape, frameId });
    return done(frameId, approvedSentence(proposal, shape));
  } catch (failure) {
    // Caught for each proposal, so that one refusal doesn't keep the remaining approvals from
    // being written.
    return refused(messageOf(failure));
  }
}

export function approveCarrierProposals(approvals: readonly CarrierApproval[]): CarrierApprovalReport {
  // Assembled from the book as it is now, so an id from an outdated page finds nothing and is
  // refused.
  const proposals = new Map(assembleCarrierProposals().proposals.map((proposal) => [proposal.id, proposal]));
  const outcomes = approvals.map((approval) => approve(approval, proposals));
  // Proposals that were approved already answer ok, so they count among the approved in the
  // sentence.
  const refused = outcomes.filter(({ ok }) => !ok).length;
  const [were, them] = refused === 1 ? ['was', 'it'] : ['were', 'them'];
  const end = refused > 0 ? `; ${refused.toLocaleString()} ${were} refused and nothing was written for ${them}.` : '.';
  return { outcomes, sentence: `${counted(outcomes.length - refused, 'proposal')} approved${end}` };
}

export const undoCarrierProposal = (id: string): CarrierUndoResult =>
  inTransaction(() => {
    const [membership] = readApprovals().get(id) ?? [];
    // The source is taken from a membership because after a rename the id no longer spells it.
    // When no approval goes by this id, the source built from the id is tried, without naming a
    // frame.
    const frameIds = retractMembershipsOf(membership?.source ?? sourceOf(id), membership?.frameId);
    const frameId = membership?.frameId ?? frameIds[0];
    if (frameId === undefined) {
      const sentence = 'That proposal is not approved, so there is nothing to undo.';
      return { ok: false, sentence, edgesRemoved: 0, frameDeleted: false };
    }
    // Read before the deletion, since the sentence still needs the name.
    const frame = getFrame(frameId);
    // Asked after the memberships are retracted, so that they don't count as a reason to keep the
    // frame. If anything else still takes part in containment with it, the deletion isn't
    // attempted.
    const frameDeleted = !takesPartInContainment(frameId) && deleteFrame(frameId).deleted;
    const memberships = counted(frameIds.length, 'membership');
    const sentence =
      frame && !frameDeleted
        ? `Undone: ${memberships} removed. “${frame.name}” stays, because other things now sit inside it.`
        : `Undone: “${frame?.name ?? frameId}” is gone, and its ${memberships} with it.`;
    return { ok: true, sentence, edgesRemoved: frameIds.length, frameDeleted };
  });
