/** A person of the story, under the one name by which everything else refers to them. */
export interface CharacterRecord {
  name: string;
  aliases: string[];
  fullName: string;
  age: string;
  role: string;
  /** Tokens of the vocabularies; empty where the text never says, which is not the token for declining to. */
  gender: string;
  pronouns: string;
  occupation: string;
  build: string;
  distinctiveFeatures: string;
  movementStyle: string;
  wardrobeTendency: string;
  coreMotivation: string;
  greatestFear: string;
  fatalFlaw: string;
  moralCode: string;
  defenseMechanisms: string;
  vocabularyLevel: string;
  humorStyle: string;
  stressResponse: string;
  primaryLanguage: string;
  psychology: string;
  arcStartState: string;
  arcGrowthDirection: string;
  arcEndState: string;
  currentStatus: string;
  secrets: string;
  runningThreads: string;
  speechPatterns: string[];
  verbalTics: string[];
  sampleLines: string[];
  additionalLanguages: string[];
}

/** A character as stored, with its place in canon. */
export interface CharacterProfile extends CharacterRecord {
  inCanon: boolean;
  canonSetAt: string | null;
  canonSetBy: string | null;
  createdAt: string;
  updatedAt: string;
}

/** What can be said about a tie, all of it from the side of the character it starts at. */
export interface TieDetails {
  relation: string;
  since: string;
  history: string;
  dynamic: string;
  speaksToThem: string;
  reason: string;
}

export interface CharacterRelationship extends TieDetails {
  fromRef: string;
  toRef: string;
  relType: string;
}

/** A tie as it is read and shown: with the details that say something, and without the others. */
export interface CharacterTie extends Partial<TieDetails> {
  from: string;
  to: string;
  type: string;
}

export interface CharacterSkill {
  charRef: string;
  skillName: string;
  level: string;
}

/** How closely a typed text can mean a stored name, best first. */
export const NAME_MATCHES = ['exact', 'normalized', 'partial'] as const;
export type NameMatch = (typeof NAME_MATCHES)[number];

export interface CharacterRefResolution {
  typed: string;
  matchClass: NameMatch | 'none';
  candidates: { name: string; matchClass: NameMatch }[];
  /** The one name that may be chosen before the author does. */
  autoSelectable: string | null;
}
