import type { ArrangementListing, CutoffOffering } from '../types/disclosure/disclosure';

/** The rules of a picker of reading orders. */

export interface ArrangementOffer {
  /** One arrangement is no choice. */
  offer: boolean;
  options: (Omit<ArrangementListing, 'slots'> & { willRefuse: boolean })[];
  soleName: string | null;
}

export type LensRequest = { ask: true; arrangementId: string | null } | { ask: false; notice: string };

const soleOf = (orders: readonly ArrangementListing[]) => (orders.length === 1 ? orders[0] : undefined);

export function arrangementOptions(orders: readonly ArrangementListing[]): ArrangementOffer {
  const offer = orders.length >= 2;
  const options = offer ? orders.map(({ slots, ...arrangement }) => ({ ...arrangement, willRefuse: slots === 0 })) : [];
  return { offer, options, soleName: soleOf(orders)?.name ?? null };
}

export function arrangementInForceName(
  orders: readonly ArrangementListing[],
  selectedId: string | null,
  spineName: string,
): string {
  const sole = soleOf(orders);
  if (selectedId === null) return sole?.isWorking ? sole.name : spineName;
  return orders.find(({ id }) => id === selectedId)?.name ?? spineName;
}

/** Without a cut-off a view shows a notice, never a reading in some other order. */
export function arrangementLensRequest(selectedId: string | null, { cutoffs, refusal }: CutoffOffering): LensRequest {
  if (cutoffs.length > 0) return { ask: true, arrangementId: selectedId };
  const reason = refusal ?? 'the offering came back empty with no reason given, which should not be possible';
  return { ask: false, notice: `${selectedId === null ? 'No reader cutoff' : 'Reading order'}: ${reason}` };
}
