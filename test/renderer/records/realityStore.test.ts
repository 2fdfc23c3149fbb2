import { expect, test } from 'vitest';
import { useRealityStore } from '../../../src/renderer/stores/realityStore';
import { resetAllSeriesScopedStores } from '../../../src/renderer/stores/seriesScope';

test('a group has one chosen variant, and no choice carries into another series', () => {
  const { choose, clearGroup } = useRealityStore.getState();
  choose('Mara', 'Mara (1973)');
  choose('Mara', 'Mara (at sea)');
  choose('Tom', 'Tom (young)');
  clearGroup('Tom');
  expect(useRealityStore.getState().selection).toEqual({ Mara: 'Mara (at sea)' });
  resetAllSeriesScopedStores();
  expect(useRealityStore.getState().selection).toEqual({});
});
