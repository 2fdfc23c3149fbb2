import { isDeepStrictEqual as same } from 'node:util';
import { upsertCharacterProfile } from '../../../db/queries/records/characters/characterProfiles';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import { assembleGatherCatalog } from '../../../services/audits/gatherCatalog';
import { loggedCheck } from '../../kit/loggedCheck';
import { must } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';
import { plantScene, who } from '../../map/movementFixtures';
import { pin, pinsOf, unpin } from './pins';

const [MARA, LANTERN] = ['Mara', 'The Lantern'];
const SECRET = 'She sank the ferry.';
const [FUNCTION, SYMBOL] = ['It shows the way down.', 'Her father, still watching.'];

const expect = (what: string, found: unknown, expected: unknown): void =>
  must(same(found, expected), `GATHER_SMOKE assertion failed: ${what}`);

const offered = () => assembleGatherCatalog().map(({ kind, ref, snippet }) => [kind, ref, snippet]);

/** Answers the size of the catalogue. */
function checkPins(): number[] {
  upsertCharacterProfile({ name: MARA, secrets: SECRET });
  plantScene(1, [who(MARA)]);
  expect('the catalogue offers the secret in its own words', offered(), [['character_secret', MARA, SECRET]]);
  for (const what of ['a pin is stored', 'a second pin of the same item is none']) {
    pin('s1', 'character_secret', MARA);
    expect(what, pinsOf(MARA), ['character_secret@s1']);
  }
  unpin('s1', 'character_secret', MARA);
  expect('unpinning leaves no pin', pinsOf(MARA), []);

  upsertPropProfile({ name: LANTERN, narrativeFunction: FUNCTION, symbolism: SYMBOL });
  expect('a prop offers its function and its symbolism, each from its own field', offered().slice(1), [
    ['prop_function', LANTERN, FUNCTION],
    ['prop_symbolism', LANTERN, SYMBOL],
  ]);
  pin('s1', 'prop_function', LANTERN);
  pin('s1', 'prop_symbolism', LANTERN);
  expect('the two items of a prop are two pins', pinsOf(LANTERN), ['prop_function@s1', 'prop_symbolism@s1']);
  unpin('s1', 'prop_function', LANTERN);
  expect('unpinning one leaves the other', pinsOf(LANTERN), ['prop_symbolism@s1']);
  return [offered().length];
}

export const runGatherSmoke = (): Promise<0 | 1> =>
  loggedCheck('GATHER_SMOKE', 'GatherSmoke', () => withEmptySeries(checkPins));
