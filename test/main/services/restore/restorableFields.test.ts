/*
 * Goes through each kind of blank record and demands that every one of its fields is either among
 * restorableKeys or has a reason from notRestoredReason, so a newly added field cannot be lost
 * silently.
 */
import { expect, test } from 'vitest';
import { notRestoredReason, restorableKeys } from '../../../../src/main/services/restore/restorableFields';
import { BLANK_RECORDS } from '../../../../src/shared/records/blankRecords';

test.each(Object.entries(BLANK_RECORDS) as [keyof typeof BLANK_RECORDS, object][])(
  'what Save keeps of a %s is put back by a restore, or it says why not',
  (kind, record) => {
    const restored = restorableKeys(kind);
    const lost = Object.keys(record).filter((field) => !restored.includes(field) && !notRestoredReason(field, '', {}));
    expect(lost, 'DOOR_FIELDS in restorableFields.ts lacks them').toEqual([]);
  },
);
