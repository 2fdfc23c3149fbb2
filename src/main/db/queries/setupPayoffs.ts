/*
 * Keeps setup and payoff records through the shared record store, keyed by `setup`;
 * `payoffEpisode` lives in the `payoffChapter` column, passing through `toChapter` when written
 * and `String` when read.
 */
import { toChapter } from '../../../shared/storedValues';
import type { SetupPayoffRecord } from '../../../shared/types/records';
import { schema } from '../database';
import { GENEROUS, recordStore } from './recordStore';

export const {
  get: getSetupPayoff,
  list: listSetupPayoffs,
  upsert: storeSetupPayoff,
} = recordStore<SetupPayoffRecord>({
  table: schema.setupPayoffs,
  key: 'setup',
  fields: {
    introduced: { write: GENEROUS.text },
    payoff: { write: GENEROUS.text },
    payoffEpisode: { write: toChapter, read: String, column: 'payoffChapter' },
  },
});
