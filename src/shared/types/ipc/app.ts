import { channel } from './channel';

export interface AppIdentity {
  version: string;
  userDataPath: string;
  /** Whether the data lies where the installed application keeps it. */
  isUsualDataRoot: boolean;
  isPackaged: boolean;
}

export const APP_CHANNELS = {
  'app:identity': channel<() => AppIdentity>()({ page: 'appIdentity' }),
};
