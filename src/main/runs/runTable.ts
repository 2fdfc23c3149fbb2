import { check, type HeadlessRun, tool } from './headlessRun';

/**
 * Start-up tests the groups at five places: A and B before the registry is opened, C to E with the open series. Rows
 * stand in the order in which their variables are tested, and the first that is selected takes the process; a new run
 * has its place in that order. A normal start loads none of their modules.
 */
export const HEADLESS_RUNS: Record<'A' | 'B' | 'C' | 'D' | 'E', HeadlessRun[]> = {
  A: [
    check('KELMO_GRAPH_HEALTH', () => import('./graph/graphHealth')),
    check('KELMO_CHAR_SMOKE', () => import('./records/characterSmoke')),
    check('KELMO_LOC_SMOKE', () => import('./records/locationSmoke')),
    check('KELMO_ARC_SMOKE', () => import('./records/arcSmoke')),
    check('KELMO_DRAFT_SMOKE', () => import('./records/draftSmoke')),
    check('KELMO_CKNOW_SMOKE', () => import('./records/chapterKnowledgeSmoke')),
    check('KELMO_ROLEREF_SMOKE', () => import('./records/roleRefSmoke')),
    check('KELMO_BIBLE_FACTS_SMOKE', () => import('./facts/bibleFactsSmoke')),
    check('KELMO_BIBLE_RATIFY_SMOKE', () => import('./facts/bibleRatifySmoke')),
    check('KELMO_RATIFY_QUEUE_SMOKE', () => import('./facts/ratificationQueueSmoke')),
    check('KELMO_UNWRITTEN', () => import('./facts/unwrittenSmoke')),
  ],
  B: [
    check('KELMO_REL_VOCAB_SMOKE', () => import('./records/relVocabularySmoke')),
    check('KELMO_KINSHIP_VOCAB_SMOKE', () => import('./records/kinshipVocabularySmoke')),
    check('KELMO_KINSHIP_QUERY_SMOKE', () => import('./knowledge/kinshipQuerySmoke')),
    check('KELMO_SERIES_DELETE_SMOKE', () => import('./series/seriesDeleteSmoke')),
    check('KELMO_SUPERSESSION_SMOKE', () => import('./facts/supersessionSmoke')),
    check('KELMO_RETCON_LEDGER', () => import('./facts/retconLedgerSmoke')),
    check('KELMO_LEDGER_SCALE_SMOKE', () => import('./facts/ledgerScaleSmoke')),
    check('KELMO_SECTION_CRUD', () => import('./sections/sectionCrudSmoke')),
    check('KELMO_READY_SIGNAL_SMOKE', () => import('./tasks/readySignalSmoke')),
    check('KELMO_ARRANGEMENT', () => import('./sections/arrangementSmoke')),
    check('KELMO_ROSTER', () => import('./sections/rosterSmoke')),
    check('KELMO_SECTION_LINEAGE', () => import('./sections/sectionLineageSmoke')),
    check('KELMO_SECTION_BODY', () => import('./sections/sectionBodySmoke')),
    check('KELMO_LIST_SEARCH', () => import('./records/listSearchSmoke')),
    check('KELMO_AUTHORSHIP_SMOKE', () => import('./facts/authorshipSmoke')),
    check('KELMO_PROP_DOOR', () => import('./records/propDoorSmoke')),
    check('KELMO_NAME_PICKER_SMOKE', () => import('./records/namePickerSmoke')),
    check('KELMO_SAVE_SMOKE', () => import('./history/recordSaveSmoke')),
    tool('KELMO_RESTORE_PROBE_DB', 'is set', () => import('./restore/restoreProbe')),
    check('KELMO_TASK_REGISTRY_SMOKE', () => import('./tasks/taskRegistrySmoke')),
    check('KELMO_PERSIST_SMOKE', () => import('./records/persistenceSmoke')),
    check('KELMO_QUOTE_NORM_SMOKE', () => import('./facts/quoteNormSmoke')),
    check('KELMO_QUOTE_RECOVERY_SMOKE', () => import('./facts/quoteRecoverySmoke')),
  ],
  C: [],
  D: [],
  E: [],
};
