import { counted } from '../../../../shared/common/counted';
import { messageOf } from '../../../../shared/common/unknownValues';
import { norm } from '../../../../shared/map/movement/presenceLadder';
import { proposeVessels } from '../../../../shared/map/movement/vesselEvidence';
import { scanManuscriptVessels } from '../../../../shared/map/movement/vesselPhrases';
import type { MapFrame } from '../../../../shared/types/map/map';
import type {
  VesselPromotion,
  VesselPromotionReport,
  VesselProposal,
  VesselProposalReport,
} from '../../../../shared/types/map/mapProposals';
import { inTransaction } from '../../../db/database';
import { listDocuments } from '../../../db/queries/facts/documents';
import { getFrame, listFrames, upsertFrame } from '../../../db/queries/map/mapFrames';
import { getPlace, listPlaces, upsertPlace } from '../../../db/queries/map/mapPlaces';
import { listEvents } from '../../../db/queries/timeline/storyEvents';
import { createLogger } from '../../app/logger';
import { linkLocationRef, listUnplacedRefs } from '../places/locationLinks';
import { joinPlaceToFrame, listVesselFrames } from './vesselMovement';

/** The vessels that the story names, and making a frame of each that the author ticks. */

const log = createLogger('VesselProposal');

/** They only add a remark to a proposal, so the proposals do without them. */
function linkedRefKeys(): Set<string> {
  try {
    return new Set(listUnplacedRefs().flatMap(({ ref, linkedTo }) => (linkedTo ? norm(ref) : [])));
  } catch (failure) {
    log.warn(`The links of the settings could not be read: ${messageOf(failure)}`);
    return new Set();
  }
}

export const assembleVesselProposals = (): VesselProposalReport =>
  proposeVessels({
    places: listPlaces(),
    events: listEvents(),
    manuscriptHits: listDocuments().flatMap(({ content }) => [...scanManuscriptVessels(content ?? '').values()]),
    linkedKeys: linkedRefKeys(),
    promotedKeys: new Set(listVesselFrames().map(({ name }) => norm(name))),
  });

const framesCalled = (name: string): MapFrame[] => listFrames().filter((frame) => norm(frame.name) === norm(name));

export const vesselFrameByName = (name: string): MapFrame | null =>
  framesCalled(name).find(({ frameKind }) => frameKind === 'vessel') ?? null;

/** The plain id may belong to a vessel that was renamed, or to a name with the same letters from a to z. */
function freeId(record: 'place' | 'frame', name: string, holderOf: (id: string) => unknown): string {
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '');
  const plain = `${record}:vessel:${slug}`;
  let id = plain;
  for (let attempt = 2; holderOf(id); attempt += 1) id = `${plain}-${attempt}`;
  return id;
}

function mintPlace({ name, sources, manuscriptMentions }: VesselProposal): string {
  const id = freeId('place', name, getPlace);
  const mentions = manuscriptMentions > 0 ? `, named ${manuscriptMentions} times in the manuscript` : '';
  const description = `A vessel named in this story. Promoted on ${sources.join(' + ')} evidence${mentions}.`;
  upsertPlace({ id, name, placeKind: 'other', positionSource: 'manual', description });
  return id;
}

function mintFrame(name: string): string {
  const id = freeId('frame', name, getFrame);
  upsertFrame({ id, name, frameKind: 'vessel' });
  return id;
}

function promotedSentence({ name, placeRow, reachablePorts: ports }: VesselProposal, linkedMentions: number): string {
  const verb = ports.length > 3 ? 'and others are' : 'are';
  const onTheMap = ports.length > 0 ? ` — ${ports.slice(0, 3).join(', ')} ${verb} already on the map` : '';
  return [
    `${name} is now a vessel.`,
    !placeRow && 'It had no place of its own, so one was created for it.',
    linkedMentions > 0 && `${counted(linkedMentions, 'mention')} of it in your scenes now point at it.`,
    `Record where it is at each scene and it will carry everyone aboard it${onTheMap}.`,
  ]
    .filter(Boolean)
    .join(' ');
}

function promote(proposal: VesselProposal): VesselPromotion {
  const { name, placeRow, refSpellings } = proposal;
  const clash = framesCalled(name).find(({ frameKind }) => frameKind !== 'vessel');
  if (clash) {
    const reason = `There is already a ${clash.frameKind} called ${name}. Rename one of them, or change that frame's kind to "vessel" if it was a ship all along.`;
    return { name, ok: false, frameId: null, placeMinted: false, refsLinked: [], sentence: '', reason };
  }
  const placeId = placeRow?.id ?? mintPlace(proposal);
  const refsLinked = refSpellings.filter((ref) => linkLocationRef(ref, name).ok);
  const frameId = vesselFrameByName(name)?.id ?? mintFrame(name);
  // When its place stands on another map, the frame stays: the author has only to move the place.
  const { ok, reason } = joinPlaceToFrame(placeId, frameId);
  const sentence = ok ? promotedSentence(proposal, refsLinked.length) : '';
  return { name, ok, frameId, placeMinted: !placeRow, refsLinked, sentence, reason };
}

export function promoteVessels(names: readonly string[]): VesselPromotionReport {
  const ticked = new Set(names.map(norm));
  const proposals = assembleVesselProposals().proposals.filter(({ name }) => ticked.has(norm(name)));
  const promoted = inTransaction(() => proposals.map(promote));
  if (promoted.length === 0) return { promoted, sentence: 'Nothing was ticked, so nothing changed.' };
  const ready = promoted.filter(({ ok }) => ok).length;
  const refused = promoted.length - ready;
  const end = refused > 0 ? `, and ${refused} could not be promoted — see the reasons below.` : '.';
  return { promoted, sentence: `${ready} ${ready === 1 ? 'vessel is' : 'vessels are'} ready to sail${end}` };
}
