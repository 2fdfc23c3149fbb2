import { expect, test } from 'vitest';
import { lengthOf, piecesOf, writeJson } from '../../desktop/jsonText';

const many = Array.from({ length: 2001 }, (_, at) => ({ at, name: '𝔸"'.repeat(200) }));

test.each([
  ['an absent value', { value: undefined }],
  ['long lists among other fields', { gone: undefined, 'a"': { many, none: null }, gaps: Array(400), last: [many] }],
  ['characters of two halves at every cut', `a${'𝔸'.repeat(600_000)}b${'𝔸'.repeat(600_000)}`],
  ['the same, one place further', '𝔸'.repeat(600_000)],
])('the bytes of the pieces are the JSON of %s', (_, value) => {
  const [text, whole] = [writeJson(value), JSON.stringify(value)];
  const bytes = Buffer.concat(Array.from(piecesOf(text), (piece) => Buffer.from(piece)));
  expect(bytes.toString() === whole).toBe(true);
  expect(lengthOf(text)).toBe(whole.length);
});
