import { useState } from 'react';
import { isProviderRefusal, runOutcomeBanner } from '../../../shared/ai/runOutcome';
import type { Tone } from '../shared/tones';

/** The one line of news of the review page. Each action replaces it. */
export interface Banner {
  line: { text: string; tone: Tone } | null;
  say(text: string, tone?: Tone): void;
  sayFailure(verb: string, problem: unknown): void;
  /** Takes the line away if it still reads so. */
  withdraw(text: string): void;
}

export function useBanner(): Banner {
  const [line, setLine] = useState<Banner['line']>(null);
  return {
    line,
    say: (text, tone = 'info') => setLine({ text, tone }),
    sayFailure: (verb, problem) =>
      setLine({ text: runOutcomeBanner(verb, problem), tone: isProviderRefusal(problem) ? 'warning' : 'danger' }),
    withdraw: (text) => setLine((last) => (last?.text === text ? null : last)),
  };
}
