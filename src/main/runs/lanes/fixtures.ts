/*
 * Holds matching halves of test data: builders that make lane inputs of a chosen size, and
 * constants in the shape of a model's JSON reply. The replies point into the inputs by name or
 * index, for example "Place 000", the first entry of each name list, or members 0 and 1, so
 * numbering and padding have to change on both sides together. All content is derived from an
 * index or written out, which makes repeated runs send the same input.
 */
import { CHARACTER_FIELDS, type FieldSpec } from '../../../shared/facts/bibleFields';
import type { BiblePrior, ExtractionChunkInput, KnownEntity } from '../../../shared/types/ingestion/extraction';
import type { InferenceDossier } from '../../../shared/types/ingestion/inference';
import type { ConsolidationCluster } from '../../services/lanes/consolidationResolver';
import type { DescribedPlace } from '../../services/lanes/mapRelationExtractor';
import type { TriageChunk } from '../../services/lanes/triageClassifier';

/** What the lanes are given, at the sizes of a well-filled bible, and what a model answers. */

const times = <T>(length: number, make: (index: number) => T): T[] => Array.from({ length }, (_, index) => make(index));
/**
 * Keeps generated names equally long, so 7 becomes "007". Replies must use the padded form to hit
 * a listed name.
 */
const padded = (index: number, digits = 3): string => String(index).padStart(digits, '0');

export const BOOK = {
  title: 'The Shut House',
  logline: 'A detective and an army doctor meet over a body in an empty house.',
};
export const SURNAME = 'Marsh';
export const DETECTIVE = `Ida ${SURNAME}`;
export const DOCTOR = 'Owen Pike';
const INSPECTOR = 'Inspector Garrow';

/**
 * Ids start at 1 although the index starts at 0: `chunks(40)` ends with "chunk-40", an id that the
 * failure summary check picks out by name.
 */
export const chunks = (count: number): TriageChunk[] =>
  times(count, (index) => ({
    id: `chunk-${index + 1}`,
    text: `Chapter ${index + 1}. The house had stood empty since the first frost.`,
    segmentKind: 'prose',
    headerPath: `Chapter ${index + 1}`,
  }));

/**
 * Reuses the triage chunks, so both lanes see the same ids and texts, and leaves the triage type
 * empty.
 */
export const extractionChunks = (count: number): ExtractionChunkInput[] =>
  chunks(count).map(({ id, text, headerPath }) => ({ id, text, headerPath, triageType: '' }));

export const RICH_KNOWN: KnownEntity[] = [
  { candidateType: 'character', title: DETECTIVE },
  { candidateType: 'character', title: DOCTOR },
  { candidateType: 'location', title: 'Rope Walk' },
];

/**
 * Turns a map of field names to descriptions into scalar field specs, in the order in which the
 * entries are written.
 */
const missing = (descriptions: Record<string, string>): FieldSpec[] =>
  Object.entries(descriptions).map(([field, description]) => ({ field, kind: 'scalar', description }));

/**
 * With the detective in front this gives 131 entries. Each of the 130 witnesses lacks five
 * described fields, so 650 descriptions supply most of the bulk.
 */
const PRIOR_ENTITIES = 130;

/** Of a second reading: long enough to need a larger window than a first one. */
export const RICH_PRIOR: BiblePrior = {
  entitiesOmitted: 0,
  entries: [
    {
      candidateType: 'character',
      title: DETECTIVE,
      aliases: [SURNAME, 'the detective'],
      missingFields: missing({
        stressResponse: 'How she acts under strain.',
        occupation: 'What she does for a living.',
      }),
    },
    ...times(PRIOR_ENTITIES, (index) => ({
      candidateType: 'character',
      title: `Witness ${padded(index)} of ${INSPECTOR} at the Harbour Division`,
      aliases: [`the witness numbered ${index}`, `deponent ${index} of the inquest`],
      missingFields: missing({
        stressResponse: 'How they behave when they are put under pressure.',
        occupation: 'What they do for a living, and for whom.',
        backstory: 'What happened to them before the story began, as far as it is told.',
        fatalFlaw: 'The weakness that the story puts to the test.',
        speechPattern: 'How they talk: their rhythm, their words and their habits.',
      }),
    })),
  ],
};

/**
 * With a note of 900 characters per member, the default cluster carries 36,000 characters in notes
 * alone.
 */
const CLUSTER_MEMBERS = 40;

/** Each note is longer than what a model is shown of a payload. */
export const bigCluster = (id: string, members = CLUSTER_MEMBERS): ConsolidationCluster => ({
  id,
  candidateType: 'character',
  members: times(members, (index) => ({
    title: `${INSPECTOR} ${padded(index, 2)}`,
    payload: { note: 'x'.repeat(900), role: 'police inspector', firstSeen: `chapter ${index}` },
    qualityGrade: 'high',
    relevanceGrade: 'high',
    rationale: 'Named as the officer in charge of the case.',
  })),
});

const PASSAGE =
  'She went over the boards on her knees with the lantern held low, measuring each mark in the dust against the span of her hand, and she did not speak again until she had been twice round the room and had folded a pinch of grey ash into a leaf torn from her notebook.';

/**
 * `passages` sets how long the input is and `fields` how many fields are open to inference. The
 * fields are taken from the front of the table, so any dossier with at least one field offers the
 * one that `INFER_JSON` answers.
 */
export const dossier = (subjectRef: string, passages: number, fields: number): InferenceDossier => ({
  subjectRef,
  known: { occupation: 'detective', residence: 'Rope Walk' },
  dialog: ['Nobody drowns with dry shoes.'],
  passages: times(passages, (index) => ({ index, quote: `Passage ${index}: ${PASSAGE}` })),
  inferableFields: CHARACTER_FIELDS.slice(0, fields),
});

/**
 * Numbering starts at "Place 000". `RELATIONS_JSON` refers to the first three places, so fewer
 * than three would leave more of its names unlisted than intended.
 */
export const places = (count: number): DescribedPlace[] =>
  times(count, (index) => ({
    name: `Place ${padded(index)}`,
    description: `A market town on the north bank of the river, two days east of the keep by the old salt road, with a ferry, a toll house and a ruined mill that the carters use as a landmark. Entry ${index}.`,
  }));

/**
 * The same index in both lists names the same holding, and the two spellings differ only by the
 * leading article: "The Keep of the Long Valley, holding 007" against "Keep of the Long Valley,
 * holding 007".
 */
const placeName = (prefix: string, index: number): string => `${prefix} of the Long Valley, holding ${padded(index)}`;
export const IMPORT_NAMES = times(150, (index) => placeName('The Keep', index));
export const BIBLE_NAMES = times(150, (index) => placeName('Keep', index));

/**
 * Uses the snake_case keys of a reply, unlike the camelCase grades on the cluster members, which
 * are input.
 */
const GRADED_HIGH = { quality_grade: 'high', relevance_grade: 'high', rationale: 'The text names them outright.' };

export const VERDICT_JSON = { type: 'book_prose', worth: 'high', book_relevance: 'high' };

/**
 * The title is the detective's full name, as in `RICH_KNOWN`, while the default payload carries
 * just the surname.
 */
export const EXTRACTION_JSON = (confidence: 'high' | 'low', payload: object | string = { name: SURNAME }) => ({
  confidence,
  items: [{ candidate_type: 'character', title: DETECTIVE, payload, ...GRADED_HIGH, fields: [] }],
});

/**
 * The group claims members 0 and 1, so a cluster answered with it needs at least two members.
 */
export const RESOLVE_JSON = (payload: object = { role: 'police inspector' }) => ({
  groups: [
    {
      canonical_title: INSPECTOR,
      aliases: ['Garrow', 'the Inspector'],
      member_indexes: [0, 1],
      payload,
      ...GRADED_HIGH,
    },
  ],
});

/**
 * The field name is read from the shared table and not typed in, so it stays equal to the first
 * inferable field of a dossier. The cited passages 0 and 1 need a dossier with at least two.
 */
export const INFER_JSON = {
  fields: [
    {
      field: CHARACTER_FIELDS[0]?.field,
      value: 'The harbour calls her the Lantern.',
      confidence: 'medium',
      reasoning: 'Both passages show her working by one.',
      passage_indices: [0, 1],
    },
  ],
};

/** The second entry of each of these two names something that is on no list. */
export const RELATIONS_JSON = {
  relations: [
    { from_ref: 'Place 000', to_ref: 'Place 001', relation_kind: 'direction', bearing: 'east' },
    { from_ref: 'Place 002', to_ref: 'Nowhere At All', relation_kind: 'near' },
  ],
};
/**
 * The first pair shares index 0 and is a true match. In the second the bible name does exist and
 * only the import name is unknown, so checking one side alone would not reject it.
 */
export const ALIGN_JSON = {
  alignments: [
    { import_name: IMPORT_NAMES[0], bible_name: BIBLE_NAMES[0] },
    { import_name: 'Not In Either List', bible_name: BIBLE_NAMES[1] },
  ],
};

/** An extraction that breaks off before any brace is closed. */
export const SEVERED = `{
  "items": [
    {
      "candidate_type": "character",
      "title": "${DETECTIVE}",
      "payload": {
        "nam`;
