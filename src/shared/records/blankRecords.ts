// What a new record begins as. Nobody changes these in place: an editor lays what was typed over them.
import type { CharacterRecord } from '../types/records/character';
import type {
  KnowledgeLocation,
  KnowledgeSeriesBible,
  KnowledgeStoryArc,
  PropProfile,
  SecretProfile,
} from '../types/records/records';

/**
 * This is one shared object, and BLANK_RECORDS hands out the object itself. Spreading it copies
 * only the top level: the new record still holds the same aliases array, and a push into that
 * would show up in each character begun afterwards. Replace a list, don't extend it.
 */
export const EMPTY_CHARACTER: CharacterRecord = {
  name: '',
  aliases: [],
  fullName: '',
  age: '',
  role: '',
  occupation: '',
  gender: '',
  pronouns: '',
  build: '',
  distinctiveFeatures: '',
  movementStyle: '',
  wardrobeTendency: '',
  coreMotivation: '',
  greatestFear: '',
  fatalFlaw: '',
  moralCode: '',
  defenseMechanisms: '',
  psychology: '',
  vocabularyLevel: '',
  speechPatterns: [],
  verbalTics: [],
  humorStyle: '',
  stressResponse: '',
  sampleLines: [],
  primaryLanguage: '',
  additionalLanguages: [],
  arcStartState: '',
  arcGrowthDirection: '',
  arcEndState: '',
  currentStatus: '',
  secrets: '',
  runningThreads: '',
};

/**
 * The locationType starts as 'primary', so a new location isn't wholly blank. blankLocation makes
 * a deep clone of this before it sets the name, which gives each result its own keyFeatures,
 * subLocations and aliases.
 */
export const emptyLocation: KnowledgeLocation = {
  name: '',
  shortForm: '',
  sceneHeadingFormat: '',
  description: '',
  atmosphere: '',
  lighting: '',
  sound: '',
  mood: '',
  keyFeatures: [],
  storySignificance: '',
  productionNotes: '',
  locationType: 'primary',
  subLocations: [],
  aliases: [],
};

/**
 * The type annotation makes the compiler report a required field that is missing here, but an
 * optional one could be left out unnoticed.
 */
export const emptyProp: PropProfile = {
  name: '',
  aliases: [],
  propType: '',
  description: '',
  narrativeFunction: '',
  symbolism: '',
  origin: '',
  firstAppearance: '',
  owner: '',
  currentHolder: '',
  currentStatus: '',
  lastKnownLocation: '',
  contents: '',
  associatedCharacters: [],
  tags: [],
};

export const emptySecret: SecretProfile = {
  name: '',
  aliases: [],
  secretType: '',
  content: '',
  keeper: '',
  knownBy: [],
  keptFrom: [],
  leverage: '',
  stakes: '',
  carrier: '',
  firstHinted: '',
  revelation: '',
  currentStatus: '',
};

/**
 * The type starts as 'main', so a test for an untouched arc can't simply expect each field to be
 * empty.
 */
export const emptyArc: KnowledgeStoryArc = {
  name: '',
  type: 'main',
  summary: '',
  setup: '',
  crisisPoint: '',
  resolution: '',
  currentStatus: '',
  escalationPoints: [],
};

/**
 * Unlike the other five blanks this one has a title and no name, so code that goes over
 * BLANK_RECORDS can't count on a name.
 */
export const blankSeriesBible: KnowledgeSeriesBible = {
  title: '',
  logline: '',
  synopsis: '',
  genre: '',
  format: '',
  tone: '',
  visualStyle: '',
  dialogStyle: '',
  humorApproach: '',
  centralTheme: '',
  secondaryThemes: [],
  worldRules: '',
  technologyLevel: '',
  violenceLevel: '',
  languageLevel: '',
  matureContent: '',
  easterEggs: '',
};

/** Each names every field of its kind. */
export const BLANK_RECORDS = {
  character: EMPTY_CHARACTER,
  location: emptyLocation,
  prop: emptyProp,
  secret: emptySecret,
  story_arc: emptyArc,
  series_bible: blankSeriesBible,
};

/** A location of which nothing is known but its name. */
export const blankLocation = (name: string): KnowledgeLocation => ({ ...structuredClone(emptyLocation), name });
