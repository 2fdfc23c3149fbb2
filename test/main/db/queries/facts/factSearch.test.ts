import { expect, test } from 'vitest';
import { upsertFact } from '../../../../../src/main/db/queries/facts/bibleFacts';
import { listFactsFiltered } from '../../../../../src/main/db/queries/facts/factFilters';
import { archiveRecord, listSupersededSeries } from '../../../../../src/main/db/queries/facts/supersededQueries';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

test.each([
  { query: 'where it stands', found: ['The will'] },
  { query: 'Current status', found: ['Mara'] },
  { query: 'currentStatus', found: ['Mara', 'The will'] },
  { query: 'mara', found: ['Mara'] },
  { query: 'Occupation', found: ['Ivo'] },
])('$query finds the values of $found, those that stand and those that were replaced', ({ query, found }) => {
  for (const [subjectKind, subjectRef, field] of [
    ['character', 'Mara', 'currentStatus'],
    ['secret', 'The will', 'currentStatus'],
    ['character', 'Ivo', 'occupation'],
  ] as const) {
    upsertFact({ subjectKind, subjectRef, field, assertedValue: 'new', origin: 'authored', confidence: 'high' });
    archiveRecord({ subjectKind, subjectRef, field, supersededValue: 'old', supersededBy: 'human' });
  }
  const names = (rows: { subjectRef: string }[]) => rows.map(({ subjectRef }) => subjectRef).sort();
  expect(names(listFactsFiltered({ query, ratifiedState: 'all' }))).toEqual(found);
  expect(names(listSupersededSeries({ query }, 10).records)).toEqual(found);
});
