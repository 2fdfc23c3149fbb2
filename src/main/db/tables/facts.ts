import { sql } from 'drizzle-orm';
import { index, integer, text, unique, uniqueIndex } from 'drizzle-orm/sqlite-core';
import { DISCLOSURE_SOURCES, KNOWING_EVENTS, POSITION_RUNGS } from '../../../shared/types/disclosure/disclosure';
import { AUTHORSHIP_SOURCES } from '../../../shared/types/facts/authorship';
import {
  BIBLE_ACTORS,
  BIBLE_SUBJECT_KINDS,
  FACT_CONFIDENCES,
  FACT_ORIGINS,
  UNWRITTEN_SOURCES,
} from '../../../shared/types/facts/bible';
import {
  BIBLE_SUBJECT_KIND_CHECK,
  CITES_NOTHING,
  EVIDENCE_LOCATOR_CHECK,
  QUOTES_WORDS,
  REFUSED,
  REPEATS,
  UNWRITTEN_SOURCE_CHECK,
} from './checks';
import { quotation } from './quotation';
import { belongsTo, flag, id, oneOf, prose, quoted, stamp, table, times } from './table';

/** One value of one field of a subject, and how the series came to know it. The subject's own row holds what is true now. */
export const bibleFacts = table(
  'bible_facts',
  {
    id: id(),
    subjectKind: text({ enum: BIBLE_SUBJECT_KINDS }).notNull(),
    subjectRef: text().notNull(),
    field: text().notNull(),
    assertedValue: prose(),
    origin: text({ enum: FACT_ORIGINS }).notNull(),
    confidence: text({ enum: FACT_CONFIDENCES }).notNull().default('medium'),
    reasoning: prose(),
    ratified: flag().notNull().default(false),
    inCanon: flag().notNull().default(true),
    canonSetAt: text(),
    canonSetBy: text(),
    ratifiedBy: text(),
    ratifiedAt: text(),
    unwrittenSource: text({ enum: UNWRITTEN_SOURCES }),
    ...times(),
  },
  (self) => [
    oneOf(self.subjectKind, BIBLE_SUBJECT_KIND_CHECK),
    oneOf(self.origin, quoted(FACT_ORIGINS)),
    oneOf(self.confidence, quoted(FACT_CONFIDENCES)),
    oneOf(self.unwrittenSource, UNWRITTEN_SOURCE_CHECK),
    unique().on(self.subjectKind, self.subjectRef, self.field),
    index('idx_bible_facts_subject').on(self.subjectKind, self.subjectRef),
    index('idx_bible_facts_refused').on(self.subjectKind).where(sql.raw(REFUSED)),
  ],
);

export const bibleFactEvidence = table(
  'bible_fact_evidence',
  {
    id: id(),
    factId: belongsTo(() => bibleFacts.id, { onDelete: 'cascade' }),
    ...quotation(),
    /** Its text only repeats what another had said of the value. */
    isRepeat: flag().notNull().default(false),
  },
  (self) => [
    oneOf(self.locator, EVIDENCE_LOCATOR_CHECK),
    index('idx_bible_fact_evidence_fact').on(self.factId),
    index('idx_bible_fact_evidence_candidate').on(self.candidateId),
    // A new draft asks for all that is quoted from the one before. Without the condition, SQLite would also look up the
    // quotations of one fact here, among those of a whole book.
    index('idx_bible_fact_evidence_document').on(self.documentId).where(sql.raw(QUOTES_WORDS)),
    index('idx_bible_fact_evidence_uncited').on(self.factId).where(sql.raw(CITES_NOTHING)),
    index('idx_bible_fact_evidence_repeats').on(self.isRepeat).where(sql.raw(REPEATS)),
  ],
);

/** Who learned something, and at which place of the text. No offset means no position, never the first character. */
const disclosure = () => ({
  knowerKind: text().notNull(),
  knowerRef: prose(),
  eventKind: text({ enum: KNOWING_EVENTS }).notNull(),
  positionRung: text({ enum: POSITION_RUNGS }).notNull(),
  positionRef: prose(),
  positionOffset: integer(),
  source: text({ enum: DISCLOSURE_SOURCES }).notNull(),
  note: prose(),
  assertedBy: text().notNull(),
});

export const factDisclosures = table(
  'fact_disclosures',
  {
    id: id(),
    factId: belongsTo(() => bibleFacts.id, { onDelete: 'cascade' }),
    ...disclosure(),
    readerProfile: text({ enum: ['attentive', 'casual', ''] })
      .notNull()
      .default(''),
    ...times(),
  },
  (self) => [
    oneOf(self.eventKind, quoted(KNOWING_EVENTS)),
    oneOf(self.positionRung, quoted(POSITION_RUNGS)),
    oneOf(self.source, quoted(DISCLOSURE_SOURCES)),
    oneOf(self.readerProfile, quoted(['attentive', 'casual', ''])),
    uniqueIndex('idx_fact_disclosures_row').on(
      self.factId,
      self.knowerKind,
      self.knowerRef,
      self.eventKind,
      self.readerProfile,
    ),
    index('idx_fact_disclosures_fact').on(self.factId),
  ],
);

export const entityVariantDisclosures = table(
  'entity_variant_disclosures',
  {
    id: id(),
    kind: text().notNull(),
    refA: text().notNull(),
    refB: text().notNull(),
    ...disclosure(),
    ...times(),
  },
  (self) => [
    oneOf(self.eventKind, quoted(KNOWING_EVENTS)),
    oneOf(self.positionRung, quoted(POSITION_RUNGS)),
    oneOf(self.source, quoted(DISCLOSURE_SOURCES)),
    uniqueIndex('idx_entity_variant_disclosures_row').on(
      self.kind,
      self.refA,
      self.refB,
      self.knowerKind,
      self.knowerRef,
      self.eventKind,
    ),
    index('idx_entity_variant_disclosures_pair').on(self.kind, self.refA, self.refB),
  ],
);

/** Whether the series' material is the author's own: one row, or none while nobody has said. */
export const authorshipDeclaration = table(
  'authorship_declaration',
  {
    id: id(),
    isOriginalAuthor: flag().notNull(),
    declaredBy: text({ enum: BIBLE_ACTORS }).notNull(),
    declaredAt: stamp(),
    scannedAuthorName: text(),
    source: text({ enum: AUTHORSHIP_SOURCES }).notNull(),
    createdAt: stamp(),
  },
  (self) => [oneOf(self.declaredBy, quoted(BIBLE_ACTORS)), oneOf(self.source, quoted(AUTHORSHIP_SOURCES))],
);
