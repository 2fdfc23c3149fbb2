/*
 * Lists the deleted and disowned records in a fold, lets the user search and sort them, and opens
 * one in a dialog. The section owns two pieces of state, the opened record and the sentence of the
 * last success, and the row clicks and the dialog report back to it. When a record has returned,
 * the dialog closes, the sentence appears in the fold and the world data is loaded again. The
 * request for the list is tied to the store's own lists, so writes made elsewhere in the app can
 * refresh it too.
 */
import { memo, useMemo, useState } from 'react';
import { useShallow } from 'zustand/react/shallow';
import {
  DELETED_SORTS,
  type DeletedSort,
  deletedFilterText,
  KIND_LABEL,
  removalWord,
  SEARCH_OVER,
  sortDeleted,
} from '../../../shared/history/deletedRecords';
import { dotted, formatWhen } from '../../../shared/history/historyWords';
import type { DeletedRecord } from '../../../shared/types/facts/history';
import { useRequest } from '../../hooks/useRequest';
import { useWritingStore } from '../../stores/writingStore';
import { Choice, optionsOf } from '../shared/fields/Choice';
import { Fold } from '../shared/layout/Fold';
import { ListSearch } from '../shared/lists/ListSearch';
import { useLongListFilter } from '../shared/lists/useLongListFilter';
import { VirtualList } from '../shared/lists/VirtualList';
import { Badge } from '../shared/status/Chip';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { DeletedDialog } from './DeletedDialog';

/** The store replaces a list after every write to it, and any write may have deleted a record or taken its name. */
function useDeletedRecords() {
  // The selector builds a new array at each call, so a plain identity check would see a change
  // every time. `useShallow` compares the members instead, and the array keeps its identity until
  // one of these lists is replaced. A store list left out here would not refresh the Deleted list
  // when it changes.
  const lists = useWritingStore(
    useShallow((s) => [s.characters, s.locations, s.props, s.storyArcs, s.roles, s.references, s.drafts]),
  );
  return useRequest(() => taleweft.history.listDeleted(), [], lists);
}

/** The fold at the foot of the sidebar, where deleted and disowned records wait. */
export const DeletedSection = memo(function DeletedSection() {
  // `data` is empty until the first answer. The title then counts 0, but “Nothing deleted.” waits
  // for a real list of length 0, so loading or failing isn't mistaken for an empty list.
  const { data, failure, reload } = useDeletedRecords();
  const [opened, setOpened] = useState<DeletedRecord | null>(null);
  const [success, setSuccess] = useState<string | null>(null);

  // The old success sentence goes as soon as another record is opened, so it can't be read as the
  // outcome of this one.
  function openRecord(record: DeletedRecord): void {
    setSuccess(null);
    setOpened(record);
  }

  // Clearing `opened` unmounts the dialog, which is why the sentence is kept here and not in the
  // dialog. The reload isn't awaited, so the sentence shows before the fresh data arrives.
  function noteReturn(sentence: string): void {
    setOpened(null);
    setSuccess(sentence);
    void useWritingStore.getState().loadWorldData();
  }

  return (
    <div>
      <Fold
        flush
        title={`Deleted (${data?.length ?? 0})`}
        hint="Records you deleted or disowned. Open one to see its History and bring it back."
      >
        <Failure sentence={failure && `Could not read the Deleted list: ${failure}`} onRetry={reload} />
        {success && (
          <Note role="status" tone="success">
            {success}
          </Note>
        )}
        {data?.length === 0 && <Note>Nothing deleted.</Note>}
        {data && data.length > 0 && <DeletedList records={data} onOpen={openRecord} />}
      </Fold>
      {opened && <DeletedDialog record={opened} onClose={() => setOpened(null)} onBack={noteReturn} />}
    </div>
  );
});

/**
 * Sorting comes before filtering, so the matches stay in the chosen order. The list's `key` joins
 * the sort and the query, so a change of either mounts a new list instead of keeping the state of
 * the old one. A row's key needs the kind as well as the ref, because a character and a location
 * may bear the same name.
 */
function DeletedList({ records, onOpen }: { records: DeletedRecord[]; onOpen(record: DeletedRecord): void }) {
  const [sort, setSort] = useState<DeletedSort>('newest');
  const sorted = useMemo(() => sortDeleted(records, sort), [records, sort]);
  const { rows, query, box } = useLongListFilter(sorted, SEARCH_OVER, deletedFilterText);
  return (
    <>
      {box && (
        <div className="flex flex-wrap gap-2">
          <div className="min-w-0 grow basis-40">
            <ListSearch label="Search deleted records" placeholder="Search deleted records…" {...box} />
          </div>
          <Choice<DeletedSort>
            hideLabel
            label="Sort deleted records"
            value={sort}
            options={optionsOf(DELETED_SORTS)}
            onChange={setSort}
          />
          {rows.length === 0 && <Note role="status">{`Nothing matches “${query.trim()}”.`}</Note>}
        </div>
      )}
      <VirtualList
        key={`${sort} ${query}`}
        label="Deleted records"
        look="plain"
        rows={rows}
        rowKey={({ kind, ref }) => `${kind} ${ref}`}
        onOpen={onOpen}
        renderRow={(record) => <DeletedRow record={record} />}
      />
    </>
  );
}

/**
 * Shows `ref`, the key by which the record is fetched and brought back, and warns when another
 * record holds the name now, before the user opens it.
 */
function DeletedRow({ record }: { record: DeletedRecord }) {
  const { kind, ref, disowned, deletedAt, nameTakenNow } = record;
  const when = `${removalWord(record)} ${formatWhen(deletedAt)}`;
  return (
    <>
      <span className="flex flex-wrap items-baseline gap-x-2">
        <span className="text-xs tracking-wide text-muted uppercase">{KIND_LABEL[kind]}</span>
        <span className="min-w-0 font-serif wrap-anywhere text-text-strong">{ref}</span>
        {disowned && <Badge dashed>Disowned</Badge>}
      </span>
      <span className="block text-xs text-muted">
        {dotted(when, nameTakenNow ? 'another record holds this name now' : '')}
      </span>
    </>
  );
}
