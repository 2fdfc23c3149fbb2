import { lengthForModels } from '../common/unspaced';

export const DEFAULT_MAX_TOKENS = 1100;
export const DEFAULT_OVERLAP_TOKENS = 100;
export const CHARS_PER_TOKEN = 4;

/** What a local model has to leave room for in order to read any one chunk. */
export const FULL_CHUNK_CHARS = DEFAULT_MAX_TOKENS * CHARS_PER_TOKEN;

export const estimateTokens = (text: string): number => Math.ceil(lengthForModels(text) / CHARS_PER_TOKEN);
