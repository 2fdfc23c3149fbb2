// The upgrade of any series file asks for it, and the first request about citations that follows does it.
let pending = false;

export function markCitationBackfillPending(): void {
  pending = true;
}

export function takeCitationBackfillPending(): boolean {
  const wasPending = pending;
  pending = false;
  return wasPending;
}
