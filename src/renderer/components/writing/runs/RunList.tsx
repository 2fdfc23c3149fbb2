import { counted } from '../../../../shared/common/counted';
import type { ReadableRun, WritingRunListing, WritingRunReading } from '../../../../shared/types/writing/writingRun';
import { fmtMs } from '../../../../shared/writing/fmtMs';
import { runTime } from '../../../../shared/writing/runTime';
import { RowText } from '../../shared/lists/RowText';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Code, Note } from '../../shared/status/Note';
import { TONE_TEXT } from '../../shared/tones';

function RunRow({ run }: { run: WritingRunReading }) {
  if (!run.readable) {
    return (
      <span className={`block text-sm wrap-anywhere ${TONE_TEXT.warning}`}>
        <Code>{run.runId || '(unnamed)'}</Code>
        <span className="block">{run.reason}</span>
      </span>
    );
  }
  const { runId, site, model, counts, wallMs } = run;
  return (
    <>
      <RowText title={site.book} detail={`${site.series} · ${model}`} />
      <span className="block text-sm wrap-anywhere text-muted">
        {[site.sectionTitle, runTime(runId)].filter(Boolean).join(' · ')}
      </span>
      <span className="block text-sm text-muted">
        {counts.withProse} of {counts.generations} wrote prose · {fmtMs(wallMs)}
      </span>
    </>
  );
}

export function RunList({
  listing: { root, runs },
  chosenId,
  onChoose,
}: {
  listing: WritingRunListing;
  chosenId: string | undefined;
  onChoose(run: ReadableRun): void;
}) {
  return (
    <>
      <Note>
        {counted(runs.length, 'run')} in <Code>{root}</Code>
      </Note>
      {/* It scrolls by itself, so that the generations stay in view under however many runs. */}
      <div className="min-h-24 overflow-y-auto">
        <VirtualList
          label="Runs"
          look="plain"
          rows={runs}
          rowKey={({ runId }) => runId}
          chosen={chosenId}
          onOpen={(run) => run.readable && onChoose(run)}
          renderRow={(run) => <RunRow run={run} />}
        />
      </div>
    </>
  );
}

export function GenerationList({
  run,
  callIndex: chosen,
  onChoose,
}: {
  run: ReadableRun;
  callIndex: number;
  onChoose(callIndex: number): void;
}) {
  return (
    <div className="space-y-1 border-t border-border pt-3">
      <h2 className="text-sm font-semibold text-text-strong">Generations</h2>
      <VirtualList
        key={run.runId}
        label="Generations"
        look="plain"
        rows={run.generations}
        rowKey={({ callIndex }) => String(callIndex)}
        chosen={String(chosen)}
        onOpen={({ callIndex }) => onChoose(callIndex)}
        renderRow={({ callIndex, unit, depth, rep, refused, outputTruncated }) => (
          <span className="text-sm">
            {String(callIndex + 1).padStart(2, '0')} · {unit} · {depth} · rep {rep}
            {refused && <span className={TONE_TEXT.danger}> · no prose</span>}
            {outputTruncated && <span className={TONE_TEXT.warning}> · truncated</span>}
          </span>
        )}
      />
    </div>
  );
}
