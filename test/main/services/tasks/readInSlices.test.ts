import { expect, test } from 'vitest';
import { listPlaces, upsertPlace } from '../../../../src/main/db/queries/map/mapPlaces';
import { readInSlices } from '../../../../src/main/services/tasks/readInSlices';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

test('a write between two steps leaves no answer that is half from before it', async () => {
  let isWritten = false;
  const counts = await readInSlices(function* () {
    const first = listPlaces().length;
    yield;
    if (!isWritten) upsertPlace({ id: 'aden', name: 'Aden', placeKind: 'settlement' });
    isWritten = true;
    return [first, listPlaces().length];
  });
  expect(counts).toEqual([1, 1]);
});

test('a step that fails over such a write is done again, and one that fails by itself is not', async () => {
  let failures = 0;
  const read = (isDisturbed: boolean) =>
    readInSlices(function* () {
      const first = listPlaces().length;
      yield;
      if (isDisturbed && failures === 0) upsertPlace({ id: 'aden', name: 'Aden', placeKind: 'settlement' });
      if (isDisturbed && listPlaces().length === first) return first;
      failures += 1;
      throw new Error('no such place');
    });
  expect([await read(true), failures]).toEqual([1, 1]);
  await expect(read(false)).rejects.toThrow('no such place');
  expect(failures).toBe(2);
});
