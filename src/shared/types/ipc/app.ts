import { channel } from './channel';

export interface AppIdentity {
  version: string;
  /** The folder below which everything lies that the application keeps. */
  dataRoot: string;
  /** Whether it is the one of the installed application. */
  dataRootIsDefault: boolean;
  /** An installed build; false in a checkout. */
  packaged: boolean;
}

export const APP_CHANNELS = {
  'app:identity': channel<() => AppIdentity>()({ page: 'appIdentity' }),
};
