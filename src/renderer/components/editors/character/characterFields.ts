import type { CharacterRecord } from '../../../../shared/types/records/character';
import type { FormField } from '../frame/FormFields';
import type { Vocabularies } from './useVocabularies';

type Fields = FormField<CharacterRecord>[];

export const basicFields = (words: Vocabularies | null): Fields => [
  { field: 'name', label: 'Name', half: true },
  { field: 'fullName', label: 'Full Name', half: true },
  { field: 'aliases', label: 'Other names' },
  { field: 'role', label: 'Role', half: true },
  { field: 'occupation', label: 'Occupation', half: true },
  { field: 'age', label: 'Age', half: true },
  { field: 'currentStatus', label: 'Current Status', half: true },
  { field: 'gender', label: 'Gender', half: true, vocabulary: words?.genders ?? [] },
  { field: 'pronouns', label: 'Pronouns', half: true, vocabulary: words?.pronounSets ?? [] },
];

const APPEARANCE: Fields = [
  { field: 'build', label: 'Build', multiline: true, half: true },
  { field: 'distinctiveFeatures', label: 'Distinctive Features', multiline: true, half: true },
  { field: 'movementStyle', label: 'Movement', multiline: true, half: true },
  { field: 'wardrobeTendency', label: 'Wardrobe', multiline: true, half: true },
];

const PERSONALITY: Fields = [
  { field: 'coreMotivation', label: 'Core Motivation', multiline: true, half: true },
  { field: 'greatestFear', label: 'Greatest Fear', multiline: true, half: true },
  { field: 'fatalFlaw', label: 'Fatal Flaw', multiline: true, half: true },
  { field: 'moralCode', label: 'Moral Code', multiline: true, half: true },
  { field: 'defenseMechanisms', label: 'Defense Mechanisms', multiline: true, half: true },
  { field: 'psychology', label: 'Psychology', multiline: true, half: true },
];

const VOICE: Fields = [
  { field: 'vocabularyLevel', label: 'Vocabulary', half: true },
  { field: 'humorStyle', label: 'Humor', half: true },
  { field: 'speechPatterns', label: 'Speech Patterns' },
  { field: 'verbalTics', label: 'Verbal Tics' },
  { field: 'sampleLines', label: 'Sample Lines' },
  { field: 'stressResponse', label: 'Under Stress', multiline: true },
  { field: 'primaryLanguage', label: 'First Language', half: true },
  { field: 'additionalLanguages', label: 'Other Languages', half: true },
];

export const ARC_FIELDS: Fields = [
  { field: 'arcStartState', label: 'Where They Begin', multiline: true, half: true },
  { field: 'arcEndState', label: 'Where They End', multiline: true, half: true },
  { field: 'arcGrowthDirection', label: 'How They Change', multiline: true },
  { field: 'secrets', label: 'Secrets', multiline: true, half: true },
  { field: 'runningThreads', label: 'Running Threads', multiline: true, half: true },
];

export const PROFILE_GROUPS = [
  { title: 'Appearance', fields: APPEARANCE },
  { title: 'Personality', fields: PERSONALITY },
  { title: 'Voice', fields: VOICE },
];
