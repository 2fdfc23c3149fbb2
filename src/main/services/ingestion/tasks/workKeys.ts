import { currentDatabasePath } from '../../../db/database';

/** For `oneAtATime`: whoever holds one is having that work done on the series in force, or fetches its answers. */
export const textKey = (contentHash: string): string => `${currentDatabasePath()}\0${contentHash}`;
export const passKey = (pass: 'consolidate' | 'infer'): string => `${currentDatabasePath()}\0${pass}`;
