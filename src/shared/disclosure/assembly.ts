import { groupBy } from '../common/groupBy';
import type {
  AsOfBucket,
  AsOfOptions,
  AsOfView,
  Disclosure,
  DisclosureEvent,
  DisclosureKnower,
  DisclosurePosition,
} from '../types/disclosure/disclosure';
import type { ToldOrder } from './toldOrder';

/** From a subject's stored rows and cited passages to who learns what, and when. Nothing here is ever written. */

export const AUDIENCE: DisclosureKnower = { kind: 'audience', ref: '' };

export interface CitedFact {
  id: string;
  evidence: readonly { documentId: string | null; charStart: number | null }[];
}

export const isAudienceExposure = ({ knower, eventKind }: Disclosure): boolean =>
  knower.kind === 'audience' && eventKind === 'exposed';

/** The author's row stands. A tool's gives way to evidence that is provably earlier. */
function arbitrate(row: DisclosureEvent, cited: DisclosurePosition, toldOrder: ToldOrder): DisclosureEvent {
  const comparison = toldOrder.compare(row.position, cited);
  const givesWay = row.source !== 'authored' && comparison.ordered && comparison.result === 1;
  return givesWay ? { ...row, position: cited, overriddenDerived: row.position } : { ...row, overriddenDerived: cited };
}

const exposureAt = (factId: string, position: DisclosurePosition): DisclosureEvent => ({
  id: '',
  factId,
  knower: AUDIENCE,
  eventKind: 'exposed',
  position,
  source: 'derived',
  note: '',
  assertedBy: 'tool',
  readerProfile: '',
});

/** The audience's exposures fact by fact, then every other row as it is stored. */
export function assembleEvents(
  facts: readonly CitedFact[],
  storedRows: readonly DisclosureEvent[],
  toldOrder: ToldOrder,
): DisclosureEvent[] {
  const exposures = groupBy(storedRows.filter(isAudienceExposure), ({ factId }) => factId);
  const ofAudience: DisclosureEvent[] = [];
  for (const { id, evidence } of facts) {
    const positions = evidence.map(({ documentId, charStart }) => toldOrder.positionOf(documentId, charStart));
    const cited = toldOrder.earliest(positions.filter((position) => position !== null));
    const rows = exposures.get(id);
    if (rows) ofAudience.push(...rows.map((row) => (cited ? arbitrate(row, cited, toldOrder) : row)));
    else if (cited) ofAudience.push(exposureAt(id, cited));
  }
  return [...ofAudience, ...storedRows.filter((row) => !isAudienceExposure(row))];
}

export function matches(event: DisclosureEvent, { knower, eventKind, readerProfile }: AsOfOptions = {}): boolean {
  if (
    knower &&
    (event.knower.kind !== knower.kind || (knower.kind === 'character' && event.knower.ref !== knower.ref))
  ) {
    return false;
  }
  if (eventKind && event.eventKind !== eventKind) return false;
  return !readerProfile || event.readerProfile === '' || event.readerProfile === readerProfile;
}

export const tallyAsOf = ({ told, untold, unordered }: Record<AsOfBucket, unknown[]>): Record<AsOfBucket, number> => ({
  told: told.length,
  untold: untold.length,
  unordered: unordered.length,
});

/** What stands exactly at the cut-off has been told. */
export function sortAsOf(
  events: readonly DisclosureEvent[],
  cutoff: DisclosurePosition,
  toldOrder: ToldOrder,
): AsOfView {
  const view: Omit<AsOfView, 'tally'> = { cutoff, told: [], untold: [], unordered: [] };
  for (const event of events) {
    const comparison = toldOrder.compare(event.position, cutoff);
    if (!comparison.ordered) view.unordered.push({ event, reason: comparison.reason });
    else view[comparison.result === 1 ? 'untold' : 'told'].push(event);
  }
  return { ...view, tally: tallyAsOf(view) };
}
