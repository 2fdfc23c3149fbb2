/** The order in which an author expects names to stand, on every machine the same. */
export const inNameOrder = new Intl.Collator('en').compare;
