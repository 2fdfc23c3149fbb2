import { isPackaged } from '../../desktop';

const NAME = 'taleweft';

/** Headless runs that read or write the author's real series, also when they are started from a checkout. */
const RUNS_ON_THE_AUTHORS_DATA = [
  'KELMO_FUNNEL_FILE',
  'KELMO_CONSOLIDATE',
  'KELMO_VERDICT_REPORT',
  'KELMO_EVIDENCE_SWEEP_REPORT',
  'KELMO_WRITING_RUN_OUT',
  'KELMO_WRITING_RUN',
  'KELMO_HARVEST',
  'KELMO_WRITING_LANE_SMOKE',
  'KELMO_READING_PACKET_MEASURE',
  'KELMO_REREAD_MEASURE',
  'KELMO_SHELF_SCHEMA_CENSUS',
  'KELMO_BUNDLE_MEASURE',
  'KELMO_READ_MEASURE',
  'KELMO_ATTENTION_MEASURE',
  'KELMO_DEADENDS_MEASURE',
  'KELMO_NOTHINGLOST_MEASURE',
  'KELMO_DELETE_MEASURE',
  'KELMO_CREATED_MEASURE',
  'KELMO_INGEST_WHO_MEASURE',
  'KELMO_SMALL_DOORS_MEASURE',
  'KELMO_FACT_HISTORY_MEASURE',
  'KELMO_JUMP_PACE_CENSUS',
  'KELMO_MAP_TRUTH',
  'KELMO_ROW_RULINGS',
];

/** The name that the user-data folder goes by. A checkout keeps its data apart from the installed application's. */
export function applicationName(): string {
  const isForTheAuthor = RUNS_ON_THE_AUTHORS_DATA.some((variable) => process.env[variable]);
  return isPackaged || isForTheAuthor ? NAME : `${NAME}-checkout`;
}
