import type { Database } from 'better-sqlite3';
import { markCitationBackfillPending } from '../citationBackfill';
import { rememberWords } from '../passageWords';
import { placeScenesInChapters } from '../sceneChapters';
import {
  acceptReviewedClaims,
  copyRescanAnswers,
  migrateFrameMembership,
  migrateRecordSaveProvenance,
  migrateVariantDispositionValue,
  rememberDetectedChapters,
  rememberPlacesTakenOff,
} from './contents';
import { dropForeignIndexes, dropForeignRules } from './foreignRules';
import { migrateLegacyBookChapterNames, migrateVariantVocabularyNames } from './legacyNames';
import { rebuildOutdatedTables } from './rebuilds';
import { dropDiscardedTables, retireDepartmentTables } from './retirement';
import { bringSearchIndexInStep, createSearchTable, dropOutdatedSearchTriggers } from './search';
import { addMissingColumns, createIndexes, createMissingTables } from './tables';
import { retireRelationshipTypes, seedIdentityVocabularies, seedRelationshipTypes } from './vocabularies';
import { upgradeWhole } from './whole';

/**
 * Brings a series file of any age to the current schema. Every step looks at what the file holds and changes only what
 * is missing or behind, so a current file stays as it is; when one fails, the file is left as it was. Whoever runs
 * `checkSearch` afterwards can leave the search index of a current file to that. A file `fromElsewhere` keeps no rule
 * that isn't this build's.
 */
export function applySchema(raw: Database, { searchMayWait = false, fromElsewhere = false } = {}): void {
  upgradeWhole(raw, () => {
    if (fromElsewhere) dropForeignIndexes(raw);
    dropOutdatedSearchTriggers(raw);
    migrateLegacyBookChapterNames(raw);
    migrateVariantVocabularyNames(raw);

    createMissingTables(raw);
    createSearchTable(raw);
    rebuildOutdatedTables(raw);
    const newColumns = addMissingColumns(raw);
    migrateFrameMembership(raw);
    if (newColumns.has('map_places.off_frames')) rememberPlacesTakenOff(raw);
    dropDiscardedTables(raw);
    retireDepartmentTables(raw);
    if (fromElsewhere) dropForeignRules(raw);
    createIndexes(raw);

    if (newColumns.has('citation_review_queue.verdict')) acceptReviewedClaims(raw);
    if (newColumns.has('documents.chapter_starts')) rememberDetectedChapters(raw);
    rememberWords(raw);
    copyRescanAnswers(raw);
    migrateRecordSaveProvenance(raw);
    migrateVariantDispositionValue(raw);
    retireRelationshipTypes(raw);
    seedRelationshipTypes(raw);
    seedIdentityVocabularies(raw);
    placeScenesInChapters(raw);

    bringSearchIndexInStep(raw, searchMayWait);
  });
  markCitationBackfillPending();
}
