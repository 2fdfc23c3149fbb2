import { expect, test } from 'vitest';
import { parseReadable } from '../../../src/shared/exchange/readable/parse';
import { describeProblem } from '../../../src/shared/exchange/readable/problems';
import { reviewRecords } from '../../../src/shared/exchange/readable/review';
import { headText, jsonColumnsOf } from '../../../src/shared/exchange/readable/write';

/** Six lines, so that the first record opens at line 7. */
const HEAD = '---\nformat: taleweft-readable-1\n---\n```json\n{}\n```\n';
const record = (frontmatter: string, json = '{}'): string => `---\n${frontmatter}\n---\n\`\`\`json\n${json}\n\`\`\`\n`;

test('a header comes back as it was written, also from an editor with a byte-order mark and Windows line ends', () => {
  const header = { series: 'Salt\n---\n"Road"', description: '', madeBy: 'Taleweft 1', exportedAt: '2026-01-01T10:00' };
  const text = headText({ ...header, jsonColumns: { roles: ['tags'] } }, {}, {});
  expect(parseReadable(`\uFEFF${text.replaceAll('\n', '\r\n')}`)).toMatchObject({ header, problems: [] });
});

test.each([
  [record('name: Mara'), 'Line 7: This record has no "kind".'],
  [record('kind: role\ntable: books'), 'Line 7 (role): "kind: role" and "table: books" disagree.'],
  [record('kind: role\nname: A\nname: B'), 'Line 10 (role “B”): "name" is given twice in one frontmatter block.'],
  [record('kind: role\nname: Zoë'), 'Line 9 (role): "name" needs quotes around its value: Zoë'],
  [record('kind: role\nname: "A'), 'Line 9 (role): "name" has a quoted value that does not close properly: "A'],
  [record('kind: role\n name: A'), 'Line 9 (role): This frontmatter line is not "key: value":  name: A'],
  [
    record('kind: role\nname: Otto', '{"name":"Mara","title":"Otto"}'),
    'Line 7 (role “Otto”): The heading names “Otto”, and the JSON block “Mara”. Rename it throughout the file.',
  ],
  [record('kind: tie\nname: "Mara · Otto"', '{"from_ref":"Mara"}'), undefined],
  [record('kind: role', '[]'), 'Line 7 (role): The JSON block must be one object: { "column": value, … }.'],
  [
    `---\nkind: role\n---\n\n${record('kind: prop')}`,
    'Line 11 (role): Expected a ```json block after the frontmatter.',
  ],
  ['---\nkind: role\n---\n```json\n{', 'Line 10 (role): This ```json block never closes.'],
  ['---\nkind: role\n', 'Line 7: This frontmatter block never closes with "---".'],
])('an edited record is told by its line: %#', (text, problem) => {
  expect(parseReadable(HEAD + text).problems.map(describeProblem)).toEqual(problem ? [problem] : []);
});

test.each([
  ['{\n"name": "Mara",\n"age": forty,\n"role": "pilot"\n}', 13, 'not valid JSON'],
  ['{\n"name": "Mara"\n"age": "40"\n}', 13, 'not valid JSON'],
  ['{\n"name": "Mara",\n"role": "pilot\nand smuggler"\n}', 13, '\\n stands for a new line'],
])('a mistake in the JSON is told by its own line: %j', (json, line, message) => {
  expect(parseReadable(HEAD + record('kind: character', json)).problems).toMatchObject([
    { line, message: expect.stringContaining(message) },
  ]);
});

test('a column is unfolded only when every value would be folded back the same', () => {
  const rows = [
    { exact: '["a"]', spaced: '{"a":1}', empty: null, word: '"a"' },
    { exact: null, spaced: '{"a": 1}', empty: null, word: '"b"' },
  ];
  expect(jsonColumnsOf(['exact', 'spaced', 'empty', 'word'], rows)).toEqual(['exact']);
});

test('a skill given twice waits under the names that a candidate knows, and its owner once for both lines', () => {
  const skill = record('kind: skill', '{"char_ref":"Mara","skill_name":"Sailing","created_at":"then"}');
  const key = ['char_ref', 'skill_name'];
  const shape = { columns: [...key, 'created_at'], key, lists: [], numbers: [] };
  const { records } = parseReadable(HEAD + skill + skill);
  const { surprises } = reviewRecords(records, new Map([['character_skills', shape]]), 'salt.md');
  expect(surprises.map(({ what, lines, payload }) => ({ what, lines, payload }))).toEqual([
    { what: 'twice', lines: [7, 13], payload: { character: 'Mara', skill: 'Sailing' } },
    { what: 'missing', lines: [7, 13], payload: { name: 'Mara' } },
  ]);
});
