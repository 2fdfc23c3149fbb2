import { useMemo } from 'react';
import type { MapFrame } from '../../../shared/types/map/map';
import { Button } from '../../components/shared/buttons/Button';
import { Modal } from '../../components/shared/dialogs/Modal';
import { Choice } from '../../components/shared/fields/Choice';
import { Stack } from '../../components/shared/layout/Stack';
import { ListSearch } from '../../components/shared/lists/ListSearch';
import { RowText } from '../../components/shared/lists/RowText';
import { useListSearch } from '../../components/shared/lists/useListSearch';
import { VirtualList } from '../../components/shared/lists/VirtualList';
import { Callout } from '../../components/shared/status/Callout';
import { useAction } from '../../hooks/useAction';
import type { FrameTools } from './useFrameTools';

const REPARENT_NOUN = { one: 'destination', many: 'destinations' };
/** No frame has this id. */
const GLOBE = ' globe';

/** Moves the maps that are nested in the open one under another, or out to the globe. */
export function ReparentDialog({
  frameId,
  frames,
  tools,
}: {
  frameId: string;
  frames: readonly MapFrame[];
  tools: FrameTools;
}) {
  const destinations = useMemo(() => frames.filter(({ id }) => id !== frameId), [frames, frameId]);
  const children = useMemo(() => frames.filter(({ parentFrameId }) => parentFrameId === frameId), [frames, frameId]);
  const search = useListSearch(destinations, ({ name, frameKind }) => [name, frameKind], REPARENT_NOUN);
  const move = useAction(tools.handleReparent);
  const close = () => tools.setReparentOpen(false);

  const selectorOf = (child: MapFrame) => (
    <div className="max-w-44">
      <Choice
        small
        hideLabel
        label={`Move ${child.name} to`}
        value=""
        options={[
          { value: '', label: 'Move to…' },
          { value: GLOBE, label: 'Out to the globe' },
          ...search.rows.filter(({ id }) => id !== child.id).map(({ id, name }) => ({ value: id, label: name })),
        ]}
        onChange={(id) => void move.run(child.id, id === GLOBE ? null : id)}
      />
    </div>
  );

  return (
    <Modal
      open
      width="medium"
      marksTyping={false}
      onClose={close}
      title="Move nested maps"
      description="A map that is moved keeps its position on the globe."
      failure={move.failure}
      actions={<Button onClick={close}>Close</Button>}
    >
      <Stack>
        {tools.frameNote && (
          <Callout role="status" tone="warning">
            {tools.frameNote}
          </Callout>
        )}
        {destinations.length > 0 && (
          <ListSearch label="Search destination frames" placeholder="Search frames by name or kind…" {...search.box} />
        )}
        <VirtualList
          label="Nested maps"
          height="tall"
          rows={children}
          rowKey={({ id }) => id}
          renderRow={({ name }) => <RowText title={name} />}
          actions={selectorOf}
        />
      </Stack>
    </Modal>
  );
}
