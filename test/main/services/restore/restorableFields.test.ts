import { expect, test } from 'vitest';
import { notRestoredReason, restorableKeys } from '../../../../src/main/services/restore/restorableFields';
import * as blank from '../../../../src/shared/records/blankRecords';

test.each([
  ['character', blank.EMPTY_CHARACTER],
  ['location', blank.emptyLocation],
  ['prop', blank.emptyProp],
  ['secret', blank.emptySecret],
  ['story_arc', blank.emptyArc],
  ['series_bible', blank.blankSeriesBible],
] as const)('what Save keeps of a %s is put back by a restore, or it says why not', (kind, record) => {
  const restored = restorableKeys(kind);
  const lost = Object.keys(record).filter((field) => !restored.includes(field) && !notRestoredReason(field, '', {}));
  expect(lost, 'DOOR_FIELDS in restorableFields.ts lacks them').toEqual([]);
});
