import { channel } from './channel';

/** Each answers the chosen path, or null. */
export const DIALOG_CHANNELS = {
  'dialog:openFile': channel<(filters?: { name: string; extensions: string[] }[]) => string | null>()({ page: null }),
  'dialog:openDirectory': channel<() => string | null>()({ page: null }),
};
