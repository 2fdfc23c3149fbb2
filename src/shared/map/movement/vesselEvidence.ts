/*
 * Gathers the hints that a name belongs to a vessel and turns them into ranked proposals.
 * `gatherEvidence` merges place names, event references and manuscript hits under the normalised
 * vessel name, and keeps references that have a vessel word but no name apart. `proposeVessels`
 * matches each name to a place row, counts its evidence, sorts the result and adds a sentence that
 * sums it up. Both rely on `norm` for their keys, so spellings that differ only in capitals or
 * outer spaces meet in one proposal.
 */
import { inNameOrder } from '../../common/collator';
import { counted } from '../../common/counted';
import type { MapPlace } from '../../types/map/map';
import type { UnnamedVessel, VesselEvidence, VesselProposal, VesselProposalReport } from '../../types/map/mapProposals';
import type { StoryEvent } from '../../types/timeline/timeline';
import { parseDecoratedName } from '../places/decoratedNames';
import { isOnGlobe, norm } from './presenceLadder';
import { type ManuscriptVesselHit, readVesselPhrase, VESSEL_TYPE, type VesselPhraseRead } from './vesselPhrases';

/** One proposal for each vessel that a place's name, a scene or the prose names. */

export interface VesselSources {
  places: readonly MapPlace[];
  /** In story order. */
  events: readonly StoryEvent[];
  /** What the scan found in each document. */
  manuscriptHits: readonly ManuscriptVesselHit[];
  /** The keys of the references that reach a place, and of the names of vessel frames. */
  linkedKeys: ReadonlySet<string>;
  /**
   * Looked up with the evidence key, so its names must have gone through `norm`.
   */
  promotedKeys: ReadonlySet<string>;
}

interface Evidence {
  /**
   * The spelling that was met first. Later ones don't replace it.
   */
  display: string;
  sources: Set<VesselEvidence>;
  /**
   * A set, so a scene in which two participants name the same vessel counts once.
   */
  events: Set<StoryEvent>;
  spellings: Set<string>;
  hits: ManuscriptVesselHit[];
  isCastAsCharacter: boolean;
}

function gatherEvidence({ places, events, manuscriptHits }: VesselSources) {
  const evidenceByName = new Map<string, Evidence>();
  const unnamed = new Map<string, UnnamedVessel>();
  // Finds or starts the evidence for a name and records the source. Places are read first, then
  // events, then the manuscript, which decides whose spelling becomes `display`.
  function evidenceFor(display: string, source: VesselEvidence): Evidence {
    const evidence = evidenceByName.get(norm(display)) ?? {
      display,
      sources: new Set(),
      events: new Set(),
      spellings: new Set(),
      hits: [],
      isCastAsCharacter: false,
    };
    evidenceByName.set(norm(display), evidence);
    evidence.sources.add(source);
    return evidence;
  }

  for (const { base, note, klass } of places.map(({ name }) => parseDecoratedName(name))) {
    // The note only has to contain a vessel word, so "mail steamer" is enough.
    if (klass === 'kind' && VESSEL_TYPE.some((word) => norm(note).includes(word)))
      evidenceFor(base, 'place-decoration');
  }
  // The same reference recurs in many events, so each distinct spelling is read once. `has` is
  // needed because null, for no vessel, is an answer worth keeping too.
  const readings = new Map<string, VesselPhraseRead | null>();
  for (const event of events) {
    for (const { entityKind, entityRef: ref } of event.participants) {
      if (!readings.has(ref)) readings.set(ref, readVesselPhrase(ref));
      const reading = readings.get(ref);
      if (!reading) continue;
      // A bare "the steamer" ends up here: it has the type word `steamer` but no name. The first
      // spelling is kept, and later events add their ids to it.
      if (reading.name === null) {
        if (!unnamed.has(norm(ref))) unnamed.set(norm(ref), { ref, eventIds: [], typeWord: reading.typeWord });
        unnamed.get(norm(ref))?.eventIds.push(event.id);
        continue;
      }
      const evidence = evidenceFor(reading.name, 'event-ref');
      evidence.events.add(event);
      evidence.spellings.add(ref);
      // One casting as a character is enough, and later participants can't clear the mark.
      evidence.isCastAsCharacter ||= entityKind === 'character';
    }
  }
  // A name found in several documents has several hits here. Their counts are added up later, and
  // the first one supplies the sample.
  for (const hit of manuscriptHits) evidenceFor(hit.display, 'manuscript').hits.push(hit);
  return { evidenceByName, unnamed: [...unnamed.values()] };
}

const isDated = ({ anchorKind, timeAnchor }: StoryEvent): boolean => anchorKind === 'absolute_date' && !!timeAnchor;

/**
 * Dated events weigh most: a vessel with 2 dated events out of 3 comes before one with 1 out of 9.
 * The later criteria only break ties, and the name comes last.
 */
const bestAttestedFirst = (proposal: VesselProposal, otherProposal: VesselProposal): number =>
  otherProposal.datedEventCount - proposal.datedEventCount ||
  otherProposal.eventCount - proposal.eventCount ||
  otherProposal.manuscriptMentions - proposal.manuscriptMentions ||
  inNameOrder(proposal.name, otherProposal.name);

function sentenceFor(proposed: number, unnamed: number): string {
  if (proposed === 0) {
    return 'Nothing in this story looks like a vessel yet. Ships, trains and anything else that carries its passengers around will appear here once the manuscript or the event spine names one.';
  }
  const opening = `${counted(proposed, 'vessel')} found in this story`;
  if (unnamed === 0) return `${opening}.`;
  return `${opening}, and ${unnamed} more the story mentions without ever naming. Those cannot be promoted — a frame needs a name — but they are listed so you can see what was left out.`;
}

export function proposeVessels(sources: VesselSources): VesselProposalReport {
  const byName = new Map(sources.places.map((place) => [norm(place.name), place]));
  // Places by their name without decoration. If two come down to the same base, the later one is
  // kept.
  const byBase = new Map(sources.places.map((place) => [norm(parseDecoratedName(place.name).base), place]));
  // The places on the globe that a scene names. References that match no place's full name drop
  // out through the empty list.
  const portsOf = ({ participants }: StoryEvent): string[] =>
    participants
      .flatMap(({ entityRef }) => byName.get(norm(entityRef)) ?? [])
      .filter(isOnGlobe)
      .map(({ name }) => name);

  const { evidenceByName, unnamed } = gatherEvidence(sources);
  const proposals = Array.from(evidenceByName, ([key, evidence]): VesselProposal => {
    // A place whose full name matches goes before one that matches only by its base.
    const placeRow = byName.get(key) ?? byBase.get(key) ?? null;
    const events = [...evidence.events];
    const refSpellings = [...evidence.spellings].sort();
    // If there is a place row, its base name is shown in preference to the spelling found in the
    // evidence, so the proposal reads as the map does.
    return {
      name: placeRow ? parseDecoratedName(placeRow.name).base : evidence.display,
      placeRow,
      eventIds: events.map(({ id }) => id),
      eventCount: events.length,
      datedEventCount: events.filter(isDated).length,
      refSpellings,
      linkedRefs: refSpellings.filter((ref) => sources.linkedKeys.has(norm(ref))),
      reachablePorts: [...new Set(events.flatMap(portsOf))].sort(),
      manuscriptMentions: evidence.hits.reduce((sum, { count }) => sum + count, 0),
      manuscriptSample: evidence.hits[0]?.sample ?? '',
      sources: [...evidence.sources].sort(),
      entityKindMismatch: evidence.isCastAsCharacter,
      alreadyPromoted: sources.promotedKeys.has(key),
    };
  }).sort(bestAttestedFirst);
  return { proposals, unnamed, sentence: sentenceFor(proposals.length, unnamed.length) };
}
