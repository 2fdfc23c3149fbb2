import { useState } from 'react';
import { counted } from '../../../shared/common/counted';
import type {
  ContainmentSeedSummary,
  TerrainImportPreview,
  TerrainImportSummary,
  TerrainTakenBack,
} from '../../../shared/types/map/terrain';
import { Button } from '../../components/shared/buttons/Button';
import { ConfirmDialog } from '../../components/shared/dialogs/ConfirmDialog';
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

const MOST_NAMES = 12;

const listNames = (names: readonly string[]): string =>
  `${names.slice(0, MOST_NAMES).join(', ')}${names.length > MOST_NAMES ? ` and ${names.length - MOST_NAMES} more` : ''}`;

/** Null when the commit takes nothing away. */
function removalForecast({ features, places }: TerrainImportPreview['removes']): string | null {
  const sentences = [
    features > 0 && `${counted(features, 'terrain feature')} of earlier imports will be replaced.`,
    places.length > 0 &&
      `${counted(places.length, 'imported place')} that the new files lack will be removed: ${listNames(places)}.`,
  ];
  return sentences.filter(Boolean).join(' ') || null;
}

const listTaken = ({ features, places }: TerrainTakenBack): string =>
  `${counted(features, 'terrain feature')} and ${counted(places, 'place')}`;

function describeTakenBack(terrain: TerrainTakenBack): string {
  const { features, places, kept: keptNames } = terrain;
  if (features + places + keptNames.length === 0) return 'These files have brought nothing to this frame.';
  const sentence =
    features + places > 0 ? `Took ${listTaken(terrain)} off this frame.` : 'Nothing was taken off this frame.';
  if (keptNames.length === 0) return sentence;
  return `${sentence} Kept, since you placed them or your story uses them: ${listNames(keptNames)}.`;
}

function takeBackForecast(terrain: TerrainTakenBack): string {
  const staying =
    terrain.kept.length > 0 && `These stay, since you placed them or your story uses them: ${listNames(terrain.kept)}.`;
  const sentences = [
    `${listTaken(terrain)} will leave this frame.`,
    staying,
    'What the import had replaced returns when you import that again.',
  ];
  return sentences.filter(Boolean).join(' ');
}

export function CommitStep({ plan }: { plan: ImportPlan }) {
  const { frameId, validControlPoints, preview, proposals, checked, revision, record } = plan;
  const [commits, setCommits] = useState<TerrainImportSummary[]>([]);
  const [askedRevision, setAskedRevision] = useState(revision);
  const [writtenRevision, setWrittenRevision] = useState<number | null>(null);
  const [isAsking, setIsAsking] = useState(false);
  const [forecast, setForecast] = useState<{ revision: number; terrain: TerrainTakenBack } | null>(null);
  const [takenBack, setTakenBack] = useState<TerrainTakenBack | null>(null);
  const summary = commits.at(-1);
  const alignments = proposals?.filter(({ importName }) => checked.has(importName)) ?? [];
  const commit = useAction(async () => {
    setIsAsking(false);
    setAskedRevision(revision);
    setTakenBack(null);
    const answer = await taleweft.terrain.commit(frameId, validControlPoints, alignments);
    setCommits((earlier) => [...earlier, answer]);
    setWrittenRevision(revision);
  }, explainRefusal);
  const askToTakeBack = useAction(async () => {
    setTakenBack(null);
    const terrain = await taleweft.terrain.previewTakeBack(frameId, validControlPoints, alignments);
    if (terrain.features + terrain.places > 0) setForecast({ revision, terrain });
    else setTakenBack(terrain);
  });
  const takeBack = useAction(async () => {
    setTakenBack(await taleweft.terrain.takeBack(frameId, validControlPoints, alignments));
    setForecast(null);
    setCommits([]);
    setWrittenRevision(null);
    // It told what a commit would replace.
    record({ preview: null });
  });
  // Once it is written, the same import replaces only itself.
  const removal = preview && writtenRevision !== revision ? removalForecast(preview.removes) : null;

  return (
    <SectionCard step={6} title="Commit">
      <StepAction>
        <Button
          tone={preview ? 'primary' : 'plain'}
          disabled={!preview || askToTakeBack.busy || takeBack.busy}
          busy={commit.busy && 'Committing…'}
          onClick={() => (removal ? setIsAsking(true) : commit.run())}
        >
          {summary ? 'Commit again' : 'Commit import'}
        </Button>
        {preview && (
          <Button disabled={commit.busy} busy={askToTakeBack.busy && 'Looking…'} onClick={() => askToTakeBack.run()}>
            Take back…
          </Button>
        )}
        {!preview && (
          <Note>Commit is enabled after a current preview (changing any input requires re-previewing).</Note>
        )}
        {preview && <Note>“Take back…” removes what an import of these files has brought to this frame.</Note>}
        {alignments.length > 0 && <Note>{counted(alignments.length, 'alignment decision')} will be applied.</Note>}
      </StepAction>
      <Failure sentence={(askedRevision === revision ? commit.failure : null) ?? askToTakeBack.failure} />
      <ConfirmDialog
        open={isAsking && removal !== null}
        onOpenChange={setIsAsking}
        title="Replace what was imported before?"
        description={removal ?? ''}
        confirmLabel="Commit import"
        onConfirm={() => commit.run()}
      />
      <ConfirmDialog
        // The frame or the files may have been changed while it was looked up.
        open={forecast?.revision === revision}
        onOpenChange={() => setForecast(null)}
        title="Take back what these files brought?"
        description={forecast ? takeBackForecast(forecast.terrain) : ''}
        confirmLabel="Take back"
        loading={takeBack.busy}
        failure={takeBack.failure}
        onConfirm={() => takeBack.run()}
      />
      {takenBack && (
        <Note tone="plain" role="status">
          {describeTakenBack(takenBack)}
        </Note>
      )}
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
        <Note tone="plain">Your map is now under Frames.</Note>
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
