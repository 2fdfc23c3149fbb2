import { toChapter } from '../../../../shared/common/storedValues';
import type { SetupPayoffRecord } from '../../../../shared/types/records/records';
import { schema } from '../../database';
import { LENIENT, recordStore } from './recordStore';

export const {
  get: getSetupPayoff,
  list: listSetupPayoffs,
  upsert: storeSetupPayoff,
} = recordStore<SetupPayoffRecord>()({
  table: schema.setupPayoffs,
  key: 'setup',
  fields: {
    introduced: { write: LENIENT.text },
    payoff: { write: LENIENT.text },
    payoffEpisode: { write: toChapter, read: String, column: 'payoffChapter' },
  },
});
