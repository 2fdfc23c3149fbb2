/*
 * Reads the rows of a verdict once and folds them into one plain object with a field for each
 * axis. Two derived sets, the findings on evidence and the unfounded facts, are worked out first
 * because repeatability needs both beside the axis that reports them.
 */
import { sum } from '../../../../shared/common/sums';
import type { VerdictReader } from '../../../db/queries/facts/verdict/verdictReader';
import { readVerdictRows } from '../../../db/queries/facts/verdict/verdictRows';
import {
  attributionOf,
  complianceOf,
  coverageOf,
  findUnfounded,
  honestyOf,
  schemaCurrencyOf,
  unprovenancedOf,
} from './axes';
import { examineEvidence, fabricationOf } from './fabrication';
import { assessRepeatability } from './verdictRepeatability';

/** Scores what the readings by models have put into the bible of one series. It only reads. */
export function assembleBibleVerdict(reader: VerdictReader, seriesId: string) {
  const rows = readVerdictRows(reader);
  const { documents } = rows;
  const findings = examineEvidence(rows);
  const unfounded = findUnfounded(rows);
  return {
    seriesId,
    documentIds: documents.map(({ id }) => id),
    documentHashes: documents.map(({ hash }) => hash),
    missingTables: rows.missingTables,
    documentTitles: documents.map(({ title }) => title),
    sourceCodepoints: sum(documents.map(({ codepoints }) => codepoints)),
    fabrication: fabricationOf(findings, rows.evidence),
    unprovenanced: unprovenancedOf(rows.facts, unfounded),
    honesty: honestyOf(rows),
    coverage: coverageOf(rows),
    compliance: complianceOf(rows),
    repeatability: assessRepeatability({ rows, findings, unfounded }),
    attribution: attributionOf(rows),
    schemaCurrency: schemaCurrencyOf(rows),
  };
}

/**
 * Follows the returned object, so renaming or dropping a field above changes the type that the
 * metrics and the comparison read.
 */
export type BibleVerdict = ReturnType<typeof assembleBibleVerdict>;
