import { expect, test } from 'vitest';
import { readRows, writeRows } from '../../../../src/main/db/queries/ai/modelsSeen';
import { withTemporaryRegistry } from '../../../../src/main/runs/kit/series';
import { recordListing } from '../../../../src/main/services/ai/modelRoster';

const roster = () =>
  readRows()
    .map((row) => `${row.provider}/${row.modelId} ${row.firstSeen} ${row.lastListed} ${row.retiredSince}`)
    .sort();

test('a model is retired by the first list without it, and listed again when it comes back', () =>
  withTemporaryRegistry(() => {
    const unlisted = { lastListed: null, retiredSince: null, created: null, methods: null };
    writeRows([{ provider: 'google', modelId: 'only-read', firstSeen: 'T0', ...unlisted }]);
    recordListing('ollama', [{ id: 'a' }], 'T0');
    recordListing('google', [{ id: 'a', methods: ['first'] }, { id: 'a', methods: [] }, { id: '' }, { id: 'b' }], 'T1');
    recordListing('google', [{ id: 'b' }], 'T2');
    recordListing('google', [{ id: 'b' }, { id: 'c' }], 'T3');
    recordListing('google', [], 'T4');
    const bystanders = ['google/only-read T0 null null', 'ollama/a T0 T0 null'];
    expect(roster()).toEqual(['google/a T1 T1 T2', 'google/b T1 T3 null', 'google/c T3 T3 null', ...bystanders]);

    recordListing('google', [{ id: 'a' }], 'T5');
    expect(roster()[0]).toBe('google/a T1 T5 null');
    expect(readRows().flatMap(({ methods }) => methods ?? [])).toEqual(['first']);
  }));
