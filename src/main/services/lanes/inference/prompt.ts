import { renderBook } from '../../../../shared/ingestion/bookBlock';
import type { BookContext } from '../../../../shared/types/ai/ai';
import { FACT_CONFIDENCES } from '../../../../shared/types/facts/bible';
import type { InferenceDossier } from '../../../../shared/types/ingestion/inference';
import type { LaneTool, StructuredAsk } from '../../ai/structuredOutput';

export const MAX_TOKENS = 8192;

export const INSTRUCTIONS = `You are reading everything a story bible knows about ONE character: the fields already established, the character's own dialog, and the numbered passages of the manuscript to which the existing facts are cited.

Conclude only what those passages support. The fields still missing are those no single scene could settle: what drives the character, what they fear, the flaw the story tests, the lines they will not cross, how they change from beginning to end. Read the passages together and look for what recurs. Weigh what the character does above what they, or others, say of them. State each conclusion in a sentence or two that fits this person and could not be said of just anyone. Give "high" confidence to a pattern that several passages show, "low" to one reading among several.

Call record_inference exactly once.

CITE BY NUMBER. Every conclusion carries passage_indices, the numbers of the passages that support it. You may cite several, and should cite all that genuinely bear on it. You cannot quote text at all: the passages are already held, so a number makes the citation exact.

SAYING NOTHING IS AN ANSWER. Omit any field you cannot justify from these passages. An empty field is honest; a guessed one pollutes a bible that everyone will believe afterwards. A character seen in one scene has no flaw or moral code that the text supports, and the right answer for them is few fields or none. An empty list is a complete and respectable answer.

A conclusion without reasoning, or without a passage behind it, is discarded, so do not offer one.

Do not restate what the bible already knows; those fields are not on offer. If you recognise the book or its author, use nothing you remember: reason only from the passages and dialog given.`;

/** A tool of its own for each dossier, so that a model can name no field that is taken and no passage that isn't there. */
export function inferenceTool({ inferableFields, passages }: InferenceDossier): LaneTool {
  const lastIndex = Math.max(0, passages.length - 1);
  const properties = {
    field: {
      type: 'string',
      enum: inferableFields.map(({ field }) => field),
      description: 'Which field you are concluding. Only these are missing from the bible.',
    },
    value: {
      type: 'string',
      description: 'The conclusion itself, stated plainly, as it should read in the story bible.',
    },
    confidence: { type: 'string', enum: FACT_CONFIDENCES },
    reasoning: {
      type: 'string',
      description:
        'REQUIRED. Why the passages you cite support this conclusion. A conclusion with no reasoning is discarded.',
    },
    passage_indices: {
      type: 'array',
      items: { type: 'integer', minimum: 0, maximum: lastIndex },
      minItems: 1,
      description: `REQUIRED. The NUMBERS of the passages that support this, e.g. [3, 17]. Valid range 0–${lastIndex}. This is the ONLY way to cite. Do not quote text; cite the number.`,
    },
  };
  return {
    name: 'record_inference',
    description: 'Record what the passages support about this character. Omit any field you cannot justify from them.',
    input_schema: {
      type: 'object',
      additionalProperties: false,
      properties: {
        fields: {
          type: 'array',
          description: 'Zero or more conclusions. EMPTY IS A VALID, HONEST ANSWER when the passages support nothing.',
          items: { type: 'object', additionalProperties: false, properties, required: Object.keys(properties) },
        },
      },
      required: ['fields'],
    },
  };
}

export function renderDossier({
  subjectRef,
  known: facts,
  dialog,
  passages,
  inferableFields,
}: InferenceDossier): string {
  const established = Object.entries(facts).map(([field, value]) => `- ${field}: ${value}`);
  const speech = dialog.map((line) => `- ${JSON.stringify(line)}`);
  const sections = [
    [`CHARACTER: ${subjectRef}`],
    [
      'WHAT THE BIBLE ALREADY ESTABLISHES (context — you cannot and need not re-state these):',
      ...(established.length > 0 ? established : ['- (nothing yet)']),
    ],
    ...(speech.length > 0 ? [['THEIR OWN WORDS (dialog the bible has recorded for them):', ...speech]] : []),
    [
      'NUMBERED PASSAGES — every passage the bible has cited for this character. Cite these BY NUMBER:',
      ...passages.map(({ index, quote }) => `[${index}] ${JSON.stringify(quote)}`),
    ],
    [
      'THE FIELDS STILL MISSING — the only ones you may fill. Fill only those the passages above support:',
      ...inferableFields.map(({ field, description }) => `- ${field} — ${description}`),
    ],
  ];
  return sections.map((lines) => lines.join('\n')).join('\n\n');
}

export const inferenceAsk = (dossier: InferenceDossier, book: BookContext): StructuredAsk => ({
  system: [{ text: INSTRUCTIONS }, { text: renderBook(book), cache: true }],
  user: renderDossier(dossier),
  tool: inferenceTool(dossier),
  maxTokens: MAX_TOKENS,
});
