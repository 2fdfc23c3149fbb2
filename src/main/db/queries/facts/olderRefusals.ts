import { getRawDatabase } from '../../database';

/**
 * Whether an earlier version of the application may have refused quotes that this one finds. The file says so itself, in
 * the number that SQLite leaves to the application: the window may be closed before anybody asks. `rememberWords` sets it.
 */
export const hasOlderRefusals = (): boolean => getRawDatabase().pragma('user_version', { simple: true }) === 1;

export function forgetOlderRefusals(): void {
  getRawDatabase().pragma('user_version = 0');
}
