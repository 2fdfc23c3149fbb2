import { expect, test } from 'vitest';
import { edgesOnDemandNotice } from '../../../src/shared/knowledge/edgesOnDemand';

const edges = [{ kind: 'CONTAINS' }, { kind: 'WARDROBE' }] as const;
const shown = { enabled: true, hasSelection: false, kindFilter: null, edges };

test.each([
  { given: shown, notice: '2 relationships on demand — click a node to see its own' },
  {
    given: { ...shown, kindFilter: ['WARDROBE'] as const },
    notice: '1 relationship on demand — click a node to see its own',
  },
  { given: { ...shown, kindFilter: [] }, notice: null },
  { given: { ...shown, hasSelection: true }, notice: null },
  { given: { ...shown, enabled: false }, notice: null },
])('the notice reads $notice', ({ given, notice }) => {
  expect(edgesOnDemandNotice(given)).toBe(notice);
});
