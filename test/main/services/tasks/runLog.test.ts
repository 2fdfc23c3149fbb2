import { expect, test } from 'vitest';
import { resultLine } from '../../../../src/main/services/tasks/runLog';
import type { TaskRecord } from '../../../../src/shared/types/app/task';

const candidates = (count: number) => ({ count, noun: 'candidates' });

test.each<[string, Pick<TaskRecord, 'state' | 'error' | 'intent' | 'outcome'>]>([
  ['DONE — no count reported', { state: 'done' }],
  ['DONE — no count reported, expected 2,277 candidates', { state: 'done', intent: candidates(2277) }],
  ['DONE — produced 646 entries', { state: 'done', outcome: { count: 646, noun: 'entries' } }],
  [
    'DONE — produced 0 of 31 candidates — 31 candidates NOT accounted for',
    { state: 'done', intent: candidates(31), outcome: { count: 0, noun: 'entries' } },
  ],
  ['DONE — produced 31 of 31 candidates', { state: 'done', intent: candidates(31), outcome: candidates(31) }],
  ['FAILED — no answer', { state: 'failed', error: 'no answer', outcome: candidates(3) }],
  ['CANCELLED', { state: 'cancelled' }],
])('a run log ends with: %s', (line, task) => {
  expect(resultLine({ ...task, at: '2026-08-08T12:00:00.000Z' })).toBe(`[2026-08-08T12:00:00.000Z] ${line}`);
});
