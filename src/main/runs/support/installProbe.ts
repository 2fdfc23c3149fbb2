import { release } from 'node:os';
import { messageOf } from '../../../shared/common/unknownValues';
import { formatHealthChecksText } from '../../../shared/support/healthWords';
import { probeDatabase } from '../../db/queries/support/probeDatabase';
import { probeGpu } from '../../services/ai/gpuProbe';
import { getInstallation } from '../../services/app/installation';
import { runHealthChecks } from '../../services/support/healthCheck';

async function orFailure<T>(read: () => T | Promise<T>): Promise<T | { error: string }> {
  try {
    return await read();
  } catch (failure) {
    return { error: messageOf(failure) };
  }
}

/**
 * What this installation can do on this computer, for the troubleshooters. They judge by the lines, so it ends with 0
 * also when something is broken, and the fields keep their order.
 */
export async function runInstallProbe(): Promise<number> {
  const checks = await runHealthChecks();
  const { isPackaged, userDataFolder, secrets } = getInstallation();
  const record = {
    platform: process.platform,
    arch: process.arch,
    osRelease: release(),
    packaged: isPackaged,
    userData: userDataFolder,
    keys: {
      encryptionAvailable: await orFailure(() => secrets.isAvailable()),
      backend: process.platform === 'linux' ? await orFailure(() => secrets.backend()) : null,
    },
    database: await orFailure(() => ({ loads: probeDatabase() })),
    gpu: await orFailure(probeGpu),
    checks,
  };
  console.log(`INSTALL_PROBE ${JSON.stringify(record)}`);
  for (const line of formatHealthChecksText(checks)) console.log(line);
  return 0;
}
