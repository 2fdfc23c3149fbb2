import { expect, test } from 'vitest';
import { coercePayload } from '../../../src/shared/facts/fieldValues';

test('a payload is made to fit the fields of its kind, and keeps what no field knows', () => {
  const payload = {
    runningThreads: ['the letter', 'the debt'],
    currentStatus: { alive: true },
    speechPatterns: 'asks back',
    fatalFlaw: null,
    favouriteColour: { hue: 'grey' },
  };
  expect(coercePayload('character', payload)).toEqual({
    runningThreads: 'the letter; the debt',
    currentStatus: '{"alive":true}',
    speechPatterns: ['asks back'],
    favouriteColour: { hue: 'grey' },
  });
  expect(coercePayload('setup_payoff', { payoffEpisode: 7, payoff: 7 })).toEqual({ payoffEpisode: 7, payoff: '7' });
});
