export const BYTES_PER_MB = 1_048_576;

/** Always with two decimals, and with its sign. */
export const inMegabytes = (bytes: number): string => `${(bytes / BYTES_PER_MB).toFixed(2)} MB`;

/** As the storage cards write a size: a little never looks like nothing. */
export const mb = (bytes: number): string => (bytes > 0 && bytes < 10_240 ? '<0.01 MB' : inMegabytes(bytes));
