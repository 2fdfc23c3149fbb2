import { TONE_TEXT, type Tone } from '../tones';

/** The colour never stands alone: the words beside the dot or its hover text say the same. */
export function StateDot({ tone, pulsing = false, title }: { tone: Tone; pulsing?: boolean; title?: string }) {
  return (
    <span
      title={title}
      className={`inline-block size-2 shrink-0 rounded-full bg-current ${TONE_TEXT[tone]} ${pulsing ? 'motion-safe:animate-pulse' : ''}`}
    />
  );
}
