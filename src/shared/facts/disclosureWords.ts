/** Where a fact is put before the reader or a character, and where it is understood. */
export const KIND_LABEL = { exposed: 'on the page', recognized: 'landed' } as const;
