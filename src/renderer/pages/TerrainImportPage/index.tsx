import { useState } from 'react';
import { Page } from '../../components/shared/layout/Page';
import { AlignmentStep } from './AlignmentStep';
import { CommitStep } from './CommitStep';
import { ControlPointStep } from './ControlPointStep';
import { FrameStep } from './FrameStep';
import { PreviewStep } from './PreviewStep';
import { SourceStep } from './SourceStep';
import { useImportPlan } from './useImportPlan';

export function TerrainImportPage() {
  const plan = useImportPlan();
  const [hasSources, setHasSources] = useState(false);
  return (
    <Page
      title="Terrain Import"
      purpose="Import a structured map export (Azgaar GeoJSON layers + burgs CSV) into a frame's coordinate-true vector authority layer. Preview is read-only; nothing is written until Commit."
    >
      <FrameStep frameId={plan.frameId} onChoose={plan.chooseFrame} />
      <SourceStep
        onChanged={(isLoaded) => {
          setHasSources(isLoaded);
          plan.invalidate();
        }}
      />
      <ControlPointStep rows={plan.rows} onChange={plan.changeRows} />
      <PreviewStep key={`preview ${plan.revision}`} plan={plan} hasSources={hasSources} />
      <AlignmentStep key={`alignments ${plan.revision}`} plan={plan} />
      <CommitStep plan={plan} />
    </Page>
  );
}
