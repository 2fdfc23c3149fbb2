/**
 * For each name that was merged or renamed away, the one that has taken its place by now. A name that was given again,
 * and merged again, has gone where its last merge took it. The merges come oldest first.
 */
export function survivingNames(
  merges: readonly { losingRef: string; canonicalRef: string }[],
): ReadonlyMap<string, string> {
  const survivors = new Map<string, string>();
  // Read backwards, it says of every name what became of it after the merge at hand.
  const successors = new Map<string, string>();
  for (const { losingRef, canonicalRef } of merges.toReversed()) {
    const survivor = successors.get(canonicalRef) ?? canonicalRef;
    successors.set(losingRef, survivor);
    if (!survivors.has(losingRef)) survivors.set(losingRef, survivor);
  }
  return survivors;
}
