import type { WritingGenerationSummary } from '../../../../shared/types/writing/writingRun';
import { fmtMs } from '../../../../shared/writing/fmtMs';
import { Badge } from '../../shared/status/Chip';

export function GenerationMeta({ generation }: { generation: WritingGenerationSummary }) {
  const { unit, depth, rep, probe, wordsWritten, targetWords, deliveryRatio, outputTruncated, refused, error } =
    generation;
  const delivered =
    deliveryRatio === null ? 'No prose to score' : `Delivered ${(deliveryRatio * 100).toFixed(0)}% of the ask`;
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-1.5">
      <Badge bare hint="The writing unit this generation was asked for">
        {unit}
      </Badge>
      <Badge bare hint="How much of the cast the brief carried">
        cast: {depth}
      </Badge>
      <Badge bare hint="Which repetition of this configuration">
        rep {rep}
      </Badge>
      {probe && (
        <Badge tone="warning" hint="The product refused this pair on paper; the run sent it anyway and labelled it.">
          probe
        </Badge>
      )}
      {wordsWritten !== null && targetWords !== null && (
        <Badge bare hint={delivered}>
          {wordsWritten} / {targetWords} words
        </Badge>
      )}
      {outputTruncated && (
        <Badge tone="warning" hint="The daemon stopped the model before it finished.">
          output truncated
        </Badge>
      )}
      {refused && (
        <Badge tone="danger" hint="The model returned nothing at all.">
          no prose returned
        </Badge>
      )}
      {error !== null && (
        <Badge tone="danger" hint={error}>
          error
        </Badge>
      )}
      <Badge bare hint="Wall clock for this generation">
        {fmtMs(generation.durationMs)}
      </Badge>
    </div>
  );
}
