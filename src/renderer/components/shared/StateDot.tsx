const TONES = {
  muted: 'bg-muted',
  accent: 'bg-accent',
  success: 'bg-success-text',
  warning: 'bg-warning-text',
  danger: 'bg-danger-text',
};
export type DotTone = keyof typeof TONES;

/** The colour never stands alone: the words beside the dot or its hover text say the same. */
export function StateDot({ tone, pulsing = false, title }: { tone: DotTone; pulsing?: boolean; title?: string }) {
  return (
    <span
      title={title}
      className={`inline-block size-2 shrink-0 rounded-full ${TONES[tone]} ${pulsing ? 'motion-safe:animate-pulse' : ''}`}
    />
  );
}
