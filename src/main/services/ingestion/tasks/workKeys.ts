import { currentDatabasePath } from '../../../db/database';

/** For `oneAtATime`: whoever holds it is having the text read, or fetches the answers. */
export const textKey = (contentHash: string): string => `${currentDatabasePath()}\0${contentHash}`;
