import { counted } from '../../../shared/common/counted';
import type { SubjectScenes } from '../../../shared/types/audits/gather';
import type { VariantKind } from '../../../shared/types/records/variants';
import { useActionsInTurn } from '../../hooks/useAction';
import { type Request, useRequest } from '../../hooks/useRequest';
import type { Tab } from '../shared/layout/TabBar';
import { Empty } from '../shared/status/Loaded';
import { ScenesPanel, scenesCount } from './ScenesPanel';

/** A record that isn't stored yet has no name, and no scenes. */
const useSubjectScenes = (kind: VariantKind, name: string | undefined): Request<SubjectScenes> =>
  useRequest(
    async () => (name === undefined ? { pins: [], presentAt: [] } : taleweft.gather.scenesFor(kind, name)),
    [kind, name],
  );

async function listSceneChoices() {
  const { events } = await taleweft.timeline.assemble();
  return events.map(({ id, seqIndex, title }) => ({ value: id, label: `#${seqIndex} — ${title}` }));
}

/** What is done here is stored at once, apart from the editor's Save. */
function PropScenes({ name, scenes }: { name: string; scenes: Request<SubjectScenes> }) {
  // The timeline of a long series is large, so it isn't read before this tab is opened.
  const choices = useRequest(listSceneChoices, []);
  const writing = useActionsInTurn(async (write: () => Promise<unknown>) => {
    await write();
    scenes.reload();
  });
  return (
    <ScenesPanel
      scenes={scenes}
      subjectWord="object"
      addOptions={choices}
      addBusy={writing.busy}
      addError={writing.failure}
      onAdd={(eventId) => void writing.run(() => taleweft.timeline.stampPresence(eventId, 'item', name))}
      onRemove={(eventId) => void writing.run(() => taleweft.timeline.unstampPresence(eventId, 'item', name))}
      onUnpin={({ eventId, kind }) => void writing.run(() => taleweft.gather.detach({ eventId, kind, ref: name }))}
    />
  );
}

/** `name` is the stored one. */
export function usePropScenesTab(name: string | undefined): Tab {
  const scenes = useSubjectScenes('prop', name);
  const count = scenesCount(scenes.data);
  return {
    id: 'scenes',
    label: 'Scenes',
    count,
    countHint: `${counted(count, 'scene attachment')} — pinned meaning and/or presence`,
    content:
      name === undefined ? (
        <Empty>Save the prop first to see the scenes it belongs to.</Empty>
      ) : (
        <PropScenes name={name} scenes={scenes} />
      ),
  };
}
