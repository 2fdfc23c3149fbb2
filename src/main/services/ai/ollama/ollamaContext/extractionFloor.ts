import { FULL_CHUNK_CHARS } from '../../../../../shared/ingestion/chunkSize';
import type { BookContext } from '../../../../../shared/types/ai/ai';
import type { ContextDemand } from '../../../../../shared/types/ai/localModels';
import { EXTRACT_TOOL, MAX_TOKENS, ollamaOutputBudget, renderSystemBlocks } from '../../extractionPrompt';
import { requiredContext } from './sizing';

const FALLBACK_BOOK: BookContext = { title: 'unknown', logline: 'unknown' };

/** The least that reading a book asks: one full passage, with nothing known of the story yet. */
export const extractionContextDemand = (book: BookContext): ContextDemand => ({
  schemaChars: JSON.stringify(EXTRACT_TOOL.input_schema).length,
  systemChars: renderSystemBlocks(book, [])
    .map(({ text }) => text)
    .join('\n\n').length,
  inputChars: FULL_CHUNK_CHARS,
  outputTokens: ollamaOutputBudget(MAX_TOKENS),
});

/** The tokens that a model has to hold to read a chapter at all. */
export const extractionContextFloor = (book?: BookContext | null): number =>
  requiredContext(extractionContextDemand(book ?? FALLBACK_BOOK));
