import { index, integer, primaryKey, text, unique } from 'drizzle-orm/sqlite-core';
import { flag, id, list, prose, stamp, table, times } from './table';

// References are bare names and ids that may outlive what they name, and every vocabulary is open: no foreign keys and
// no rules. Whoever acted has no default, so that no writer can leave it unsaid.

const required = () => text().notNull();
const builtin = () => flag().notNull().default(false);

export const characterRelationships = table(
  'character_relationships',
  {
    fromRef: required(),
    toRef: required(),
    relType: required(),
    relation: prose(),
    since: prose(),
    history: prose(),
    dynamic: prose(),
    speaksToThem: prose(),
    reason: prose(),
    ...times(),
  },
  (self) => [
    primaryKey({ columns: [self.fromRef, self.toRef, self.relType] }),
    index('idx_character_relationships_from').on(self.fromRef),
    index('idx_character_relationships_to').on(self.toRef),
  ],
);

export const characterSkills = table(
  'character_skills',
  { charRef: required(), skillName: required(), level: prose(), ...times() },
  (self) => [primaryKey({ columns: [self.charRef, self.skillName] })],
);

export const relationshipTypes = table('relationship_types', {
  type: text().primaryKey(),
  label: required(),
  category: text().notNull().default('other'),
  symmetric: flag().notNull().default(false),
  inverseType: text(),
  implies: text(),
  builtin: builtin(),
  ...times(),
});

export const genders = table('genders', {
  gender: text().primaryKey(),
  label: required(),
  builtin: builtin(),
  ...times(),
});

export const pronounSets = table('pronoun_sets', {
  set: text().primaryKey(),
  label: required(),
  subject: prose(),
  object: prose(),
  possessive: prose(),
  reflexive: prose(),
  builtin: builtin(),
  ...times(),
});

export const kinshipTerms = table(
  'kinship_terms',
  { relType: required(), gender: required(), term: prose(), builtin: builtin(), ...times() },
  (self) => [primaryKey({ columns: [self.relType, self.gender] })],
);

export const locationContainments = table(
  'location_containments',
  { childRef: required(), parentRef: required(), status: text().notNull().default('within'), ...times() },
  (self) => [
    primaryKey({ columns: [self.childRef, self.parentRef] }),
    index('idx_location_containments_parent').on(self.parentRef),
  ],
);

/** What is inside what, from one scene to another. An empty event leaves that end open; NULL would escape the key. */
export const containmentEdges = table(
  'containment_edges',
  {
    id: id(),
    childKind: required(),
    childRef: required(),
    parentKind: required(),
    parentRef: required(),
    relation: text().notNull().default('within'),
    source: required(),
    fromEventId: prose(),
    toEventId: prose(),
    createdAt: stamp(),
  },
  (self) => [
    unique('containment_edges_pair').on(
      self.childKind,
      self.childRef,
      self.parentKind,
      self.parentRef,
      self.fromEventId,
      self.toEventId,
    ),
  ],
);

/** Two versions of one subject, or two faces of one person. The smaller name comes first, so a pair is one row. */
export const entityVariants = table(
  'entity_variants',
  { kind: required(), refA: required(), refB: required(), linkedBy: required(), ...times() },
  (self) => [primaryKey({ columns: [self.kind, self.refA, self.refB] })],
);

export const entityVariantReasons = table(
  'entity_variant_reasons',
  { kind: required(), ref: required(), reason: required(), recordedBy: required(), ...times() },
  (self) => [primaryKey({ columns: [self.kind, self.ref] })],
);

export const entityVariantRulings = table(
  'entity_variant_rulings',
  {
    kind: required(),
    refA: required(),
    refB: required(),
    ruling: required(),
    reason: required(),
    ruledBy: required(),
    ...times(),
  },
  (self) => [primaryKey({ columns: [self.kind, self.refA, self.refB] })],
);

/** A meeting of versions, and the new version of each that was made of it. Outlives the scene. */
export const variantMints = table('variant_mints', {
  sourceEventId: text().primaryKey(),
  mintId: required(),
  variantEventId: required(),
  mintedJson: list(),
  inCanon: flag().notNull().default(false),
  canonWhy: prose(),
  label: prose(),
  actor: required(),
  ...times(),
});

export const entityImages = table(
  'entity_images',
  {
    id: id(),
    kind: required(),
    ref: required(),
    fileName: required(),
    thumbName: prose(),
    caption: prose(),
    sourceNote: prose(),
    sortIndex: integer().notNull().default(0),
    addedBy: required(),
    ...times(),
  },
  (self) => [
    index('idx_entity_images_subject').on(self.kind, self.ref),
    index('idx_entity_images_file').on(self.fileName),
  ],
);

export const refDismissals = table(
  'ref_dismissals',
  { id: id(), subjectKind: required(), ref: required(), reason: prose(), dismissedBy: required(), createdAt: stamp() },
  (self) => [unique('ref_dismissals_pair').on(self.subjectKind, self.ref)],
);

export const findingDismissals = table(
  'finding_dismissals',
  {
    id: id(),
    findingKind: required(),
    findingId: required(),
    subjectKind: text(),
    subjectRef: text(),
    reason: prose(),
    dismissedBy: required(),
    createdAt: stamp(),
  },
  (self) => [unique('finding_dismissals_pair').on(self.findingKind, self.findingId)],
);

/** Every decision that two names are one, or are not, with what taking it back has to put right. */
export const identityMerges = table(
  'identity_merges',
  {
    runId: required(),
    subjectKind: required(),
    losingRef: required(),
    canonicalRef: required(),
    identityClass: required(),
    rule: required(),
    decidedBy: text().notNull().default('tool'),
    verdict: text().notNull().default('merge'),
    payloadJson: text().notNull().default('{}'),
    createdAt: stamp(),
  },
  (self) => [primaryKey({ columns: [self.runId, self.subjectKind, self.losingRef] })],
);

/** How a citation stood before a sweep narrowed its span. */
export const evidenceRenormalizeLog = table(
  'evidence_renormalize_log',
  {
    runId: required(),
    evidenceId: required(),
    prevLocator: required(),
    prevCharStart: integer().notNull(),
    prevCharEnd: integer().notNull(),
    prevQuote: required(),
    createdAt: stamp(),
  },
  (self) => [primaryKey({ columns: [self.runId, self.evidenceId] })],
);
