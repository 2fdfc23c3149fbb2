import { expect, test } from 'vitest';
import { formatHealthChecksText } from '../../../src/shared/support/healthWords';

test('a row, its fix and each command are one line of the terminal each', () => {
  const fix = { say: 'Say\nit.', commands: ['cmd one', ' cmd\ttwo\r\n'] };
  expect(
    formatHealthChecksText([
      { id: 'graph', label: 'The graph engine', status: 'failing', found: 'two\tparts\nhere', fix },
      { id: 'gpu', label: 'Graphics card', status: 'info', found: 'None.' },
    ]),
  ).toEqual([
    'DOCTOR Not working · The graph engine · two parts here',
    'DOCTOR_FIX Say it.',
    'DOCTOR_FIX $ cmd one',
    'DOCTOR_FIX $ cmd two',
    'DOCTOR For your information · Graphics card · None.',
  ]);
});
