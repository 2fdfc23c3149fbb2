/** A text as part of a file name: letters of any script with their marks, and digits. Everything else is a hyphen. */
export function safeName(text: unknown, fallback: string): string {
  const name = String(text ?? '')
    .normalize()
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 80);
  return name || fallback;
}

/** Windows keeps these for its devices. A folder travels between computers, so none gets them anywhere. */
const DEVICE_NAME = /^(con|prn|aux|nul|com\d|lpt\d)$/;

/** The name of a series' folder. It never changes, whatever the series is called later. */
export const slugify = (name: string): string =>
  name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 60)
    .replace(DEVICE_NAME, '$1-series');
