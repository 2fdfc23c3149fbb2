import { afterEach, beforeEach, vi } from 'vitest';
import { providerKeyEnvNames } from '../../../src/main/runs/kit/gateEnvNeutral';
import { NOTHING_FORCED } from '../../../src/main/runs/kit/providerState';
import { createStandIn, type StandIn } from '../../../src/main/runs/kit/standIn';

/** Each test of the file meets a fresh stand-in for the providers, and none of the developer's keys or choices. */
export function standInForEachTest(standIn = createStandIn()): StandIn {
  beforeEach(() => {
    standIn.reset();
    vi.stubGlobal('fetch', standIn.fetch);
    for (const name of providerKeyEnvNames()) vi.stubEnv(name, undefined);
    for (const [name, value] of Object.entries(NOTHING_FORCED)) vi.stubEnv(name, value);
  });
  afterEach(() => {
    vi.unstubAllGlobals();
    vi.unstubAllEnvs();
  });
  return standIn;
}
