import { useEffect, useState } from 'react';
import { isProviderRefusal, runOutcomeBanner } from '../../../shared/ai/runOutcome';
import { noteSeries } from '../../stores/seriesScope';
import type { Tone } from '../shared/tones';

/** The one line of news of the review page. Each action replaces it. */
export interface Banner {
  line: { text: string; tone: Tone; isStep?: true; failedAt?: number } | null;
  say(text: string, tone?: Tone): void;
  /** For work that lasts. Whoever hears the page is told by the card of its task. */
  begin(text: string): void;
  /** For each of its steps: what another action came to stays in view. */
  goOn(text: string): void;
  sayFailure(verb: string, problem: unknown): void;
  /** Takes the line away if it still reads so. */
  withdraw(text: string): void;
  /** The same for a failure before this time: a run has ended well since. */
  withdrawFailureBefore(time: number): void;
}

type Line = Banner['line'];

/** Writes into the banner in view. A run may fail on a later visit than the one that began it. */
let showLine: ((line: Line) => void) | null = null;
/** A failure that came while there was none. What fails before its task begins is told nowhere else. */
let missedFailure: { line: Line; isOfOpenSeries(): boolean } | null = null;

export function useBanner(): Banner {
  const [line, setLine] = useState<Line>(null);
  const [isOfOpenSeries] = useState(noteSeries);

  useEffect(() => {
    showLine = setLine;
    if (missedFailure?.isOfOpenSeries()) setLine(missedFailure.line);
    missedFailure = null;
    return () => {
      showLine = null;
    };
  }, []);

  function sayFailure(verb: string, problem: unknown): void {
    const tone = isProviderRefusal(problem) ? 'warning' : 'danger';
    const failure: Line = { text: runOutcomeBanner(verb, problem), tone, failedAt: Date.now() };
    if (showLine === setLine || (showLine && isOfOpenSeries())) showLine(failure);
    else missedFailure = { line: failure, isOfOpenSeries };
  }

  return {
    line,
    say: (text, tone = 'info') => setLine({ text, tone }),
    begin: (text) => setLine({ text, tone: 'info', isStep: true }),
    goOn: (text) => setLine((last) => (last && last.tone !== 'info' ? last : { text, tone: 'info', isStep: true })),
    sayFailure,
    withdraw: (text) => setLine((last) => (last?.text === text ? null : last)),
    withdrawFailureBefore: (time) => setLine((last) => (last?.failedAt && last.failedAt < time ? null : last)),
  };
}
