/*
 * Holds what the passes over a series file have in common: reading their options, choosing between
 * the file and a copy of it, and wording the report. One PassTarget goes to the job and to the
 * printed lines, so the mode that is reported is the mode that was used.
 */
import type { AnchorArm } from '../../../shared/types/disclosure/anchoring';
import type { ReaderProfile } from '../../../shared/types/disclosure/disclosure';
import { when, withBackedUpSeries, withCopyOfSeries } from '../kit/realSeries';

/** What the runs over the secrets of a series file have in common. */

export const armFrom = (value?: string): AnchorArm => (value === 'treatment' ? value : 'control');
/**
 * A missing or misspelt value falls back to 'attentive' without an error.
 */
export const readerFrom = (value?: string): ReaderProfile => (value === 'casual' ? value : 'attentive');

/** Such a tag names another model next month. */
export const isFloatingTag = (model: string): boolean => !model.includes(':') || model.endsWith(':latest');

export interface PassTarget {
  dbPath: string;
  write: boolean;
}

/**
 * The job is the same in both modes and needn't know which one it runs in.
 */
export const withTarget = <T>({ dbPath, write }: PassTarget, job: () => T | Promise<T>): Promise<T> =>
  (write ? withBackedUpSeries : withCopyOfSeries)(dbPath, job);

export const targetLines = ({ dbPath, write }: PassTarget): string[] => [
  `  database : ${dbPath}`,
  `  mode     : ${write ? '🔴 WRITE (rows will be committed)' : '✅ DRY RUN (nothing is committed)'}`,
];

/**
 * The warning comes before the count and doesn't replace it, so a run over nothing still prints
 * its 0.
 */
export const secretsExaminedLines = (secretsExamined: number): string[] => [
  ...when(
    secretsExamined === 0,
    '  🔴 ZERO SECRETS IN THIS DATABASE — either the series has none, or this is the WRONG',
    '     PATH. Nothing below distinguishes those two, so neither is claimed.',
  ),
  `  secrets examined            : ${secretsExamined}`,
];

export const sampleText = (sample: string[], isCapped: boolean): string =>
  `${sample.join(' · ')}${isCapped ? ' … (capped)' : ''}`;

export const rowCountLine = ({ write }: PassTarget, rows: number): string =>
  `  fact_disclosures rows ${write ? 'now' : 'would be'}: ${rows}`;

export const okLine = (name: string, { write }: PassTarget, writeVariable: string): string =>
  `${name}_OK (${write ? 'committed' : `dry run — nothing committed; set ${writeVariable}=1 to commit`})`;
