import { vi } from 'vitest';
import { closeDatabase } from '../../src/main/db/database';
import { onPlaceDataChanged } from '../../src/main/db/queries/map/mapPlaces';
import { closeRegistry } from '../../src/main/db/registry';

/** Runs before each test file of this folder. They share processes, and none may meet what another has left behind. */

closeDatabase();
closeRegistry();
onPlaceDataChanged(() => undefined);
vi.unstubAllEnvs();
vi.unstubAllGlobals();
vi.useRealTimers();
