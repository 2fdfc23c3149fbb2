/** Where the code may still say "beat" or "version", and why. Files go by their path under `src`. */

/** A scene is a scene. These are the word's other senses. */
export const KEPT: { file: string; tokens: string[]; reason: string }[] = [
  { file: 'main/services/writing/room/ChapterBriefGenerator.ts', tokens: ['Beats', 'keyBeats'], reason: 'the craft' },
  { file: 'main/services/writing/room/writersRoomTools.ts', tokens: ['keyBeats'], reason: 'the craft' },
  { file: 'renderer/components/audits/GraphAuditPanel.tsx', tokens: ['beat'], reason: 'the craft' },
  { file: 'shared/facts/bibleFields.ts', tokens: ['beat'], reason: 'the craft, in words that a model reads' },
  { file: 'main/runs/ingestion/tools/triageWordingProof.ts', tokens: ['heartbeat', 'HEARTBEAT_MS'], reason: 'a pulse' },
  { file: 'shared/types/ai/ai.ts', tokens: ['ProbeAttempt'], reason: 'the letters meet by chance' },
];

/** Names for the version of a program, a format or a model, or for a draft's number. */
export const SOFTWARE_AND_REVISION_TOKENS = [
  'APP_VERSION',
  'appVersion',
  'BUNDLE_FORMAT_VERSION',
  'browserVersion',
  'browserVersions',
  'BrowserVersions',
  'checkVersion',
  'data_version',
  'driver_version',
  'driverVersion',
  'engineVersion',
  'formatVersion',
  'getVersion',
  'modelVersion',
  'nodeVersion',
  'schemaVersion',
  'user_version',
  'versioned',
  'versionOf',
];

/** What variants were once called. The upgrade has to find the old tables and columns by these names. */
export const HOLD_MIGRATION = ['entity_version_reasons', 'version_mints', 'version_event_id'];
/**
 * This path is written the way the ledgers write theirs: below `src`, with forward slashes and no
 * leading `src/`. `describe` in tokens.ts puts `src/` in front of an occurrence's file, so both
 * sides speak of a file in the same form. The string is all that ties this constant to the upgrade
 * file, so moving or renaming that file means changing the path here by hand. It isn't the same
 * file as `main/db/upgrade/contents.ts`, which `BARE_LEDGER` lists for its stored values.
 */
export const MIGRATION_FILE = 'main/db/upgrade/legacyNames.ts';

/** The files that hold the word by itself, under the reason. */
export const BARE_LEDGER: Record<string, string[]> = {
  'the number of a draft': [
    'main/db/queries/records/drafts.ts',
    'main/db/tables/records.ts',
    'main/runs/exchange/measures/nothingLostMeasure/classes.ts',
    'main/runs/history/measures/deleteLeftoversMeasure.ts',
    'main/runs/records/draftSmoke.ts',
    'main/runs/records/listSearchSmoke.ts',
    'main/runs/records/persistenceSmoke.ts',
    'main/services/graph/graphSchema.ts',
    'main/services/ingestion/promotion/plainAdapters.ts',
    'main/services/records/draftGraph.ts',
    'main/services/restore/restorableFields.ts',
    'main/services/writing/room/ChapterBriefGenerator.ts',
    'main/services/writing/room/toolHandlers.ts',
    'main/services/writing/room/writersRoomPrompt.ts',
    'main/services/writing/room/writersRoomTools.ts',
    'renderer/components/editors/DraftViewer.tsx',
    'renderer/components/room/sidebar/RecordList.tsx',
    'shared/records/knowledgeSidebar.ts',
    'shared/types/ipc/writersRoom.ts',
    'shared/types/records/records.ts',
  ],
  'of a program, a format or a model': [
    'main/runs/ai/ollamaPathSmoke.ts',
    'main/runs/app/appearanceSmoke/documents.ts',
    'main/runs/exchange/seriesBundleSmoke/import.ts',
    'main/runs/facts/candidateAttributionSmoke.ts',
    'main/runs/ingestion/citations/reviewQueueSmoke/rescan.ts',
    'main/runs/kit/standIn/gemini.ts',
    'main/runs/support/releaseListSmoke.ts',
    'main/services/ai/apiKey/choice.ts',
    'main/services/app/appIdentity.ts',
    'main/services/exchange/bundle/importBundle.ts',
    'main/services/series/legacyMigration.ts',
    'main/services/support/supportBundle/sections.ts',
    'main/services/support/supportFacts.ts',
    'renderer/components/layout/StatusBar.tsx',
    'renderer/components/settings/storage/SeriesStorageCard.tsx',
    'shared/app/appVersion.ts',
    'shared/exchange/manifest.ts',
    'shared/support/releaseList.ts',
    'shared/types/ipc/app.ts',
  ],
  'an earlier state of the same thing': [
    'main/db/queries/upkeep/retentionPrune.ts',
    'main/runs/map/terrainImportSmoke/places.ts',
    'main/runs/map/terrainImportSmoke/shapes.ts',
    'renderer/pages/DocumentTablesPage.tsx',
    'shared/types/upkeep/storage.ts',
  ],
  'the code says variant, the author reads version': [
    'renderer/components/chapter/SectionView.tsx',
    'renderer/components/writing/brief/BriefPanel.tsx',
    'renderer/components/writing/runs/useGenerationActions.ts',
    'shared/disclosure/words.ts',
    'shared/ingestion/chapterNews.ts',
  ],
  'a stored value that the upgrade rewrites': ['main/db/upgrade/contents.ts'],
};
