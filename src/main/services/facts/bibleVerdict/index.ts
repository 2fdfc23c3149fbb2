export { readerFromSqlite, readMissingColumn } from '../../../db/queries/facts/verdict/verdictReader';
export { assembleBibleVerdict, type BibleVerdict } from './assembly';
export { PER_PROVIDER_FLOOR } from './axes';
export * from './noiseFloors';
export * from './recoveryCensus';
export * from './verdictComparison';
export type { RepeatabilityAssessment } from './verdictRepeatability';
