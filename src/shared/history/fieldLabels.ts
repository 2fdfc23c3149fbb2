/** What the fields of records are called, in the editors and in their History alike. */

export type Words = Readonly<Record<string, string>>;

/** Stored keys come from many versions: one that a table lacks must not be answered by `Object`'s own members. */
export const wordFor = (words: Words | undefined, key: string): string | undefined =>
  words && Object.hasOwn(words, key) ? words[key] : undefined;

const COMMON: Words = {
  aliases: 'Other names',
  inCanon: 'In canon',
  canonSetAt: 'Canon date',
  canonSetBy: 'Canon set by',
  images: 'Pictures',
  mapPlace: 'Place on the map',
  mintedScene: 'Scene made with it',
  realities: 'Variants',
  faces: 'Personas',
  faceRulings: 'Persona answers',
};

const OVERRIDES: Record<string, Words> = {
  character: {
    movementStyle: 'Movement',
    wardrobeTendency: 'Wardrobe',
    vocabularyLevel: 'Vocabulary',
    humorStyle: 'Humor',
    stressResponse: 'Under stress',
    primaryLanguage: 'First language',
    additionalLanguages: 'Other languages',
    arcStartState: 'Where they begin',
    arcEndState: 'Where they end',
    arcGrowthDirection: 'How they change',
    relationships: 'Ties',
  },
  location: { productionNotes: 'Notes', subLocations: 'Sub-Locations' },
  lexicon: { termType: 'Kind', variants: 'Also spelled', relatedTerms: 'Related' },
  draft: { chapterNumber: 'Chapter #' },
  secret: {
    secretType: 'Kind of secret',
    content: 'The secret',
    keeper: 'Kept by',
    knownBy: 'Known by',
    keptFrom: 'Kept from',
    carrier: 'Carried by',
    firstHinted: 'First hinted',
    revelation: 'How it comes out',
    currentStatus: 'Where it stands now',
  },
};

const HIDDEN = new Set(['id', 'chapterId']);

/** What a tie between two characters says beside its type, in the order in which it is shown. */
export const TIE_DETAILS = [
  { key: 'relation', label: 'What the tie is' },
  { key: 'since', label: 'Since when' },
  { key: 'history', label: 'Shared past' },
  { key: 'dynamic', label: 'How it feels' },
  { key: 'speaksToThem', label: 'How they address each other' },
  { key: 'reason', label: 'Why it endures' },
] as const;

export const isShownField = (field: string): boolean => !HIDDEN.has(field);

/** "speechStyle", "speech_style" and "speech-style" all read "Speech style". */
export const camelLabel = (name: string): string =>
  name
    .replace(/(?<=[a-z\d])(?=[A-Z])|[-_]/g, ' ')
    .toLowerCase()
    .replace(/^./, (first) => first.toUpperCase());

/** Also by the name of its column. */
export function fieldLabel(kind: string, field: string): string {
  const key = field.replace(/_([a-z\d])/g, (_, letter: string) => letter.toUpperCase());
  return wordFor(OVERRIDES[kind], key) ?? wordFor(COMMON, key) ?? camelLabel(field);
}

/** "story_arc" as it is said in a sentence. */
export const kindInWords = (kind: string): string => kind.replaceAll('_', ' ');

const MOST_FIELDS_NAMED = 6;

export function fieldsLine(kind: string, changedFields: readonly string[]): string {
  const fields = changedFields.filter(isShownField);
  if (fields.length === 0) return 'no fields';
  const labels = fields.slice(0, MOST_FIELDS_NAMED).map((field) => fieldLabel(kind, field));
  const more = fields.length - labels.length;
  return `${labels.join(', ')}${more > 0 ? ` +${more} more` : ''}`;
}
