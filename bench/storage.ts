import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { closeDatabase, getRawDatabase, initDatabase } from '../src/main/db/database';
import { listCharacterProfiles, upsertCharacterProfile } from '../src/main/db/queries/characterProfiles';
import { searchAll } from '../src/main/db/queries/search';
import { withTemporaryFolder } from '../src/main/services/runKit/series';
import { COMMON_WORD, longSeries, RARE_WORD } from './longSeries';
import { compare } from './compare';

export default (): Promise<void> => withTemporaryFolder((folder) => {});
