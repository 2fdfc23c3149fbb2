import { sql } from 'drizzle-orm';
import { index, integer, text, unique } from 'drizzle-orm/sqlite-core';
import { CITATION_VERDICTS } from '../../../shared/facts/citationReview';
import { BIBLE_ACTORS, BIBLE_SUBJECT_KINDS, FACT_CONFIDENCES, FACT_ORIGINS } from '../../../shared/types/facts/bible';
import { SAVE_SOURCES } from '../../../shared/types/facts/history';
import {
  BIBLE_SUBJECT_KIND_CHECK,
  CITATION_VERDICT_CHECK,
  EVIDENCE_LOCATOR_CHECK,
  HOLDS_PICTURES,
  QUOTES_WORDS,
} from './checks';
import { quotation } from './quotation';
import {
  belongsTo,
  createIndexStatements,
  createTableStatement,
  flag,
  id,
  list,
  oneOf,
  prose,
  quoted,
  stamp,
  table,
  times,
} from './table';

/** A record as each save left it. A row with an act is a note of something done at once, never a restore point. */
export const recordSaves = table(
  'record_saves',
  {
    id: id(),
    subjectKind: text().notNull(),
    subjectRef: text().notNull(),
    snapshot: text().notNull(),
    changedFields: list(),
    source: text({ enum: SAVE_SOURCES }).notNull(),
    savedAt: text().notNull(),
    act: text(),
    who: text(),
    whoName: text(),
    method: text(),
    createdAt: stamp(),
  },
  (self) => [
    oneOf(self.source, quoted(SAVE_SOURCES)),
    index('idx_record_saves_subject').on(self.subjectKind, self.subjectRef),
    index('idx_record_saves_pictured').on(self.subjectKind).where(sql.raw(HOLDS_PICTURES)),
  ],
);

/**
 * Every change of a fact with the whole fact as it left it, but for passages that the entry before has already. A deleted
 * fact keeps its history, so nothing refers to it.
 */
export const factHistory = table(
  'fact_history',
  {
    id: id(),
    factId: text().notNull(),
    subjectKind: text().notNull(),
    subjectRef: text().notNull(),
    field: text().notNull(),
    act: text().notNull(),
    who: text().notNull(),
    whoName: text(),
    method: text().notNull(),
    at: text().notNull(),
    body: text().notNull(),
    changed: list(),
    createdAt: stamp(),
  },
  (self) => [
    index('idx_fact_history_subject').on(self.subjectKind, self.subjectRef),
    index('idx_fact_history_fact').on(self.factId),
  ],
);

/** Makes the fact history also on a connection that was opened without the upgrade. */
export const FACT_HISTORY_DDL = `${[createTableStatement(factHistory), ...createIndexStatements(factHistory)].join(';\n')};`;

/** A value that an edit replaced. Without origin and flags the field had no fact behind it. */
export const supersededRecords = table(
  'superseded_records',
  {
    id: id(),
    subjectKind: text({ enum: BIBLE_SUBJECT_KINDS }).notNull(),
    subjectRef: text().notNull(),
    field: text().notNull(),
    supersededValue: prose(),
    origin: text({ enum: FACT_ORIGINS }),
    confidence: text({ enum: FACT_CONFIDENCES }),
    reasoning: text(),
    ratified: flag(),
    inCanon: flag(),
    sourceFactId: text(),
    supersededAt: stamp(),
    supersededBy: text({ enum: BIBLE_ACTORS }).notNull(),
    createdAt: stamp(),
  },
  (self) => [
    oneOf(self.subjectKind, BIBLE_SUBJECT_KIND_CHECK),
    oneOf(self.origin, quoted(FACT_ORIGINS)),
    oneOf(self.confidence, quoted(FACT_CONFIDENCES)),
    oneOf(self.supersededBy, quoted(BIBLE_ACTORS)),
    index('idx_superseded_records_subject').on(self.subjectKind, self.subjectRef),
    index('idx_superseded_records_at').on(self.supersededAt),
    index('idx_superseded_records_at_id').on(self.supersededAt, self.id),
    index('idx_superseded_records_field').on(self.field),
  ],
);

export const supersededRecordEvidence = table(
  'superseded_record_evidence',
  {
    id: id(),
    recordId: belongsTo(() => supersededRecords.id, { onDelete: 'cascade' }),
    ...quotation(),
  },
  (self) => [
    oneOf(self.locator, EVIDENCE_LOCATOR_CHECK),
    index('idx_superseded_record_evidence_record').on(self.recordId),
    index('idx_superseded_record_evidence_candidate').on(self.candidateId),
    index('idx_superseded_record_evidence_document').on(self.documentId).where(sql.raw(QUOTES_WORDS)),
  ],
);

/** Claims whose quote the manuscript doesn't hold, each once, whatever its reading minted it as. */
export const citationReviewQueue = table(
  'citation_review_queue',
  {
    id: id(),
    claimKey: text().notNull().unique(),
    evidenceId: text(),
    factId: text(),
    subjectKind: text().notNull(),
    subjectRef: text().notNull(),
    field: text().notNull(),
    candidateId: text(),
    documentId: text(),
    chunkId: text(),
    claim: text().notNull(),
    charStart: integer(),
    charEnd: integer(),
    state: text().notNull().default('open'),
    verdict: text({ enum: CITATION_VERDICTS }),
    rescanClaim: text(),
    rescanProvider: text(),
    rescanAt: text(),
    resolvedCharStart: integer(),
    resolvedCharEnd: integer(),
    ...times(),
  },
  (self) => [oneOf(self.verdict, CITATION_VERDICT_CHECK), index('idx_citation_review_state').on(self.state)],
);

/** What another model made of a claim's passage. It answers once, and no claim is an answer too. */
export const citationRescanAnswers = table(
  'citation_rescan_answers',
  {
    id: id(),
    rowId: text().notNull(),
    model: text().notNull(),
    provider: text().notNull(),
    claim: text(),
    at: text().notNull(),
    createdAt: stamp(),
  },
  (self) => [unique().on(self.rowId, self.model), index('idx_citation_rescan_row').on(self.rowId)],
);
