import type { ReadableRun, WritingGenerationText } from '../../../../shared/types/writing/writingRun';
import { useAction } from '../../../hooks/useAction';
import { useRequest } from '../../../hooks/useRequest';
import { Button } from '../../shared/buttons/Button';
import { Section } from '../../shared/layout/Section';
import { Prose } from '../../shared/prose/Prose';
import { Callout } from '../../shared/status/Callout';
import { Loaded } from '../../shared/status/Loaded';
import { Note } from '../../shared/status/Note';
import { GenerationMeta } from './GenerationMeta';
import { ReadInCard } from './ReadInCard';
import type { GenerationActions } from './useGenerationActions';

export function GenerationView({
  run,
  callIndex,
  actions,
}: {
  run: ReadableRun;
  callIndex: number;
  actions: GenerationActions;
}) {
  const { runId, site, model, numCtx, instruction } = run;
  const request = useRequest(() => taleweft.writingRuns.read(runId, callIndex), [runId, callIndex]);
  const generation = run.generations[callIndex];
  const window = numCtx === null ? '' : ` · ${numCtx.toLocaleString()} token window`;
  return (
    <>
      <Section
        named
        title={site.book}
        note={`${site.series} · continuing from “${site.sectionTitle}” · ${model}${window}`}
      >
        {generation && <GenerationMeta generation={generation} />}
        {instruction && (
          <p className="max-w-(--prose-measure) font-serif wrap-anywhere whitespace-pre-line text-muted italic">
            {instruction}
          </p>
        )}
      </Section>
      <Loaded request={request}>
        {(text) =>
          text.missing === null ? (
            <>
              <Prose text={text.body} />
              {/* Only the window of a local model is ever read. */}
              <Origin text={text} isLocal={numCtx !== null} />
              {generation && <ReadInCard run={run} generation={generation} actions={actions} />}
            </>
          ) : (
            <Callout tone="warning" title="Nothing to read here.">
              {text.missing}
            </Callout>
          )
        }
      </Loaded>
    </>
  );
}

function Origin({ text: { runId, callIndex, file }, isLocal }: { text: WritingGenerationText; isLocal: boolean }) {
  const revealing = useAction(async () => {
    const answer = await taleweft.writingRuns.reveal(runId, callIndex);
    if (!answer.ok) throw new Error(answer.why || 'That file could not be shown.');
  });
  return (
    <Note>
      {isLocal ? 'Written by a local model.' : 'Written by a model.'} A proposal, not canon. ·{' '}
      <Button
        tone="link"
        hint="Show this file in your file manager, so you can open it with any tool you like"
        onClick={revealing.run}
      >
        {file}
      </Button>
      {revealing.failure && <span role="alert"> — {revealing.failure}</span>}
    </Note>
  );
}
