// The records of the story bible beside the characters, each as readers get it and writers give it.

export const LOCATION_TYPES = ['primary', 'secondary', 'incidental', 'recurring'] as const;
export type LocationType = (typeof LOCATION_TYPES)[number];

export interface SubLocation {
  name: string;
  description: string;
}

export interface KnowledgeLocation {
  name: string;
  aliases: string[];
  shortForm: string;
  sceneHeadingFormat: string;
  description: string;
  atmosphere: string;
  lighting: string;
  sound: string;
  mood: string;
  storySignificance: string;
  productionNotes: string;
  locationType: LocationType;
  keyFeatures: string[];
  subLocations: SubLocation[];
}

/** One location inside another. */
export interface LocationContainment {
  childRef: string;
  parentRef: string;
  status: string;
}

export interface PropProfile {
  name: string;
  aliases: string[];
  propType: string;
  description: string;
  narrativeFunction: string;
  symbolism: string;
  origin: string;
  firstAppearance: string;
  owner: string;
  currentHolder: string;
  currentStatus: string;
  lastKnownLocation: string;
  contents: string;
  associatedCharacters: string[];
  tags: string[];
}

/** A concealed truth: who knows it, from whom it is kept, and what it would cost. */
export interface SecretProfile {
  name: string;
  aliases: string[];
  secretType: string;
  content: string;
  keeper: string;
  knownBy: string[];
  keptFrom: string[];
  leverage: string;
  stakes: string;
  carrier: string;
  firstHinted: string;
  revelation: string;
  currentStatus: string;
}

/** Where a thread of the story tightens; the number is the chapter's. */
export interface EscalationPoint {
  description: string;
  episodeNumber: number;
}

export interface KnowledgeStoryArc {
  name: string;
  type: string;
  summary: string;
  setup: string;
  crisisPoint: string;
  resolution: string;
  currentStatus: string;
  escalationPoints: EscalationPoint[];
}

export type ArcRenaming = { ok: true } | { ok: false; reason: string };

/** A role that characters serve in the story, or a note to keep beside the bible. */
export interface KnowledgeNote {
  name: string;
  content: string;
}
export type NoteKind = 'role' | 'reference';

export interface KnowledgeDraft {
  filename: string;
  /** The chapter it belongs to, 0 for none. */
  episodeNumber: number;
  version: number;
  stage: string;
  content: string;
  createdAt: string;
  updatedAt: string;
}

/** The work as a whole. */
export interface KnowledgeSeriesBible {
  title: string;
  logline: string;
  synopsis: string;
  genre: string;
  format: string;
  tone: string;
  visualStyle: string;
  dialogStyle: string;
  humorApproach: string;
  centralTheme: string;
  worldRules: string;
  technologyLevel: string;
  violenceLevel: string;
  languageLevel: string;
  matureContent: string;
  easterEggs: string;
  secondaryThemes: string[];
}

export interface StoredSeriesBible extends KnowledgeSeriesBible {
  /** The year in which the stated days of the story fall; null leaves its dates without one. */
  storyYear: number | null;
}

/** A word or phrase that the book uses as no dictionary does. */
export interface LexiconTerm {
  name: string;
  termType: string;
  definition: string;
  ordinaryMeaning: string;
  literalGloss: string;
  partOfSpeech: string;
  usage: string;
  coinedBy: string;
  firstAppearance: string;
  variants: string[];
  relatedTerms: string[];
  createdAt: string;
  updatedAt: string;
}

export interface LexiconTermView extends LexiconTerm {
  factCount: number;
}

export interface SetupPayoffRecord {
  setup: string;
  introduced: string;
  payoff: string;
  /** The chapter of the payoff, written out; "0" while it has none. */
  payoffEpisode: string;
}

/** How the story stands after a chapter. */
export interface ChapterState {
  episodeNumber: number;
  characterStates: Record<string, unknown>;
  openQuestions: string[];
  immediateConsequences: string[];
}
