import { useRef, useState } from 'react';
import { pxPerRem } from '../appearance';
import { GraphFigures, GraphFooter } from '../components/knowledge/view/GraphFooter';
import { GraphPanels } from '../components/knowledge/view/GraphPanels';
import { GraphStage } from '../components/knowledge/view/GraphStage';
import { GraphToolbar } from '../components/knowledge/view/GraphToolbar';
import { ReaderLensControls } from '../components/knowledge/view/ReaderLensControls';
import { TiePicker } from '../components/knowledge/view/TiePicker';
import { IconControl, ModeButton } from '../components/knowledge/view/ToolbarControls';
import { UnplaceablePanel } from '../components/knowledge/view/UnplaceablePanel';
import { type GraphData, type GraphSource, useGraphData } from '../components/knowledge/view/useGraphData';
import { useGraphView } from '../components/knowledge/view/useGraphView';
import { EmptyPage } from '../components/shared/layout/EmptyPage';
import { Page } from '../components/shared/layout/Page';
import { Badge } from '../components/shared/status/Chip';
import { Loading } from '../components/shared/status/Loading';
import { RealityPanel } from '../components/variants/RealityPanel';
import { useElementSize } from '../hooks/useElementSize';
import { useSeriesStore } from '../stores/seriesStore';

const TITLE = 'Knowledge Graph';
/** With less, a panel that opens by itself would cover the whole drawing. */
const ROOM_FOR_PANEL_REM = 45;
/** With less than this for canvas and panels, two columns would leave no wide drawing between them and the rail. */
const TWO_COLUMNS_REM = 96;

/** The story bible as a picture: its subjects, and the ties between them. */
export function GraphViewPage() {
  const source = useGraphData(useSeriesStore(({ activeSeries }) => activeSeries?.id ?? ''));
  const { data, failure, busy } = source;
  if (data && data.graph.nodes.length > 0) return <LoadedGraph data={data} source={source} />;
  const reload = <IconControl id="gv-reload" busy={busy} onClick={() => void source.reload()} />;
  return (
    <Page fill title={TITLE} failure={failure} actions={reload}>
      {!data && !failure && <Loading words="Reading the graph…" />}
      {data && (
        <EmptyPage text="Nothing to draw yet. Characters, places, props and story arcs appear here as soon as the bible holds them: add some in the Writer’s Room, or have a manuscript read." />
      )}
    </Page>
  );
}

function LoadedGraph({ data, source }: { data: GraphData; source: GraphSource }) {
  const view = useGraphView(data, source);
  const { filters, ties } = view;
  const [isRealityOpen, setRealityOpen] = useState(false);
  const [wantsUnplaceable, setUnplaceableOpen] = useState<boolean | null>(null);
  const room = useRef<HTMLDivElement>(null);
  const roomRem = useElementSize(room).width / pxPerRem();
  const isTight = roomRem > 0 && roomRem < TWO_COLUMNS_REM;
  const [isInspectorOpen, setInspectorOpen] = useState(true);
  const isUnplaceableOpen = wantsUnplaceable ?? roomRem >= ROOM_FOR_PANEL_REM;

  const modes = (
    <>
      {data.edges !== data.graph.edges && (
        <Badge tone="warning">Edited — reload to refresh the audit and the counts</Badge>
      )}
      <ModeButton id="gv-connect" on={ties.connecting} onClick={() => ties.setConnectMode(!ties.connecting)} />
      <ModeButton
        id="gv-reality"
        on={filters.isRealityChosen}
        pressed={isRealityOpen}
        onClick={() => setRealityOpen(!isRealityOpen)}
      />
      <ModeButton id="gv-edges" on={filters.onDemand} onClick={() => filters.setOnDemand(!filters.onDemand)} />
      <IconControl id="gv-reload" busy={source.busy} onClick={() => void view.reload()} />
    </>
  );
  const figures = <GraphFigures view={view} />;
  const sections = [
    { label: 'Figures', groups: data.rollUp.figures, emptyHint: 'No character is linked to another as its variant.' },
    { label: 'Places', groups: data.rollUp.places, emptyHint: 'No place is linked to another as its variant.' },
  ];

  return (
    <Page fill title={TITLE} failure={source.failure} actions={modes}>
      <div className="flex h-full flex-col overflow-y-auto">
        <div className="flex flex-wrap items-center gap-x-2 gap-y-1 border-b border-border px-5 py-1.5 [&_select]:field-sizing-content @lg:px-8">
          <GraphToolbar view={view} source={source} />
          <ReaderLensControls
            cutoff={filters.cutoff}
            onToggleUnplaceable={() => setUnplaceableOpen(!isUnplaceableOpen)}
          />
        </div>
        <div ref={room} className="flex min-h-[18rem] grow basis-0">
          <GraphStage view={view} isReading={source.busy}>
            {isUnplaceableOpen && filters.cutoff.view && (
              <UnplaceablePanel
                view={filters.cutoff.view}
                knownNames={filters.cutoff.knownNames}
                onClose={() => setUnplaceableOpen(false)}
              />
            )}
            {isRealityOpen && (
              <RealityPanel rollUp={data.rollUp} sections={sections} onClose={() => setRealityOpen(false)} />
            )}
          </GraphStage>
          <GraphPanels
            view={view}
            isTight={isTight}
            isInspectorOpen={isInspectorOpen}
            setInspectorOpen={setInspectorOpen}
          >
            {figures}
          </GraphPanels>
        </div>
        <GraphFooter view={view}>{!(isTight && isInspectorOpen) && figures}</GraphFooter>
      </div>
      {ties.offer && (
        <TiePicker
          offer={ties.offer}
          failure={view.notice}
          onChoose={(option) => void ties.writeTie(option)}
          onClose={ties.cancelPick}
        />
      )}
    </Page>
  );
}
