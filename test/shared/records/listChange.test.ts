import { expect, test } from 'vitest';
import { changeList } from '../../../src/shared/records/listChange';

test.each([
  { others: 'nobody else', now: 'abc', from: 'abc', to: 'cad', left: 'cad' },
  { others: 'somebody who added', now: 'abcx', from: 'abc', to: 'acd', left: 'acxd' },
  { others: 'somebody who added the same', now: 'abd', from: 'ab', to: 'abd', left: 'abd' },
  { others: 'somebody who removed', now: 'b', from: 'ab', to: 'abd', left: 'bd' },
  { others: 'somebody, beside one of two alike,', now: 'aabx', from: 'aab', to: 'ab', left: 'abx' },
])('a list changed by $others holds both changes', ({ now, from, to, left }) => {
  const rooms = (names: string) => [...names].map((name) => ({ name }));
  expect(changeList(rooms(now), { from: rooms(from), to: rooms(to) })).toEqual(rooms(left));
});
