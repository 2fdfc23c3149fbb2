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
