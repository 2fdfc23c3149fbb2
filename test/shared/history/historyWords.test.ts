import { expect, test, vi } from 'vitest';
import { sortDeleted } from '../../../src/shared/history/deletedRecords';
import {
  factActText,
  factEntriesNewestFirst,
  factStandingText,
  factSubjectText,
} from '../../../src/shared/history/factHistoryWords';
import { fieldLabel, fieldsLine } from '../../../src/shared/history/fieldLabels';
import { entryLabel, formatWhen, savedAsName } from '../../../src/shared/history/historyWords';
import type { FactHistoryEntry } from '../../../src/shared/types/facts/facts';
import type { DeletedRecord, RecordSave } from '../../../src/shared/types/facts/history';

const save = (given: Partial<RecordSave>) =>
  ({ who: 'author', whoName: null, method: 'act', source: 'yours', act: null, snapshot: {}, ...given }) as RecordSave;
const change = (given: Partial<FactHistoryEntry>) =>
  ({ field: 'speechStyle', changed: [], ...given }) as FactHistoryEntry;

test.each<[Partial<RecordSave>, string, string]>([
  [{ method: 'writers_room' }, 'You · typed in the Writer’s Room', 'You saved this.'],
  [{ method: 'map' }, 'You · made on the map', 'You made this on the map.'],
  [{ who: 'unknown', method: 'imported', source: 'imported' }, 'Unknown · imported', 'Save. Who wrote it was never'],
  [{ method: 'manuscript', source: 'imported' }, 'You · manuscript', 'your first Save\\.$'],
  [{ who: 'tool', method: 'ghostwriter', source: 'tool' }, 'The tool · the ghostwriter', 'in the chat of a chapter'],
  [{ who: 'llm', whoName: 'Quill', method: 'by_some_way' }, 'An AI (LLM): Quill · by some way', 'You saved'],
  [{ who: 'person', whoName: '', method: 'notes' }, 'Someone else · notes', 'You saved'],
  [{ who: 'person', whoName: 'Ada', act: 'merge' }, 'Ada · Merged', 'A note:'],
  [{ act: 'canon', method: 'map', snapshot: { inCanon: true } }, 'You · Put in canon · on the map', 'A note:'],
  [{ act: 'canon' }, 'You · Taken out of canon', 'A note:'],
  [{ act: 'deleted' }, 'You · Deleted', 'It waits in Deleted'],
  [{ act: 'persona' }, 'You · Recorded as two faces of one person', 'A note:'],
  [{ act: 'split-off' }, 'You · Split off', 'A note:'],
])('the label of the entry %j', (given, text, blurb) => {
  expect(entryLabel(save(given))).toMatchObject({ text, blurb: expect.stringMatching(blurb), isNote: !!given.act });
});

test.each([
  ['secret', 'content', 'The secret'],
  ['secret', 'aliases', 'Other names'],
  ['role', 'content', 'Content'],
  ['character', 'speechStyle', 'Speech style'],
  ['location', 'constructor', 'Constructor'],
])('the %s field %s is called %s', (kind, field, label) => expect(fieldLabel(kind, field)).toBe(label));

test.each([
  ['', 'no fields'],
  ['abcdef', 'A, B, C, D, E, F'],
  ['abcdefg', 'A, B, C, D, E, F +1 more'],
])('the changed fields "%s" read %s', (fields, line) => expect(fieldsLine('prop', ['id', ...fields])).toBe(line));

test.each([
  ['character', { name: 'Mara Voss' }, 'Mara Voss'],
  ['character', { name: 'Mara' }, null],
  ['character', { name: 7 }, null],
  ['draft', { name: 'One', filename: 'one.md' }, 'one.md'],
  ['series_bible', { name: 'Salt' }, null],
])('a %s saved as %j', (kind, snapshot, name) => expect(savedAsName(kind, { snapshot }, 'Mara')).toBe(name));

test('a time that the database wrote is shown as the same moment', () => {
  vi.stubEnv('TZ', 'America/New_York');
  expect(formatWhen('2026-12-27 20:53:10')).toBe(formatWhen('2026-12-27T20:53:10Z'));
  vi.unstubAllEnvs();
});

test('a time that is none is shown as it came', () => expect(formatWhen('some day')).toBe('some day'));

test.each([
  ['relationship', 'Mara|Bram|KNOWS', 'Tie → Bram (KNOWS) · Speech style'],
  ['relationship', 'Bram|the Elder|Mara|KNOWS', 'Tie ← Bram|the Elder (KNOWS) · Speech style'],
  ['relationship', 'Bram|Cora|KNOWS', 'Tie Bram → Cora (KNOWS) · Speech style'],
  ['skill', 'Mara|Fencing', 'Skill Fencing · Speech style'],
  ['character', 'Mara Voss', 'Speech style (under “Mara Voss”)'],
  ['character', 'Mara', 'Speech style'],
])('a fact of the %s %s in the list of Mara', (subjectKind, subjectRef, text) => {
  expect(factSubjectText(change({ subjectKind, subjectRef }), 'character', 'Mara')).toBe(text);
});

test.each<[Partial<FactHistoryEntry>, string]>([
  [{ act: 'moved', subjectRef: 'Bram|Cora|KNOWS' }, 'Moved to “Bram → Cora → KNOWS”'],
  [{ act: 'changed', changed: ['asserted_value', 'x', 'citations', 'citations'] }, 'Changed: the value, the passages'],
  [{ act: 'changed', changed: ['updated_at'] }, 'Changed'],
  [{ act: 'ratified', changed: ['ratified'] }, 'Ratified'],
])('what happened in %j', (given, text) => expect(factActText(change(given))).toBe(text));

test.each<[Partial<FactHistoryEntry>, string]>([
  [{ ratified: true, ratifiedBy: 'human', inCanon: true }, 'ratified by you · canon'],
  [{ ratified: true, ratifiedBy: null, inCanon: false }, 'ratified · not canon'],
  [{ ratified: false, ratifiedBy: 'human', inCanon: true }, 'not ratified · canon'],
])('the standing of %j', (given, text) => expect(factStandingText(change(given))).toBe(text));

test('of two changes at one time the later written comes first', () => {
  const entries = Object.entries({ a: '2026', b: '2026', c: '2025' }).map(([id, at]) => change({ id, at }));
  expect(factEntriesNewestFirst(entries).map(({ id }) => id)).toEqual(['b', 'a', 'c']);
});

test.each([
  ['newest', 'Zoe act.md Bram'],
  ['name', 'act.md Bram Zoe'],
  ['kind', 'Bram Zoe act.md'],
] as const)('deleted records by %s', (sort, order) => {
  const kinds = { Zoe: 'character', 'act.md': 'draft', Bram: 'character' };
  const rows = Object.entries(kinds).map(([ref, kind]) => ({ ref, kind }) as DeletedRecord);
  expect(sortDeleted(rows, sort).map(({ ref }) => ref)).toEqual(order.split(' '));
});
