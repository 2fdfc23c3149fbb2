import { expect, test } from 'vitest';
import * as pins from '../../../../../src/main/db/queries/audits/eventAnnotations';
import * as words from '../../../../../src/main/db/queries/map/refDismissals';
import * as passages from '../../../../../src/main/db/queries/map/traversalEdges';
import * as rulings from '../../../../../src/main/db/queries/records/variants/entityVariants';
import { plantScene } from '../../../../../src/main/runs/map/movementFixtures';
import { emptySeriesForEachTest } from '../../../emptySeries';

emptySeriesForEachTest();

const TWO = ['Harbour', 'Mill'];

test('of two things that the author ruled or joined, the one that she takes back goes alone', () => {
  plantScene(1, []);
  for (const ref of TWO) {
    pins.attachAnnotation({ eventId: 's1', kind: 'location_lore', ref });
    words.dismissRef('location', ref, '', 'human');
    passages.upsertTraversalEdge({ subjectKind: 'location', refA: ref, refB: 'Quay', connectionKind: '', note: '' });
    rulings.upsertVariantRuling('location', ref, 'Quay', 'no', '', 'human');
  }
  pins.detachAnnotation({ eventId: 's1', kind: 'location_lore', ref: 'Mill' });
  words.restoreRef('location', 'Mill');
  passages.deleteTraversalEdge('location', 'Mill', 'Quay');
  rulings.deleteVariantRuling('location', 'Mill', 'Quay');
  expect(pins.listEventAnnotations()).toMatchObject([{ ref: 'Harbour' }]);
  expect(words.listDismissedRefs('location')).toMatchObject([{ ref: 'Harbour' }]);
  expect(passages.listTraversalEdges('location')).toMatchObject([{ refA: 'Harbour' }]);
  expect(rulings.listVariantRulings('location')).toMatchObject([{ refA: 'Harbour' }]);
});
