import { BRIEF_CAST_DEPTH_LABEL, type BriefCastDepth } from '../../../../shared/types/writing/brief';
import type { GenerationRefused, GenerationWritten, WritingAttempt } from '../../../../shared/types/writing/writingRun';
import { Button } from '../../shared/buttons/Button';
import { Callout } from '../../shared/status/Callout';
import { Note } from '../../shared/status/Note';

const retryCost = (billable: boolean): string =>
  billable
    ? 'This is a second run and your provider bills for it — the first run is already paid for and is kept either way.'
    : 'This runs locally, so it costs time rather than money. The first run is kept either way.';

export function WrittenRun({ run, onRetry }: { run: GenerationWritten; onRetry(attempt: WritingAttempt): void }) {
  const { file, words, targetWords, model, durationMs, runId, outputTruncated, error, retry } = run;
  const title = file
    ? `${words.toLocaleString()} words written, against ${targetWords.toLocaleString()} asked for.`
    : 'The model returned no prose. The run is recorded, and says so.';
  return (
    <Callout role="status" tone={file ? 'success' : 'warning'} title={title}>
      <Note>{`${model} · ${(durationMs / 1000).toFixed(1)}s · run ${runId}`}</Note>
      {outputTruncated && file && (
        <p>
          It ran out of budget mid-scene. What it wrote is kept — a partial scene is still a scene, and you can carry on
          from it.
        </p>
      )}
      {error && <Note tone="warning">{error}</Note>}
      {retry && (
        <div className="space-y-2 py-2">
          <p>{`${retry.label}. ${retryCost(retry.billable)}`}</p>
          <Button
            small
            tone={retry.billable ? 'warning' : 'plain'}
            onClick={() => onRetry({ targetWords: retry.targetWords, cpuOnly: retry.cpuOnly })}
          >
            Try again with that change
          </Button>
        </div>
      )}
      {file && (
        <p>
          It is on the Writing Runs page, unaltered, as a PROPOSAL — nothing has been ingested and no fact has changed.
          Read it there, and ingest it from there if you want to keep it.
        </p>
      )}
    </Callout>
  );
}

export function RefusedRun({
  refusal,
  onCastDepth,
}: {
  refusal: GenerationRefused;
  onCastDepth(depth: BriefCastDepth): void;
}) {
  const { why, floor, window, remedies, exhausted } = refusal;
  return (
    <Callout role="status" tone="warning">
      <p>{why}</p>
      {floor !== undefined && window !== undefined && (
        <p>{`It needs about ${floor.toLocaleString()} tokens; this model holds ${window.toLocaleString()}.`}</p>
      )}
      {remedies.map((remedy) => (
        <p key={remedy.to}>
          {remedy.kind === 'cast-depth' ? (
            <Button small onClick={() => onCastDepth(remedy.to as BriefCastDepth)}>
              {`${BRIEF_CAST_DEPTH_LABEL[remedy.to as BriefCastDepth]} — about ${remedy.floor.toLocaleString()} tokens`}
            </Button>
          ) : (
            remedy.detail
          )}
        </p>
      ))}
      {exhausted && <p>There is no shallower brief left to try. Nothing was sent and nothing was billed.</p>}
    </Callout>
  );
}
