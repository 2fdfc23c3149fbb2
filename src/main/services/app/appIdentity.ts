import { basename } from 'node:path';
import { APP_VERSION } from '../../../shared/app/appVersion';
import type { AppIdentity } from '../../../shared/types/ipc/app';
import { getInstallation } from './installation';

export function appIdentity(): AppIdentity {
  const { userDataFolder, isPackaged } = getInstallation();
  return {
    version: APP_VERSION,
    dataRoot: userDataFolder,
    dataRootIsDefault: basename(userDataFolder) === 'taleweft',
    packaged: isPackaged,
  };
}
