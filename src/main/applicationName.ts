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
];

/** The name that the user-data folder goes by. A checkout keeps its data apart from the installed application's. */
export function applicationName(): string {
  const isForTheAuthor = RUNS_ON_THE_AUTHORS_DATA.some((variable) => process.env[variable]);
  return isPackaged || isForTheAuthor ? NAME : `${NAME}-checkout`;
}
