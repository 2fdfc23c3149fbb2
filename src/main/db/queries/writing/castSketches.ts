import { decodeStrings } from '../../../../shared/common/storedValues';
import { getDatabase, schema } from '../../database';

const { characterProfiles } = schema;

const TEXTS = [
  'name',
  'role',
  'age',
  'occupation',
  'coreMotivation',
  'greatestFear',
  'fatalFlaw',
  'vocabularyLevel',
  'humorStyle',
  'arcStartState',
  'arcGrowthDirection',
  'arcEndState',
  'currentStatus',
] as const;
const LISTS = ['aliases', 'speechPatterns', 'verbalTics', 'sampleLines'] as const;

export type CastSketch = Record<(typeof TEXTS)[number], string> & Record<(typeof LISTS)[number], string[]>;

/** What the ghostwriter is told of each character. Every message reads it, and whole records take twice as long. */
export function listCastSketches(): CastSketch[] {
  const columns = Object.fromEntries([...TEXTS, ...LISTS].map((field) => [field, characterProfiles[field]]));
  const rows: Record<string, unknown>[] = getDatabase().select(columns).from(characterProfiles).all();
  for (const row of rows) for (const field of LISTS) row[field] = decodeStrings(row[field]);
  return rows as CastSketch[];
}
