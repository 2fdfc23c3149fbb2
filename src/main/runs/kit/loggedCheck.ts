import { messageOf } from '../../../shared/common/unknownValues';
import { createLogger } from '../../services/app/logger';

/** For a run that stops at the first thing wrong and speaks through the log. `job` answers the figures of its last line. */
export async function loggedCheck(name: string, loggerName: string, job: () => Promise<number[]>): Promise<0 | 1> {
  const log = createLogger(loggerName);
  try {
    log.info(`${name}_OK ${(await job()).join(' ')}`);
    return 0;
  } catch (failure) {
    log.error(`${name}_FAIL ${messageOf(failure)}`);
    return 1;
  }
}
