import { useState } from 'react';
import type { GatherKind, ScenePin, SubjectScenes } from '../../../shared/types/audits/gather';
import type { Request } from '../../hooks/useRequest';
import { Button } from '../shared/buttons/Button';
import type { Option } from '../shared/fields/Choice';
import { SearchChoice } from '../shared/fields/SearchChoice';
import { Section } from '../shared/layout/Section';
import { Stack } from '../shared/layout/Stack';
import { Toolbar } from '../shared/layout/Toolbar';
import { RowText } from '../shared/lists/RowText';
import { VirtualList } from '../shared/lists/VirtualList';
import { Callout } from '../shared/status/Callout';
import { Empty, Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';

const KIND_WORD: Partial<Record<GatherKind, string>> = {
  prop_function: 'function',
  prop_symbolism: 'symbol',
  character_secret: 'secret',
  character_thread: 'thread',
  location_lore: 'lore',
};

const seqLabel = (seqIndex: number | null): string => (seqIndex === null ? '—' : `#${seqIndex}`);

export const scenesCount = (scenes: SubjectScenes | null): number =>
  scenes ? scenes.pins.length + scenes.presentAt.length : 0;

function AddToScene({
  subjectWord,
  options,
  busy,
  onAdd,
}: {
  subjectWord: string;
  options: readonly Option[];
  busy: boolean;
  onAdd(eventId: string): void;
}) {
  const [chosen, setChosen] = useState('');
  if (options.length === 0) {
    return <Note>{`There are no scenes in this series yet, so there is nowhere to put this ${subjectWord}.`}</Note>;
  }
  function add(): void {
    onAdd(chosen);
    setChosen('');
  }
  return (
    <Toolbar>
      <SearchChoice
        label="Add to a scene"
        hideLabel
        placeholder="Add to a scene…"
        noun={{ one: 'scene', many: 'scenes' }}
        value={chosen}
        options={options}
        onChange={setChosen}
      />
      <Button disabled={chosen === '' && !busy} busy={busy && 'Adding…'} onClick={add}>
        Add
      </Button>
    </Toolbar>
  );
}

function Pins({
  pins,
  subjectWord,
  onUnpin,
}: {
  pins: readonly ScenePin[];
  subjectWord: string;
  onUnpin(pin: ScenePin): void;
}) {
  return (
    <Section
      title={`Pinned (${pins.length})`}
      note={`What this ${subjectWord} MEANS at that scene. Survives a Re-derive.`}
    >
      {pins.length === 0 ? (
        <Note>Nothing pinned.</Note>
      ) : (
        <VirtualList
          label="Pinned"
          height="short"
          rows={pins}
          rowKey={({ kind, eventId }) => `${kind} ${eventId}`}
          renderRow={({ kind, title, seqIndex, sceneMissing }) => (
            <RowText place={seqLabel(seqIndex)} title={title} aside={KIND_WORD[kind] ?? kind} muted={sceneMissing} />
          )}
          // The Timeline unpins from the scenes that it has, so nothing there would reach this one.
          actions={(pin) =>
            pin.sceneMissing && (
              <Button small tone="quiet" hint="Remove this pin; its scene is gone" onClick={() => onUnpin(pin)}>
                unpin
              </Button>
            )
          }
        />
      )}
      {pins.some(({ sceneMissing }) => sceneMissing) && (
        <Callout tone="warning">
          A pin above points at a scene that no longer exists — a Re-derive removed the scene and kept your attachment.
          Unpin it here, or re-create the scene.
        </Callout>
      )}
    </Section>
  );
}

/** Where a subject belongs in the story: the scenes to which its meaning is pinned, and those that it is in. */
export function ScenesPanel({
  scenes,
  subjectWord,
  addOptions,
  addBusy,
  addError,
  onAdd,
  onRemove,
  onUnpin,
}: {
  scenes: Request<SubjectScenes>;
  /** As in "this object". */
  subjectWord: string;
  addOptions: Request<Option[]>;
  addBusy: boolean;
  addError: string | null;
  onAdd(eventId: string): void;
  onRemove(eventId: string): void;
  onUnpin(pin: ScenePin): void;
}) {
  const attachments = ({ pins, presentAt }: SubjectScenes) => (
    <>
      <Pins pins={pins} subjectWord={subjectWord} onUnpin={onUnpin} />
      <Section
        title={`Present at (${presentAt.length})`}
        note={`Where this ${subjectWord} physically IS in the story.`}
      >
        {presentAt.length === 0 ? (
          <Note>Not stamped present at any scene.</Note>
        ) : (
          <VirtualList
            label="Present at"
            height="short"
            rows={presentAt}
            rowKey={({ eventId }) => eventId}
            renderRow={({ title, seqIndex }) => <RowText place={seqLabel(seqIndex)} title={title} />}
            actions={({ eventId }) => (
              <Button
                small
                tone="quiet"
                hint={`Remove this ${subjectWord} from the scene`}
                onClick={() => onRemove(eventId)}
              >
                remove
              </Button>
            )}
          />
        )}
      </Section>
    </>
  );
  const unattached = (
    <Empty>
      This {subjectWord} is not attached to any scene yet. Pin its meaning to a scene from the{' '}
      <b className="font-semibold">Gather backstory</b> panel on the Timeline, or put it into a scene below.
    </Empty>
  );
  return (
    <Loaded
      request={scenes}
      loadingWords="Reading scenes…"
      failurePrefix={`Could not read this ${subjectWord}'s scenes — so this is NOT a statement that it has none.\n`}
    >
      {(subjectScenes) => (
        <>
          {scenesCount(subjectScenes) === 0 ? unattached : attachments(subjectScenes)}
          <Stack>
            <Loaded request={addOptions}>
              {(options) => <AddToScene subjectWord={subjectWord} options={options} busy={addBusy} onAdd={onAdd} />}
            </Loaded>
            {addError && (
              <Note tone="warning" role="alert">
                {addError}
              </Note>
            )}
          </Stack>
        </>
      )}
    </Loaded>
  );
}
