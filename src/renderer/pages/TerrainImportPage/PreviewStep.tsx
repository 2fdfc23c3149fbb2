import type { RegistrationResidual } from '../../../shared/map/terrain/terrainRegistration';
import type { Bbox, TerrainImportPreview } from '../../../shared/types/map/terrain';
import { Button } from '../../components/shared/buttons/Button';
import { Section } from '../../components/shared/layout/Section';
import { Stack } from '../../components/shared/layout/Stack';
import { RowText } from '../../components/shared/lists/RowText';
import { VirtualList } from '../../components/shared/lists/VirtualList';
import { Badge } from '../../components/shared/status/Chip';
import { DetailList } from '../../components/shared/status/DetailList';
import { Failure } from '../../components/shared/status/Failure';
import { Note } from '../../components/shared/status/Note';
import { useAction } from '../../hooks/useAction';
import { SectionCard, StepAction, WarningBlock } from './stepParts';
import type { ImportPlan } from './useImportPlan';

export function PreviewStep({ plan, hasSources }: { plan: ImportPlan; hasSources: boolean }) {
  const { frameId, validControlPoints, allRowsValid, preview, record } = plan;
  const look = useAction(async () => {
    record({ proposals: null, checked: new Set() });
    try {
      record({ preview: await taleweft.terrain.preview(frameId, validControlPoints) });
    } catch (failure) {
      record({ preview: null });
      throw failure;
    }
  });
  const canPreview = frameId !== '' && hasSources && allRowsValid && validControlPoints.length >= 2;
  return (
    <SectionCard step={4} title="Preview (read-only)">
      <StepAction>
        <Button
          tone={canPreview && !preview ? 'primary' : 'plain'}
          disabled={!canPreview}
          busy={look.busy && 'Previewing…'}
          onClick={() => look.run()}
        >
          Preview
        </Button>
        {!hasSources && <Note>Load sources first.</Note>}
        {frameId === '' && <Note>Create a target frame first, in step 1.</Note>}
      </StepAction>
      <Failure sentence={look.failure} />
      {preview && <Preview preview={preview} />}
    </SectionCard>
  );
}

const describeBbox = ({ minX, maxX, minY, maxY }: Bbox): string =>
  `Frame-local bbox: x ${minX.toFixed(2)} … ${maxX.toFixed(2)} · y ${minY.toFixed(2)} … ${maxY.toFixed(2)}`;

function Residual({ point, dx, dy }: RegistrationResidual) {
  const isOff = Math.max(Math.abs(dx), Math.abs(dy)) > 0.000001;
  return (
    <Note tone={isOff ? 'warning' : 'muted'}>
      {`(${point.importX}, ${point.importY}) → (${point.frameX}, ${point.frameY}): dx ${dx.toFixed(4)} · dy ${dy.toFixed(4)}`}
      {isOff && ' (non-zero — over-determined fit)'}
    </Note>
  );
}

function Preview({ preview }: { preview: TerrainImportPreview }) {
  const { featureCounts, placeCandidates: candidates, bbox, residuals, warnings } = preview;
  const counts = Object.entries(featureCounts).filter(([, count]) => count > 0);
  return (
    <>
      <Section title="Terrain features" minor>
        <DetailList details={counts.map(([label, count]) => ({ label, value: count.toLocaleString() }))} />
        {counts.length === 0 && <Note>No terrain features in the loaded layers.</Note>}
      </Section>
      <Section title={`Place candidates (${candidates.length})`} minor>
        {candidates.length === 0 ? (
          <Note>No named places in the loaded sources.</Note>
        ) : (
          <VirtualList
            label="Place candidates"
            look="plain"
            height="short"
            rows={candidates}
            rowKey={({ name }) => name}
            renderRow={({ name, placeKind, matchesExisting }) => (
              <RowText
                title={`${name} (${placeKind})`}
                aside={
                  matchesExisting ? (
                    <Badge tone="success">matches existing bible place — will link</Badge>
                  ) : (
                    <Badge>new</Badge>
                  )
                }
              />
            )}
          />
        )}
      </Section>
      {bbox && <Note>{describeBbox(bbox)}</Note>}
      <Section title="Residuals" minor>
        <Stack>
          {[...residuals.entries()].map(([row, residual]) => (
            <Residual key={row} {...residual} />
          ))}
        </Stack>
      </Section>
      <WarningBlock warnings={warnings} />
    </>
  );
}
