/*
 * Carries out the decisions that relate two names without folding one into the other: variant and
 * persona links between characters, and places within places. Both kinds of link run through one
 * routine that differs only by its entry in a table, while containments are checked pair by pair
 * and then written one at a time. Each path looks at what exists before it writes, then files a
 * ledger entry whose payload holds that earlier state. The order matters, because after the write
 * the earlier state could no longer be read.
 */
import type { DecisionOf, DecisionOutcome } from '../../../shared/types/identity/identityActs';
import type { ContainPayload, LinkPayload } from '../../../shared/types/identity/identityLedger';
import { listAuthoredFields, upsertFact } from '../../db/queries/facts/bibleFacts';
import { upsertLedgerEntry } from '../../db/queries/identity/ledger';
import { getWholeFact } from '../../db/queries/identity/namedFacts';
import { getLocationContainment, upsertLocationContainment } from '../../db/queries/records/locationContainments';
import { listVariantLinksFor } from '../../db/queries/records/variants/entityVariants';
import { getVariantReason, setVariantReason } from '../../db/queries/records/variants/variantReasons';
import { linkPersonaPair, linkVariantPair, listCharacterPersonas } from '../records/characters/characterVariants';
import { log } from './authoredSteps';

/** The verdicts that leave every record as it is, and say how two of them stand to each other. */

const WITHIN = 'within';
/**
 * The old fact is looked up, the new one written and its presence checked under this one field,
 * which also goes into the ledger payload. All four have to agree.
 */
const CONTAINMENT_FIELD = 'status';
const PERSONA_AXIS = 'persona';

/**
 * Keyed by verdict. In each entry `linkedTo` has to list the same links that `link` creates, since
 * the comparison of the two decides whether a link counts as new.
 */
const LINKS = {
  variant: {
    noun: 'variant',
    link: linkVariantPair,
    linkedTo: (anchor: string) => listVariantLinksFor('character', anchor),
    payload: {},
  },
  persona: { noun: 'face', link: linkPersonaPair, linkedTo: listCharacterPersonas, payload: { axis: PERSONA_AXIS } },
};

function linkToAnchor(
  runId: string,
  { verdict, anchorRef, memberRefs }: DecisionOf<'variant' | 'persona'>,
  reason = '',
) {
  // The verdict picks the functions, the noun for messages and the extra payload, so persona
  // entries carry their axis and variant entries don't.
  const { noun, link, linkedTo, payload } = LINKS[verdict];
  const anchor = anchorRef.trim();
  if (anchor === '') throw new Error(`a ${verdict} link needs an anchor`);
  // Named twice, a member would be recorded as linked already, and the undo would leave its link.
  const members = [...new Set(memberRefs.map((name) => name.trim()))].filter((name) => name !== '' && name !== anchor);
  if (members.length === 0) throw new Error(`no other ${noun} selected to link to "${anchor}"`);

  let variantsLinked = 0;
  for (const member of members) {
    // Asked before `link` runs: afterwards the member would be listed in any case, and an older
    // link would pass for one that this run created.
    const rowCreated = !linkedTo(anchor).includes(member);
    const [refA, refB] = link(anchor, member, 'human');
    if (rowCreated) variantsLinked += 1;
    // The earlier reason is read before the next line overwrites it. With no reason given, the
    // stored one stays as it is and the payload has none to put back.
    const personaReason = reason === '' ? undefined : { given: reason, before: getVariantReason(PERSONA_AXIS, member) };
    if (personaReason) setVariantReason(PERSONA_AXIS, member, reason, 'human');
    upsertLedgerEntry({
      runId,
      subjectKind: 'character',
      losingRef: member,
      canonicalRef: anchor,
      identityClass: verdict,
      rule: `human:linked-as-${verdict}`,
      decidedBy: 'human',
      verdict,
      payload: { refA, refB, rowCreated, anchor, personaReason, ...payload } satisfies LinkPayload,
    });
  }
  // For members "Ana", "Ana " and "Bo", with Bo linked already, this gives linked=2 new=1. Bo
  // still gets a ledger entry, with `rowCreated` false.
  return { variantsLinked, summary: `anchor="${anchor}" linked=${members.length} new=${variantsLinked}` };
}

export function linkVariants(runId: string, decision: DecisionOf<'variant'>): Partial<DecisionOutcome> {
  const { variantsLinked, summary } = linkToAnchor(runId, decision);
  log.info(`VARIANT run=${runId} ${summary}`);
  return { variantsLinked };
}

export function linkPersonas(runId: string, decision: DecisionOf<'persona'>): Partial<DecisionOutcome> {
  // A reason of blanks trims to an empty string and counts as none. An absent one stays undefined,
  // which `linkToAnchor` turns into the same empty string.
  const reason = decision.reason?.trim();
  const { variantsLinked, summary } = linkToAnchor(runId, decision, reason);
  log.info(`PERSONA run=${runId} axis=${PERSONA_AXIS} ${summary} reason=${reason ? 'recorded' : 'none'}`);
  return { variantsLinked };
}

/** Answers whether the containment is new. */
function containPlace(runId: string, child: string, parent: string): boolean {
  if (child === '' || parent === '') throw new Error('a containment needs both a child and a parent');
  if (child === parent) throw new Error(`"${child}" cannot contain itself`);
  const subjectRef = `${child}|${parent}`;
  // Edge and fact are both read before anything is written, because the ledger entry below needs
  // them as they were.
  const edge = getLocationContainment(child, parent);
  const rowCreated = edge === null;
  // The author's word takes the place of a cited fact, which the undo puts back with its quotations.
  const replacedFact = getWholeFact('containment', subjectRef, CONTAINMENT_FIELD);
  // Set only where an edge exists with another status: an edge "near" gives old "near" and new
  // "within". A missing edge is told by `rowCreated` instead.
  const replacedStatus = edge && edge.status !== WITHIN ? { oldValue: edge.status, newValue: WITHIN } : undefined;
  upsertFact({
    subjectKind: 'containment',
    subjectRef,
    field: CONTAINMENT_FIELD,
    assertedValue: WITHIN,
    origin: 'authored',
    confidence: 'high',
  });
  // A missing edge has an undefined status here, so this covers creating one as well as changing
  // one. An edge that is "within" already isn't written again.
  if (edge?.status !== WITHIN) upsertLocationContainment({ childRef: child, parentRef: parent, status: WITHIN });
  // Reads the fact back, so that no ledger entry is filed for an edge without an authored fact
  // behind it.
  if (!listAuthoredFields('containment', subjectRef).some(({ field }) => field === CONTAINMENT_FIELD)) {
    throw new Error(
      `containment "${child}" ⊂ "${parent}" has NO authored fact — refusing to leave an unprovenanced edge (19-04: an uncited edge is indistinguishable from one an author drew by hand)`,
    );
  }
  // The fact is filed under "containment" with child and parent joined, but this entry under
  // "location" with the child alone as the losing name.
  upsertLedgerEntry({
    runId,
    subjectKind: 'location',
    losingRef: child,
    canonicalRef: parent,
    identityClass: 'near-name',
    rule: 'human:contained',
    decidedBy: 'human',
    verdict: 'contain',
    payload: {
      child,
      parent,
      rowCreated,
      field: CONTAINMENT_FIELD,
      replacedFact,
      replacedStatus,
    } satisfies ContainPayload,
  });
  return rowCreated;
}

export function containPlaces(runId: string, { pairs }: DecisionOf<'contain'>): Partial<DecisionOutcome> {
  // Holds trimmed children only. Two children may share a parent, and a place may be child in one
  // pair and parent in another.
  const placedNames = new Set<string>();
  let containmentsWritten = 0;
  for (const pair of pairs) {
    const child = pair.child.trim();
    // A run has one ledger row for a name, so the first of two pairs could never be undone.
    if (placedNames.has(child)) throw new Error(`"${child}" is placed twice — decide on one of its parents at a time`);
    placedNames.add(child);
    if (containPlace(runId, child, pair.parent.trim())) containmentsWritten += 1;
  }
  log.info(`CONTAIN run=${runId} pairs=${pairs.length} facts=${pairs.length}`);
  // Every pair that gets this far has had its fact written, whereas only new edges count as
  // containments: three pairs, one with an edge already, give 2 and 3.
  return { containmentsWritten, factsWritten: pairs.length };
}
