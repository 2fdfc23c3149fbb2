import { SWEEP_AXES } from '../../../../shared/app/appearance';
import type { GlideBasis } from '../../../../shared/types/timeline/storyClock';
import { sweepAxisTint, sweepAxisWord } from './sweepAxisLook';
import { TintedButton } from './TintedButton';

const HINTS: Record<GlideBasis, string> = {
  'scene-order': 'Play advances scene by scene: the playhead moves steadily and the dots speed up and slow down.',
  'story-time':
    'Play advances by the story’s own clock: the dots move at a steady rate and the playhead speeds up and slows down.',
};

export function SweepAxisControl({
  axis,
  sweepBasis,
  storyTimeUnavailable,
  storyTimeOffered,
  onChange,
}: {
  axis: GlideBasis;
  sweepBasis: GlideBasis;
  storyTimeUnavailable: boolean;
  storyTimeOffered: boolean;
  onChange(axis: GlideBasis): void;
}) {
  if (!storyTimeOffered) {
    return (
      <span
        title="Play moves scene by scene. This book does not give dates, so there is no second clock to run on."
        className="text-xs text-muted"
      >
        Play moves by scene order
      </span>
    );
  }
  return (
    <div className="flex flex-wrap items-center gap-1 text-xs text-muted">
      Play by:
      {SWEEP_AXES.map((option) => (
        <TintedButton
          key={option}
          tint={option === axis && sweepAxisTint(option)}
          hint={HINTS[option]}
          aria-pressed={option === axis}
          onClick={() => onChange(option)}
        >
          {`${option === axis ? '✓ ' : ''}${sweepAxisWord(option)}`}
        </TintedButton>
      ))}
      {storyTimeUnavailable && sweepBasis === 'scene-order' && (
        <span title="The dates this book gives cannot set a rate across the whole span, so Play is moving by scene order.">
          — moving by scene order here
        </span>
      )}
    </div>
  );
}
