import { Button } from '../../../shared/buttons/Button';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { RowText } from '../../../shared/lists/RowText';
import { useListSearch } from '../../../shared/lists/useListSearch';
import { VirtualList } from '../../../shared/lists/VirtualList';
import { Note } from '../../../shared/status/Note';
import { Inset } from '../../places/Inset';
import { PLACE_NOUN } from '../../places/PlaceChoice';

const TARGETS_LISTED = 50;

/** Asks which place of this map some words are another name for. */
export function LinkPicker({
  targets,
  onPick,
  onCancel,
}: {
  targets: readonly { name: string }[];
  onPick(name: string): void;
  onCancel(): void;
}) {
  const { rows, box } = useListSearch(targets, ({ name }) => [name], PLACE_NOUN);
  return (
    <Inset>
      <Note>
        These words are another name for which place on this map? The scenes will then stand there. You can undo it
        later from the place’s connections.
      </Note>
      <ListSearch label="Search places on this map" placeholder="Search places on this map…" {...box} />
      <VirtualList
        label="Places on this map"
        look="plain"
        height="short"
        rows={[...new Set(rows.slice(0, TARGETS_LISTED).map(({ name }) => name))]}
        rowKey={(name) => name}
        renderRow={(name) => <RowText title={name} />}
        onOpen={onPick}
      />
      {rows.length > TARGETS_LISTED && <Note>{`Showing ${TARGETS_LISTED} of ${rows.length}. Search to narrow.`}</Note>}
      <Button small onClick={onCancel}>
        Cancel
      </Button>
    </Inset>
  );
}
