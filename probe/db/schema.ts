/*
 * Makes the probe's set of tables by taking the application's current schema and undoing later
 * changes. Tables in `LATER_TABLES` are left out, those that differ are replaced by what
 * `earlierTable` makes of them, and the others are passed on as they are. `seriesTables` holds the
 * same tables as a list. A column added to a current table therefore turns up here as well, unless
 * the entry for that table names it under `without`.
 */
import { real, type SQLiteTable, text } from 'drizzle-orm/sqlite-core';
import { schema as current } from '../../src/main/db/schema';
import { quoted } from '../../src/main/db/tables/table';
import { BIBLE_SUBJECT_KINDS } from '../../src/shared/types/facts/bible';
import { CANDIDATE_STATUSES } from '../../src/shared/types/ingestion/ingestion';
import { earlierTable } from './earlierTable';

/** The series schema as it stood when the probe was written, told by how it differs from the application's. */

const LATER_TABLES: readonly string[] = [
  'citationRescanAnswers',
  'citationReviewQueue',
  'containmentEdges',
  'entityVariantDisclosures',
  'entityVariantReasons',
  'entityVariantRulings',
  'factDisclosures',
  'factHistory',
  'findingDismissals',
  'inferenceAnswers',
  'lexiconTerms',
  'mapPlaceFrames',
  'recordSaves',
  'refDismissals',
  'traversalEdges',
  'typedChapters',
  'variantMints',
  'vesselWaypoints',
] satisfies (keyof typeof current)[];

/**
 * Derived from the current list, so a kind added there is admitted here too unless it is filtered
 * out like 'lexicon'. The candidate statuses below work the same way, while the locators are
 * written out and don't follow the application.
 */
const BIBLE_SUBJECT_KIND_CHECK = quoted(BIBLE_SUBJECT_KINDS.filter((kind) => kind !== 'lexicon'));
const EVIDENCE_LOCATOR_CHECK = quoted(['exact', 'chunk', 'context'], ',');
const CANDIDATE_STATUS_CHECK = quoted(
  CANDIDATE_STATUSES.filter((status) => status !== 'blocked'),
  ',',
);
/**
 * Record fields that come off together, from the profile tables and the story arcs alike.
 */
const CANON = ['inCanon', 'canonSetAt', 'canonSetBy'];

/**
 * The order counts: the current tables are spread first, and a later entry with the same key
 * replaces its namesake. `drafts`, for instance, comes in whole and is then overwritten by a form
 * without `chapterId`. `entityVersionReasons` and `versionMints` have keys of their own, so they
 * replace nothing; the current tables they are made from, `entityVariantReasons` and
 * `variantMints`, are kept out by `LATER_TABLES`. Without that, both the earlier and the current
 * form would be declared. The freeze covers the record, not the tables in it.
 */
export const schema: Readonly<Record<string, SQLiteTable>> = Object.freeze({
  ...Object.fromEntries(Object.entries(current).filter(([name]) => !LATER_TABLES.includes(name))),

  characterProfiles: earlierTable(current.characterProfiles, { without: ['aliases', ...CANON] }),
  locationProfiles: earlierTable(current.locationProfiles, { without: ['aliases', ...CANON] }),
  propProfiles: earlierTable(current.propProfiles, { without: CANON }),
  secretProfiles: earlierTable(current.secretProfiles, { without: CANON }),
  storyArcs: earlierTable(current.storyArcs, { without: CANON }),
  sceneProfiles: earlierTable(current.sceneProfiles, {
    without: ['mentioned', 'presenceReadKey', 'presenceReadModel', ...CANON],
  }),
  seriesBible: earlierTable(current.seriesBible, { without: ['storyYear'] }),
  drafts: earlierTable(current.drafts, { without: ['chapterId'] }),
  entityVersionReasons: earlierTable(current.entityVariantReasons, { name: 'entity_version_reasons' }),
  versionMints: earlierTable(current.variantMints, {
    name: 'version_mints',
    renamed: { variantEventId: 'versionEventId' },
  }),

  bibleFacts: earlierTable(current.bibleFacts, {
    without: ['ratifiedBy', 'ratifiedAt', 'unwrittenSource'],
    words: { subjectKind: BIBLE_SUBJECT_KIND_CHECK },
  }),
  bibleFactEvidence: earlierTable(current.bibleFactEvidence, { words: { locator: EVIDENCE_LOCATOR_CHECK } }),
  supersededRecords: earlierTable(current.supersededRecords, { words: { subjectKind: BIBLE_SUBJECT_KIND_CHECK } }),
  supersededRecordEvidence: earlierTable(current.supersededRecordEvidence, {
    words: { locator: EVIDENCE_LOCATOR_CHECK },
  }),

  graphLayout: earlierTable(current.graphLayout, {
    without: ['layout', 'placedBy'],
    extraColumns: { nodeId: text().primaryKey() },
  }),
  storyEvents: earlierTable(current.storyEvents, {
    without: ['anchorSetBy'],
    words: { anchorKind: quoted(['absolute_date', 'relative_label']) },
  }),
  mapPlaces: earlierTable(current.mapPlaces, {
    without: ['terrain'],
    extraColumns: { frameId: text(), frameX: real(), frameY: real(), framePositionSource: text() },
    words: { placeKind: quoted(['region', 'settlement', 'landmark', 'feature', 'other']) },
  }),
  mapFrames: earlierTable(current.mapFrames, { words: { frameKind: quoted(['region', 'town', 'battlemap']) } }),

  documents: earlierTable(current.documents, { without: ['who', 'whoName'] }),
  ingestionChunks: earlierTable(current.ingestionChunks, {
    without: ['triagedBookKey', 'extractedPriorKey', 'extractionAnswer', 'extractionAnswerKey'],
  }),
  ingestionCandidates: earlierTable(current.ingestionCandidates, { words: { status: CANDIDATE_STATUS_CHECK } }),
  ingestionRuns: earlierTable(current.ingestionRuns, {
    without: ['chunksSubmitted', 'chunksFailed', 'inputTokens', 'outputTokens', 'cacheReadTokens', 'cacheWriteTokens'],
  }),
});

/** What the application's upgrade steps take for the declared tables when they run in the probe. */
export const seriesTables: readonly SQLiteTable[] = Object.values(schema);
