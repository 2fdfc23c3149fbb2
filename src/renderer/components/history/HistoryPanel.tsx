/*
 * Reads the History of one record and switches between its list of entries and the detail of one.
 * The answer of the request flows from `HistoryPanel` into `Entries`, which keeps the opened
 * entry; `EntryList` reports a click, and `EntryDetail` takes over until its back button clears
 * it. The list stays mounted but hidden meanwhile, with its filter and its focused row intact.
 * `onRestored` is only passed through, down to the pane that carries out the restore.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { fieldsLine } from '../../../shared/history/fieldLabels';
import { entryCountLine, entryFilterText, FILTER_OVER, newestFirst } from '../../../shared/history/historyWords';
import type { RecordHistory, RecordSave } from '../../../shared/types/facts/history';
import { useRequest } from '../../hooks/useRequest';
import { ListSearch } from '../shared/lists/ListSearch';
import { useLongListFilter } from '../shared/lists/useLongListFilter';
import { VirtualList } from '../shared/lists/VirtualList';
import { Empty, Loaded } from '../shared/status/Loaded';
import { Note } from '../shared/status/Note';
import { EntryDetail } from './EntryDetail';
import { EntryHead } from './EntryHead';
import { RecordFactHistory } from './FactHistoryList';

interface HistoryPanelProps {
  kind: string;
  subjectRef: string;
  /** Whatever has the name of a deleted record now is another one: nothing is compared with it or restored onto it. */
  deleted?: boolean;
  onRestored?(): void;
}

/** The saves and notes of one record, and one of them opened. */
export function HistoryPanel(props: HistoryPanelProps) {
  const { kind, subjectRef } = props;
  const history = useRequest(() => taleweft.history.listFor({ kind, ref: subjectRef }), [kind, subjectRef]);
  return (
    <Loaded request={history} loadingWords="Reading the History…" failurePrefix="Could not read the History: ">
      {(answer) => <Entries {...props} history={answer} />}
    </Loaded>
  );
}

function Entries({ kind, subjectRef, deleted, onRestored, history }: HistoryPanelProps & { history: RecordHistory }) {
  // `entries` must stay in the order in which they were written, because the entry before the
  // opened one is found by its index. In [a, b, c], opening c gives b as `prev`; opening a asks
  // for index -1 and gives undefined. `EntryList` therefore keeps its newest-first order in a
  // variable of its own.
  const { entries, now: snapshotNow } = history;
  const [opened, setOpened] = useState<RecordSave | null>(null);

  // The list is only hidden meanwhile, so that the way back leads to the same row under the same filter.
  const openedRow = useRef<Element | null>(null);
  // Runs after React has removed `hidden`, since a hidden element can't take the focus. On the
  // first render `opened` is null too, but the ref is still empty, so no focus is taken.
  useEffect(() => {
    if (!opened && openedRow.current instanceof HTMLElement) openedRow.current.focus();
  }, [opened]);
  // The focused element has to be noted before the state changes: the detail's back button takes
  // the focus as soon as it is drawn.
  function open(entry: RecordSave): void {
    openedRow.current = document.activeElement;
    setOpened(entry);
  }

  return (
    <div>
      <div hidden={opened !== null} className="space-y-4">
        <EntryList kind={kind} subjectRef={subjectRef} entries={entries} onOpen={open} />
        <RecordFactHistory kind={kind} subjectRef={subjectRef} />
      </div>
      {opened && (
        <EntryDetail
          kind={kind}
          subjectRef={subjectRef}
          entry={opened}
          prev={entries[entries.indexOf(opened) - 1]}
          snapshotNow={deleted ? null : snapshotNow}
          onBack={() => setOpened(null)}
          onRestored={onRestored}
        />
      )}
    </div>
  );
}

function EntryList({
  kind,
  subjectRef,
  entries,
  onOpen,
}: {
  kind: string;
  subjectRef: string;
  entries: RecordSave[];
  onOpen(entry: RecordSave): void;
}) {
  // Sorted again only when the entries change, not at each key typed into the filter.
  const ordered = useMemo(() => newestFirst(entries), [entries]);
  const { rows, query, box } = useLongListFilter(ordered, FILTER_OVER, (entry) => entryFilterText(kind, entry));
  // No entries at all is a different case from no matches, so the unfiltered list is tested.
  if (entries.length === 0) {
    return (
      <Empty>
        Nothing saved yet. This record has not been saved since History began keeping saves. Its first Save starts its
        History (and, if it was imported, keeps how it was imported first).
      </Empty>
    );
  }
  // The count covers all entries whatever the filter says. The `key` on the list mounts it anew
  // for each query, while the filter box beside it stays and keeps what was typed.
  return (
    <>
      <Note>{entryCountLine(entries)}</Note>
      {box && <ListSearch label="Filter the History" placeholder="Filter by field, source or date…" {...box} />}
      {rows.length === 0 && <Note role="status">{`No entry matches “${query}”.`}</Note>}
      <VirtualList
        key={query}
        label="Saves and notes"
        rows={rows}
        rowKey={({ id }) => id}
        onOpen={onOpen}
        renderRow={(entry) => (
          <>
            <EntryHead kind={kind} subjectRef={subjectRef} entry={entry} />
            <span className="block pt-1 text-sm wrap-anywhere">{fieldsLine(kind, entry.changedFields)}</span>
          </>
        )}
      />
    </>
  );
}
