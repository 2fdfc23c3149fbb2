import { fieldLabel } from '../../../../shared/history/fieldLabels';
import type { CharacterRecord } from '../../../../shared/types/records/character';
import type { FormField } from '../frame/FormFields';
import type { Vocabularies } from './useVocabularies';

type Fields = FormField<CharacterRecord>[];

const labelled = (fields: Omit<FormField<CharacterRecord>, 'label'>[]): Fields =>
  fields.map((spec) => ({ ...spec, label: fieldLabel('character', spec.field) }));

export const basicFields = (words: Vocabularies | null): Fields =>
  labelled([
    { field: 'name', half: true },
    { field: 'fullName', half: true },
    { field: 'aliases' },
    { field: 'role', half: true },
    { field: 'occupation', half: true },
    { field: 'age', half: true },
    { field: 'currentStatus', half: true },
    { field: 'gender', half: true, vocabulary: words?.genders ?? [] },
    { field: 'pronouns', half: true, vocabulary: words?.pronounSets ?? [] },
  ]);

const APPEARANCE = labelled([
  { field: 'build', multiline: true, half: true },
  { field: 'distinctiveFeatures', multiline: true, half: true },
  { field: 'movementStyle', multiline: true, half: true },
  { field: 'wardrobeTendency', multiline: true, half: true },
]);

const PERSONALITY = labelled([
  { field: 'coreMotivation', multiline: true, half: true },
  { field: 'greatestFear', multiline: true, half: true },
  { field: 'fatalFlaw', multiline: true, half: true },
  { field: 'moralCode', multiline: true, half: true },
  { field: 'defenseMechanisms', multiline: true, half: true },
  { field: 'psychology', multiline: true, half: true },
]);

const VOICE = labelled([
  { field: 'vocabularyLevel', half: true },
  { field: 'humorStyle', half: true },
  { field: 'speechPatterns' },
  { field: 'verbalTics' },
  { field: 'sampleLines' },
  { field: 'stressResponse', multiline: true },
  { field: 'primaryLanguage', half: true },
  { field: 'additionalLanguages', half: true },
]);

export const ARC_FIELDS = labelled([
  { field: 'arcStartState', multiline: true, half: true },
  { field: 'arcEndState', multiline: true, half: true },
  { field: 'arcGrowthDirection', multiline: true },
  { field: 'secrets', multiline: true, half: true },
  { field: 'runningThreads', multiline: true, half: true },
]);

export const PROFILE_GROUPS = [
  { title: 'Appearance', fields: APPEARANCE },
  { title: 'Personality', fields: PERSONALITY },
  { title: 'Voice', fields: VOICE },
];
