import { Fragment } from 'react';
import { TONE_TEXT, type Tone } from '../tones';
import { Tooltip } from './Tooltip';

interface Count {
  count: number;
  /** What follows the number; both forms where one thing is called otherwise than several. */
  words: string | [one: string, several: string];
  tone?: Tone;
  hint?: string;
}

/** "12 open · 3 dismissed": only what there is any of. */
export function CountLine({ counts }: { counts: Count[] }) {
  const shownCounts = counts.filter(({ count }) => count > 0);
  if (shownCounts.length === 0) return null;
  return (
    <p className="text-sm text-muted tabular-nums">
      {shownCounts.map(({ count, words, tone = 'muted', hint }, place) => (
        <Fragment key={String(words)}>
          {place > 0 && ' · '}
          <Tooltip text={hint}>
            <span
              tabIndex={hint ? 0 : undefined}
              className={`${TONE_TEXT[tone]} ${hint ? 'underline decoration-dotted underline-offset-4' : ''}`}
            >
              {`${count.toLocaleString()} ${typeof words === 'string' ? words : words[count === 1 ? 0 : 1]}`}
            </span>
          </Tooltip>
        </Fragment>
      ))}
    </p>
  );
}
