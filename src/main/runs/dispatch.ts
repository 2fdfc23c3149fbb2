/** A run of the program without a window, started by a variable of the environment. */
export interface HeadlessRun {
  variable: `KELMO_${string}`;
  /** The variable selects the run when it is exactly "1", or when it holds any text. */
  when: 'is 1' | 'is set';
  /** Self-checks assert on data of their own, and `npm test` runs them; the others read or repair an author's series. */
  isSelfCheck: boolean;
  /** Loads the run's module and runs it, given the variable's value; the answer is the exit code. */
  run(value: string): Promise<number> | number;
}

const selfCheck = (variable: HeadlessRun['variable'], run: HeadlessRun['run']): HeadlessRun => ({
  variable,
  when: 'is 1',
  isSelfCheck: true,
  run,
});

/**
 * Start-up tests the groups at five places: A and B before the registry is opened, C to E with the open series. Rows
 * stand in the order in which their variables are tested, and the first that is selected takes the process; a new run
 * has its place in that order. A normal start loads none of their modules.
 */
export const HEADLESS_RUNS: Record<'A' | 'B' | 'C' | 'D' | 'E', HeadlessRun[]> = {
  A: [
    selfCheck('KELMO_GRAPH_HEALTH', async () => (await import('./graph/graphHealth')).runGraphHealthCheck()),
    selfCheck('KELMO_CHAR_SMOKE', async () => (await import('./records/characterSmoke')).runCharacterSmoke()),
    selfCheck('KELMO_LOC_SMOKE', async () => (await import('./records/locationSmoke')).runLocationSmoke()),
    selfCheck('KELMO_ARC_SMOKE', async () => (await import('./records/arcSmoke')).runArcSmoke()),
    selfCheck('KELMO_DRAFT_SMOKE', async () => (await import('./records/draftSmoke')).runDraftSmoke()),
    selfCheck('KELMO_CKNOW_SMOKE', async () =>
      (await import('./records/chapterKnowledgeSmoke')).runChapterKnowledgeSmoke(),
    ),
    selfCheck('KELMO_ROLEREF_SMOKE', async () => (await import('./records/roleRefSmoke')).runRoleRefSmoke()),
    selfCheck('KELMO_BIBLE_FACTS_SMOKE', async () => (await import('./facts/bibleFactsSmoke')).runBibleFactsSmoke()),
    selfCheck('KELMO_BIBLE_RATIFY_SMOKE', async () => (await import('./facts/bibleRatifySmoke')).runBibleRatifySmoke()),
    selfCheck('KELMO_RATIFY_QUEUE_SMOKE', async () =>
      (await import('./facts/ratificationQueueSmoke')).runRatificationQueueSmoke(),
    ),
    selfCheck('KELMO_UNWRITTEN', async () => (await import('./facts/unwrittenSmoke')).runUnwrittenSmoke()),
  ],
  B: [
    selfCheck('KELMO_REL_VOCAB_SMOKE', async () =>
      (await import('./records/relVocabularySmoke')).runRelVocabularySmoke(),
    ),
    selfCheck('KELMO_KINSHIP_VOCAB_SMOKE', async () =>
      (await import('./records/kinshipVocabularySmoke')).runKinshipVocabularySmoke(),
    ),
    selfCheck('KELMO_KINSHIP_QUERY_SMOKE', async () =>
      (await import('./knowledge/kinshipQuerySmoke')).runKinshipQuerySmoke(),
    ),
    selfCheck('KELMO_SERIES_DELETE_SMOKE', async () =>
      (await import('./series/seriesDeleteSmoke')).runSeriesDeleteSmoke(),
    ),
    selfCheck('KELMO_SUPERSESSION_SMOKE', async () =>
      (await import('./facts/supersessionSmoke')).runSupersessionSmoke(),
    ),
    selfCheck('KELMO_RETCON_LEDGER', async () => (await import('./facts/retconLedgerSmoke')).runRetconLedgerSmoke()),
    selfCheck('KELMO_LEDGER_SCALE_SMOKE', async () => (await import('./facts/ledgerScaleSmoke')).runLedgerScaleSmoke()),
    selfCheck('KELMO_SECTION_CRUD', async () => (await import('./sections/sectionCrudSmoke')).runSectionCrudSmoke()),
    selfCheck('KELMO_READY_SIGNAL_SMOKE', async () => (await import('./tasks/readySignalSmoke')).runReadySignalSmoke()),
    selfCheck('KELMO_ARRANGEMENT', async () => (await import('./sections/arrangementSmoke')).runArrangementSmoke()),
    selfCheck('KELMO_ROSTER', async () => (await import('./sections/rosterSmoke')).runRosterSmoke()),
    selfCheck('KELMO_SECTION_LINEAGE', async () =>
      (await import('./sections/sectionLineageSmoke')).runSectionLineageSmoke(),
    ),
    selfCheck('KELMO_SECTION_BODY', async () => (await import('./sections/sectionBodySmoke')).runSectionBodySmoke()),
    selfCheck('KELMO_LIST_SEARCH', async () => (await import('./records/listSearchSmoke')).runListSearchSmoke()),
    selfCheck('KELMO_AUTHORSHIP_SMOKE', async () => (await import('./facts/authorshipSmoke')).runAuthorshipSmoke()),
    selfCheck('KELMO_PROP_DOOR', async () => (await import('./records/propDoorSmoke')).runPropDoorSmoke()),
    selfCheck('KELMO_NAME_PICKER_SMOKE', async () => (await import('./records/namePickerSmoke')).runNamePickerSmoke()),
    selfCheck('KELMO_SAVE_SMOKE', async () => (await import('./history/recordSaveSmoke')).runRecordSaveSmoke()),
    {
      variable: 'KELMO_RESTORE_PROBE_DB',
      when: 'is set',
      isSelfCheck: false,
      run: async () => (await import('./restore/restoreProbe')).runRestoreProbe(),
    },
    selfCheck('KELMO_TASK_REGISTRY_SMOKE', async () =>
      (await import('./tasks/taskRegistrySmoke')).runTaskRegistrySmoke(),
    ),
    selfCheck('KELMO_PERSIST_SMOKE', async () => (await import('./records/persistenceSmoke')).runPersistenceSmoke()),
    selfCheck('KELMO_QUOTE_NORM_SMOKE', async () => (await import('./facts/quoteNormSmoke')).runQuoteNormSmoke()),
    selfCheck('KELMO_QUOTE_RECOVERY_SMOKE', async () =>
      (await import('./facts/quoteRecoverySmoke')).runQuoteRecoverySmoke(),
    ),
  ],
  C: [],
  D: [],
  E: [],
};

const isSelected = ({ variable, when }: HeadlessRun): boolean =>
  when === 'is 1' ? process.env[variable] === '1' : Boolean(process.env[variable]);

/** Whether this process is for a headless run rather than for the window. */
export const isHeadlessRunSelected = (): boolean => Object.values(HEADLESS_RUNS).flat().some(isSelected);

/** Hands the process to the first selected run of the group and ends it with that run's code. */
export async function dispatchHeadlessRun(group: keyof typeof HEADLESS_RUNS): Promise<void> {
  const selected = HEADLESS_RUNS[group].find(isSelected);
  if (!selected) return;
  let code = 1;
  try {
    code = await selected.run(process.env[selected.variable] as string);
  } catch (failure) {
    console.error(
      `${selected.variable} stopped: ${failure instanceof Error ? (failure.stack ?? failure.message) : failure}`,
    );
  }
  // The result line is the last one written, and a pipe takes it only when it is ready.
  await Promise.all([process.stdout, process.stderr].map((out) => new Promise((done) => out.write('', done))));
  process.exit(code);
}
