import { expect, test } from 'vitest';
import { useArrangementLensStore } from '../../../src/renderer/stores/arrangementLensStore';
import { resetAllSeriesScopedStores } from '../../../src/renderer/stores/seriesScope';

test('each book keeps its own reading order until the series changes', () => {
  const { choose, clearBook, chosenFor } = useArrangementLensStore.getState();
  choose('salt', 'by season');
  choose('ferry', 'backwards');
  clearBook('salt');
  expect(['salt', 'ferry', null].map(chosenFor)).toEqual([undefined, 'backwards', undefined]);
  resetAllSeriesScopedStores();
  expect(chosenFor('ferry')).toBeUndefined();
});
