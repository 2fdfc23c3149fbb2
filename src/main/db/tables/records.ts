/*
 * Declares the tables that hold what is written down about a series: its people, places, props,
 * secrets, scenes, arcs, drafts and terms. Most rows are keyed by their own name or text, so a
 * second insert under the same key conflicts instead of adding a row, and a rename changes the key
 * that other records quote. Lists are JSON text that a reader has to parse. Where the canon
 * columns are spread in, a row saved without them counts as canon, with nobody named as having
 * said so.
 */
import { integer, text } from 'drizzle-orm/sqlite-core';
import { count, flag, list, prose, table, times } from './table';

// Every vocabulary here is open and every reference a bare name, so these tables have neither rules nor foreign keys.

const name = () => text().primaryKey();
/** Whether the record is true in the official world of the series, and who last said so. */
const canon = () => ({ inCanon: flag().notNull().default(true), canonSetAt: text(), canonSetBy: text() });

/**
 * Columns are created in the order of their fields. Gender and pronouns stand last, which is also
 * where ALTER TABLE ADD COLUMN puts a column. One added to a table with rows needs a constant
 * default if it is NOT NULL, as the empty text here is.
 */
export const characterProfiles = table('character_profiles', {
  name: name(),
  aliases: list(),
  fullName: prose(),
  age: prose(),
  role: prose(),
  occupation: prose(),
  build: prose(),
  distinctiveFeatures: prose(),
  movementStyle: prose(),
  wardrobeTendency: prose(),
  coreMotivation: prose(),
  greatestFear: prose(),
  fatalFlaw: prose(),
  moralCode: prose(),
  defenseMechanisms: prose(),
  vocabularyLevel: prose(),
  humorStyle: prose(),
  stressResponse: prose(),
  primaryLanguage: prose(),
  psychology: prose(),
  arcStartState: prose(),
  arcGrowthDirection: prose(),
  arcEndState: prose(),
  currentStatus: prose(),
  secrets: prose(),
  runningThreads: prose(),
  speechPatterns: list(),
  verbalTics: list(),
  sampleLines: list(),
  additionalLanguages: list(),
  ...canon(),
  ...times(),
  gender: prose(),
  pronouns: prose(),
});

/**
 * The location type starts as 'primary', but no CHECK limits it, so a reader has to cope with
 * other words.
 */
export const locationProfiles = table('location_profiles', {
  name: name(),
  aliases: list(),
  shortForm: prose(),
  sceneHeadingFormat: prose(),
  description: prose(),
  atmosphere: prose(),
  lighting: prose(),
  sound: prose(),
  mood: prose(),
  storySignificance: prose(),
  productionNotes: prose(),
  locationType: text().notNull().default('primary'),
  keyFeatures: list(),
  subLocations: list(),
  ...canon(),
  ...times(),
});

/**
 * Owner, holder and last location are plain text, so renaming a character or a place leaves the
 * old name standing here.
 */
export const propProfiles = table('prop_profiles', {
  name: name(),
  aliases: list(),
  propType: prose(),
  description: prose(),
  narrativeFunction: prose(),
  symbolism: prose(),
  origin: prose(),
  firstAppearance: prose(),
  owner: prose(),
  currentHolder: prose(),
  currentStatus: prose(),
  lastKnownLocation: prose(),
  contents: prose(),
  associatedCharacters: list(),
  tags: list(),
  ...canon(),
  ...times(),
});

/**
 * Nothing in the table stops one name from being in both knownBy and keptFrom; a writer who moves
 * a name has to change both lists.
 */
export const secretProfiles = table('secret_profiles', {
  name: name(),
  aliases: list(),
  secretType: prose(),
  content: prose(),
  keeper: prose(),
  knownBy: list(),
  keptFrom: list(),
  leverage: prose(),
  stakes: prose(),
  carrier: prose(),
  firstHinted: prose(),
  revelation: prose(),
  currentStatus: prose(),
  ...canon(),
  ...times(),
});

/**
 * The ids, the span and the presence columns may be NULL, unlike the prose, which is empty at
 * least. A NULL charStart means that none is recorded, while 0 is an actual number, so test for
 * NULL and not for falsiness.
 */
export const sceneProfiles = table('scene_profiles', {
  name: name(),
  synopsis: prose(),
  setting: prose(),
  timeOfDay: prose(),
  pov: prose(),
  mood: prose(),
  storyFunction: prose(),
  participants: list(),
  mentioned: list(),
  presenceReadKey: text(),
  presenceReadModel: text(),
  chapterId: text(),
  documentId: text(),
  charStart: integer(),
  charEnd: integer(),
  /** The author has deleted its event, and no text told it any more. */
  isOffTimeline: flag().notNull().default(false),
  ...canon(),
  ...times(),
});

/** The work as a whole: one row at most. */
export const seriesBible = table('series_bible', {
  id: name(),
  title: prose(),
  logline: prose(),
  synopsis: prose(),
  genre: prose(),
  format: prose(),
  tone: prose(),
  visualStyle: prose(),
  dialogStyle: prose(),
  humorApproach: prose(),
  centralTheme: prose(),
  worldRules: prose(),
  technologyLevel: prose(),
  violenceLevel: prose(),
  languageLevel: prose(),
  matureContent: prose(),
  easterEggs: prose(),
  secondaryThemes: list(),
  storyYear: integer(),
  ...times(),
});

export const roles = table('roles', { name: name(), content: prose(), ...times() });

export const referenceNotes = table('reference_notes', { name: name(), content: prose(), ...times() });

/**
 * The escalation points are one JSON list, so changing a single point means writing the whole list
 * again.
 */
export const storyArcs = table('story_arcs', {
  name: name(),
  type: prose(),
  summary: prose(),
  setup: prose(),
  crisisPoint: prose(),
  resolution: prose(),
  currentStatus: prose(),
  escalationPoints: list(),
  ...canon(),
  ...times(),
});

/**
 * The file name alone is the key. Two files may carry the same chapter number and version, and
 * both numbers are 0 when the writer leaves them out.
 */
export const drafts = table('drafts', {
  filename: name(),
  chapterNumber: count(),
  version: count(),
  stage: prose(),
  content: prose(),
  ...times(),
  /** The chapter that the ghostwriter saved it for, also when that has another number now, or is deleted. */
  chapterId: text(),
});

/**
 * The text of the setup is itself the key, so rewording it by an insert makes a second row beside
 * the first.
 */
export const setupPayoffs = table('setup_payoffs', {
  setup: name(),
  introduced: prose(),
  payoff: prose(),
  /** 0 while the payoff has no chapter. */
  payoffChapter: count(),
  ...times(),
});

/**
 * An INTEGER PRIMARY KEY is SQLite's row id: an insert without a chapter number gets one assigned
 * instead of failing. The character states are a JSON object, '{}' when empty, not a list like
 * their neighbours.
 */
export const chapterStates = table('chapter_states', {
  chapterNumber: integer().primaryKey(),
  characterStates: text().notNull().default('{}'),
  openQuestions: list(),
  immediateConsequences: list(),
  ...times(),
});

/**
 * SQLite compares text keys by case, so 'Ash' and 'ash' would be two terms. The variants are not
 * checked against the names of other rows.
 */
export const lexiconTerms = table('lexicon_terms', {
  name: name(),
  termType: prose(),
  definition: prose(),
  ordinaryMeaning: prose(),
  literalGloss: prose(),
  partOfSpeech: prose(),
  usage: prose(),
  coinedBy: prose(),
  firstAppearance: prose(),
  variants: list(),
  relatedTerms: list(),
  ...canon(),
  ...times(),
});
