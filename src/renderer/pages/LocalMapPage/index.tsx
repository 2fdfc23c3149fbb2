import { Plus } from 'lucide-react';
import { useMemo } from 'react';
import { useNavigate } from 'react-router';
import { deletionForecast } from '../../../shared/map/frames/frameWords';
import type { MapFrame } from '../../../shared/types/map/map';
import { VesselProposalPanel } from '../../components/map/findings/proposals/VesselProposalPanel';
import { useFrameMemory } from '../../components/map/useFrameMemory';
import { Button } from '../../components/shared/buttons/Button';
import { Menu } from '../../components/shared/buttons/Menu';
import { ConfirmDialog } from '../../components/shared/dialogs/ConfirmDialog';
import { SearchChoice } from '../../components/shared/fields/SearchChoice';
import { Page } from '../../components/shared/layout/Page';
import { Section } from '../../components/shared/layout/Section';
import { Note } from '../../components/shared/status/Note';
import { PageNews } from '../../components/shared/status/PageNews';
import { BasemapPicker } from './BasemapPicker';
import { FrameWorkspace } from './FrameWorkspace';
import { ReparentDialog } from './ReparentDialog';
import { useFrameReading } from './useFrameReading';
import { type FrameTools, useFrameTools } from './useFrameTools';
import { type OpenFrame, useOpenFrame } from './useOpenFrame';

const TITLE = 'Frames';
const FRAME_NOUN = { one: 'frame', many: 'frames' };

/** The local maps of a series, one at a time: a region, a town, a room or a ship. */
export function LocalMapPage() {
  const open = useOpenFrame();
  const { frames, frameId } = open;
  const reading = useFrameReading(frameId, open.showFailure);
  const tools = useFrameTools(open, reading);
  const { deleteArmed } = tools;
  // The note follows into the frame that a tool opens, but not into one that the author goes on to.
  const byAuthor: OpenFrame = {
    ...open,
    openFrame(id) {
      tools.clearFrameNote();
      open.openFrame(id);
    },
  };

  const navigate = useNavigate();
  const basemap = { label: 'New basemap…', onChoose: () => tools.setPickerOpen(true) };
  const memory = useFrameMemory();
  function importTerrain(): void {
    if (frameId !== null) memory.remember(frameId);
    void navigate('/terrain-import');
  }
  const terrain = { label: 'Import terrain', onChoose: importTerrain };

  if (!frames) return <Page title={TITLE} failure={open.error} />;
  return (
    <>
      {frames.length === 0 ? (
        <NoFrames {...{ open, tools, basemap, terrain }} />
      ) : (
        <Page
          fill
          title={TITLE}
          actions={
            <>
              <div className="w-48 @3xl:w-80">
                <FrameChooser frames={frames} open={byAuthor} />
              </div>
              <Menu items={[basemap, terrain]}>
                <Button icon={Plus}>Add a map</Button>
              </Menu>
            </>
          }
        >
          <FrameWorkspace open={byAuthor} reading={reading} tools={tools} />
        </Page>
      )}
      {tools.pickerOpen && (
        <BasemapPicker frames={frames} onBuilt={tools.handleBasemapBuilt} onClose={() => tools.setPickerOpen(false)} />
      )}
      {tools.reparentOpen && frameId !== null && <ReparentDialog frameId={frameId} frames={frames} tools={tools} />}
      {deleteArmed && (
        <ConfirmDialog
          open
          title={`Delete “${deleteArmed.name}”?`}
          description={deletionForecast(deleteArmed)}
          onOpenChange={tools.cancelDelete}
          onConfirm={() => tools.handleDeleteFrame(deleteArmed.id)}
        />
      )}
    </>
  );
}

function FrameChooser({ frames, open }: { frames: readonly MapFrame[]; open: OpenFrame }) {
  const options = useMemo(() => {
    const nameOf = new Map<string | null, string>(frames.map(({ id, name }) => [id, name]));
    return frames.map(({ id, name, parentFrameId }) => {
      const parent = nameOf.get(parentFrameId);
      return { value: id, label: parent ? `${name}, in ${parent}` : name };
    });
  }, [frames]);
  return (
    <SearchChoice
      wide
      hideLabel
      label="Open frame"
      placeholder="Choose a frame…"
      noun={FRAME_NOUN}
      value={frames.find(({ id }) => id === open.frameId)?.id ?? ''}
      options={options}
      onChange={open.openFrame}
    />
  );
}

interface WayToAdd {
  label: string;
  onChoose(): void;
}

const NoFrames = ({
  open,
  tools,
  basemap,
  terrain,
}: {
  open: OpenFrame;
  tools: FrameTools;
  basemap: WayToAdd;
  terrain: WayToAdd;
}) => (
  <Page title={TITLE} purpose="A frame is a local map: a region, a town, a room or a ship. This series has none yet.">
    <PageNews news={tools.frameNote} failure={open.error} />
    <Section title="A real country">
      <Note>Start from its outline. Your places that lie inside it are put on it.</Note>
      <Button onClick={basemap.onChoose}>{basemap.label}</Button>
    </Section>
    <Section title="A world of your own">
      <Note>Bring in the coasts, rivers and towns of a map that you drew or generated.</Note>
      <Button onClick={terrain.onChoose}>{terrain.label}</Button>
    </Section>
    <Section title="A vessel of your story">
      <VesselProposalPanel onPromoted={tools.handleVesselsPromoted} />
    </Section>
  </Page>
);
