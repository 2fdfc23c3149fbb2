import { expect, test } from 'vitest';
import { CATALOGUES, CHANNELS, methodPathOf } from '../../src/shared/types/ipc';

const repeated = (names: string[]): string[] => names.filter((name, at) => names.indexOf(name) !== at);

test('no two rows of the contract have one name', () => {
  expect(repeated(CATALOGUES.flatMap((catalogue) => Object.keys(catalogue)))).toEqual([]);
});

test('no method of the page stands where another one, or a group of others, does', () => {
  const paths = Object.entries(CHANNELS).flatMap(([name, { options }]) => methodPathOf(name, options)?.join('.') ?? []);
  expect(repeated(['on', ...paths])).toEqual([]);
  expect(paths.filter((path) => paths.some((other) => other.startsWith(`${path}.`)))).toEqual([]);
});
