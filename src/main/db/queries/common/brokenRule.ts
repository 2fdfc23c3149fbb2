/** Whether a write failed over what its row holds. A full disk, or a file that is busy, refuses the next row as well. */
export const brokeRule = (failure: unknown): boolean =>
  /^SQLITE_(CONSTRAINT|MISMATCH)/.test(String((failure as NodeJS.ErrnoException).code));
