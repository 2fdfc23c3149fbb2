import { createHash } from 'node:crypto';

/** In hexadecimal; a text counts as UTF-8. For a file of any size there is `sha256File`. */
export const sha256 = (content: string | Uint8Array): string => createHash('sha256').update(content).digest('hex');
