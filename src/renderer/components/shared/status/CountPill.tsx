import { TONE_TEXT, type Tone } from '../tones';

/** How many wait somewhere; nothing waiting shows nothing. */
export function CountPill({ count = 0, title, tone = 'accent' }: { count?: number; title?: string; tone?: Tone }) {
  if (count <= 0) return null;
  return (
    <span
      title={title}
      className={`rounded-full bg-current/10 px-2 text-xs leading-4 font-semibold tabular-nums ${TONE_TEXT[tone]}`}
    >
      {count.toLocaleString()}
    </span>
  );
}
