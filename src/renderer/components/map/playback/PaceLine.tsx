import { useNavigate } from 'react-router';
import { useStore } from 'zustand';
import { useShallow } from 'zustand/react/shallow';
import { frameTimelineRoute } from '../../../../shared/app/links';
import { counted } from '../../../../shared/common/counted';
import { Button } from '../../shared/buttons/Button';
import { sweepAxisWord } from './sweepAxisLook';
import { type Choreography, useStage } from './useChoreography';

/** How the movement on the map is paced. */
export function PaceLine({ c, onCrossReading }: { c: Choreography; onCrossReading?(frameId: string): void }) {
  const navigate = useNavigate();
  const { glideNote, ratePhrase } = useStage(c, ({ glideNote, ratePhrase }) => ({ glideNote, ratePhrase }));
  const crossReading = useStage(c, (stage) => stage.crossReading);
  const { hidden, total } = useStore(
    c.playhead,
    useShallow(({ clipped }) => clipped),
  );
  const openVoyage = onCrossReading ?? ((frameId: string) => void navigate(frameTimelineRoute(frameId)));
  // The line keeps its room while it is silent: the map above would otherwise jump as the story plays.
  return (
    <p className={`min-h-4 text-xs text-muted ${c.storyTimeOffered ? '@max-4xl:min-h-8' : ''}`}>
      {glideNote && (
        <>
          {/* Without a second clock there is one way to move, and the bar has named it. */}
          {c.storyTimeOffered && `Play: ${sweepAxisWord(c.sweepBasis)} · ${glideNote} `}
          {ratePhrase && (
            <span title="How this stretch's time reading was obtained. measured = computed from a distance and an elapsed time · stated = the manuscript says so · assumed = worked out from the nearest dates the story gives.">
              · {ratePhrase}{' '}
            </span>
          )}
          {crossReading && (
            <Button tone="link" hint={crossReading.title} onClick={() => openVoyage(crossReading.frameId)}>
              · also {crossReading.word} here
            </Button>
          )}
          {hidden > 0 && (
            <span
              title="An orthographic globe can only show one hemisphere. Drag the globe to bring the far side into view — nothing is missing from your story."
              className="text-warning-text"
            >
              {`${c.storyTimeOffered ? ' · ' : ''}⚠ ${hidden} of ${counted(total, 'mover')} behind the globe — drag to follow`}
            </span>
          )}
        </>
      )}
    </p>
  );
}
