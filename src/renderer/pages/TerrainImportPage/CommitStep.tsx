import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import type { ContainmentSeedSummary, TerrainImportSummary } from '../../../shared/types/map/terrain';
import { Button } from '../../components/shared/buttons/Button';
import { DetailList } from '../../components/shared/status/DetailList';
import { Failure } from '../../components/shared/status/Failure';
import { Note } from '../../components/shared/status/Note';
import { useAction } from '../../hooks/useAction';
import { SectionCard, StepAction, WarningBlock } from './stepParts';
import type { ImportPlan } from './useImportPlan';

const explainRefusal = (sentence: string): string =>
  /registration/i.test(sentence)
    ? `Commit refused: the control-point registration is degenerate (expected behavior — fix the control points and re-preview). ${sentence}`
    : sentence;

export function CommitStep({ plan }: { plan: ImportPlan }) {
  const { frameId, validControlPoints, preview, proposals, checked, revision } = plan;
  const [commits, setCommits] = useState<TerrainImportSummary[]>([]);
  const [asked, setAsked] = useState(revision);
  const summary = commits.at(-1);
  const alignments = proposals?.filter(({ importName }) => checked.has(importName)) ?? [];
  const commit = useAction(async () => {
    setAsked(revision);
    const answer = await taleweft.terrain.commit(frameId, validControlPoints, alignments);
    setCommits((earlier) => [...earlier, answer]);
  }, explainRefusal);

  return (
    <SectionCard step={6} title="Commit">
      <StepAction>
        <Button
          tone={preview ? 'primary' : 'plain'}
          disabled={!preview}
          busy={commit.busy && 'Committing…'}
          onClick={() => commit.run()}
        >
          {summary ? 'Commit again' : 'Commit import'}
        </Button>
        {!preview && (
          <Note>Commit is enabled after a current preview (changing any input requires re-previewing).</Note>
        )}
        {alignments.length > 0 && <Note>{counted(alignments.length, 'alignment decision')} will be applied.</Note>}
      </StepAction>
      <Failure sentence={asked === revision ? commit.failure : null} />
      {summary && <Outcome key={commits.length} summary={summary} frameId={frameId} />}
    </SectionCard>
  );
}

const describeSeeding = ({ assigned, positioned, unpositioned }: ContainmentSeedSummary): string =>
  `Assigned ${assigned} · positioned ${positioned} · unpositioned ${unpositioned}${unpositioned > 0 ? ' (membership recorded with no local coords)' : ''}`;

function Outcome({ summary, frameId }: { summary: TerrainImportSummary; frameId: string }) {
  const [seeded, setSeeded] = useState<ContainmentSeedSummary | null>(null);
  const seed = useAction(async () => setSeeded(await taleweft.terrain.seedContainment(frameId)));
  return (
    <>
      <div role="status">
        <DetailList
          details={[
            { label: 'Terrain features written', value: summary.featuresReplaced },
            { label: 'Places created', value: summary.placesCreated },
            { label: 'Bible places linked', value: summary.placesLinked },
            { label: 'Stale imports pruned', value: summary.placesPruned },
            { label: 'Author-moved places preserved', value: summary.placesPreserved },
          ]}
        />
      </div>
      <WarningBlock warnings={summary.warnings} />
      <StepAction>
        <Button busy={seed.busy && 'Seeding…'} onClick={() => seed.run()}>
          Seed membership from containment
        </Button>
        <Note>Optional: pull places related by “within” containment into this frame.</Note>
      </StepAction>
      {seeded && (
        <Note tone="plain" role="status">
          {describeSeeding(seeded)}
        </Note>
      )}
      <Failure sentence={seed.failure} />
    </>
  );
}
