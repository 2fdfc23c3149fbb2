import { expect, test } from 'vitest';
import { finishAtOnce } from '../../../src/shared/common/steps';
import { branchesOf, findNames } from '../../../src/shared/disclosure/namesInText';

test.each([
  { text: 'From Lowestoft came Lowe.', name: 'Lowe', at: 20 },
  { text: 'Old Tom? Old Tom\nBrell.', name: 'Old Tom Brell', at: 9 },
  { text: '🌊 Then “Mr. Hollis” left.', name: 'Mr. Hollis', at: 8 },
  { text: 'The Hound of the fen came.', name: 'the Hound', at: 0 },
  { text: 'Mary, Anne and Will.', name: 'Mary Anne', at: undefined },
  { text: 'It will rain.', name: 'Will', at: undefined },
  { text: '昨日、田中さんが来た。', name: '田中', at: 3 },
])('"$name" in "$text"', ({ text, name, at }) => {
  expect(finishAtOnce(findNames(text, branchesOf(['the Hound of Ulm', name]))).get(name)).toBe(at);
});
