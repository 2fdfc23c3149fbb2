import { countEach } from '../../../shared/common/countEach';
import { AUDIENCE, assembleEvents } from '../../../shared/disclosure/assembly';
import { createToldOrder, type ToldOrder } from '../../../shared/disclosure/toldOrder';
import { orderedPair } from '../../../shared/records/variantGroups';
import {
  type AssembledDisclosures,
  type ChapterOrder,
  type Disclosure,
  type DisclosureClaim,
  type DisclosureEvent,
  type DisclosureKnower,
  type DisclosurePosition,
  type LinkDisclosureEvent,
  POSITION_RUNGS,
  type PositionComparison,
  type VariantPair,
} from '../../../shared/types/disclosure/disclosure';
import type { BibleActor } from '../../../shared/types/facts/bible';
import { listChapterPlaces } from '../../db/queries/disclosure/chapterPlaces';
import { listCitedFacts } from '../../db/queries/disclosure/citedFacts';
import {
  deleteVariantLinkDisclosure,
  listDisclosuresForSubjects,
  upsertDisclosure,
  upsertVariantLinkDisclosure,
} from '../../db/queries/disclosure/factDisclosures';

/** Reads all chapters once. Whoever places more than a few positions keeps it for the whole request. */
export const loadToldOrder = (order?: ChapterOrder | null): ToldOrder => createToldOrder(listChapterPlaces(), order);

export const compareDisclosures = (
  a: DisclosurePosition,
  b: DisclosurePosition,
  order?: ChapterOrder | null,
): PositionComparison => loadToldOrder(order).compare(a, b);

/** Reads the facts and rows of some subjects at once, and answers the events of each. */
export function loadEvents(
  kind: string,
  refs: readonly string[],
  toldOrder: ToldOrder,
): (ref: string) => DisclosureEvent[] {
  const [facts, rows] = [listCitedFacts(kind, refs), listDisclosuresForSubjects(kind, refs)];
  return (ref) => assembleEvents(facts.get(ref) ?? [], rows.get(ref) ?? [], toldOrder);
}

export const eventsOf = (kind: string, ref: string, toldOrder: ToldOrder): DisclosureEvent[] =>
  loadEvents(kind, [ref], toldOrder)(ref);

export function assembleDisclosures(
  subjectKind: string,
  subjectRef: string,
  order?: ChapterOrder | null,
): AssembledDisclosures {
  const events = eventsOf(subjectKind, subjectRef, loadToldOrder(order));
  const rungTally = countEach(
    POSITION_RUNGS,
    events.map(({ position }) => position.rung),
  );
  return { subjectKind, subjectRef, events, rungTally };
}

/** The audience is one knower, whatever name a caller gives it. */
const asStored = (knower: DisclosureKnower): DisclosureKnower => (knower.kind === 'audience' ? AUDIENCE : knower);

const saidBy = (actor: BibleActor, { knower, eventKind, position, note = '' }: DisclosureClaim): Disclosure => ({
  knower: asStored(knower),
  eventKind,
  position: { ...position, offset: position.offset ?? null },
  source: actor === 'human' ? 'authored' : 'derived',
  note,
  assertedBy: actor,
});

/** What the author says holds for every reading. */
export const setDisclosure = (
  claim: DisclosureClaim & { factId: string; readerProfile?: DisclosureEvent['readerProfile'] },
  actor: BibleActor,
): DisclosureEvent =>
  upsertDisclosure({
    ...saidBy(actor, claim),
    factId: claim.factId,
    readerProfile: actor === 'human' ? '' : (claim.readerProfile ?? ''),
  });

function inOrder(link: VariantPair): VariantPair {
  const [refA, refB] = orderedPair(link.refA, link.refB);
  return { kind: link.kind, refA, refB };
}

export const setVariantLinkDisclosure = (
  claim: DisclosureClaim & VariantPair,
  actor: BibleActor,
): LinkDisclosureEvent => upsertVariantLinkDisclosure({ ...saidBy(actor, claim), ...inOrder(claim) });

export const clearVariantLinkDisclosure = (link: VariantPair & Pick<Disclosure, 'knower' | 'eventKind'>): boolean =>
  deleteVariantLinkDisclosure({ ...inOrder(link), knower: asStored(link.knower), eventKind: link.eventKind });
