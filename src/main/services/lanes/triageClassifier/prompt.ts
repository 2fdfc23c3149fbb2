import { renderBook } from '../../../../shared/ingestion/bookBlock';
import type { BookContext } from '../../../../shared/types/ai/ai';
import {
  BOOK_RELEVANCES,
  TRIAGE_TYPES,
  TRIAGE_WORTHS,
  type TriageType,
} from '../../../../shared/types/ingestion/ingestion';
import type { LaneTool } from '../../ai/structuredOutput';

export const MAX_TOKENS = 256;

export const CLASSIFY_TOOL: LaneTool = {
  name: 'classify',
  description: 'Record the triage classification for this chunk of ingested source material.',
  input_schema: {
    type: 'object',
    additionalProperties: false,
    required: ['type', 'worth', 'book_relevance'],
    properties: {
      type: { type: 'string', enum: [...TRIAGE_TYPES], description: 'What kind of text the chunk is.' },
      worth: {
        type: 'string',
        enum: [...TRIAGE_WORTHS],
        description: 'Story-bible worthiness, independent of any particular book. "skip" means chaff.',
      },
      book_relevance: {
        type: 'string',
        enum: [...BOOK_RELEVANCES],
        description: 'How strongly the chunk pertains to the active book described in the system text.',
      },
    },
  },
};

const TYPE_GLOSSES: Record<TriageType, string> = {
  book_prose: "the book's narrative prose, scenes with dialogue included",
  transcript: 'a dialogue or chat log',
  musing: "the author's first-person notes to self",
  note: 'lists, outlines, fragments',
  boilerplate: 'chaff, such as a licence or a table of contents',
};

const TYPE_CHOICES = TRIAGE_TYPES.map((type) => `${type} (${TYPE_GLOSSES[type]})`).join(' | ');

export const systemPrompt = (book: BookContext): string =>
  `You triage chunks of messy ingested source material for a story-bible tool.

${renderBook(book)}

Call the \`classify\` tool exactly once for the chunk in the user message:
- type: ${TYPE_CHOICES}
- worth: how useful the chunk is as story-bible material in general, by what it tells of people, places, things, events or the rules of a world: ${TRIAGE_WORTHS.join(' | ')}
- book_relevance: how strongly it pertains to THIS book: ${BOOK_RELEVANCES.join(' | ')}
Judge only the text provided. Invent nothing.`;
