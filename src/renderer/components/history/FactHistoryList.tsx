/*
 * Tells where the values of a record came from, as a list of changes that unfold in place.
 * `RecordFactHistory` fetches the changes of one record and folds them away, while
 * `FactHistoryList` takes entries from its caller and can be used without that request. Entries
 * are ordered, then filtered, then drawn as rows, each a button that shows a one-line summary
 * until it is opened. Which row is open is decided in the list and not in the row, so at most one
 * is open at a time.
 */
import { useMemo, useState } from 'react';
import { counted } from '../../../shared/common/counted';
import { inQuotes } from '../../../shared/common/inQuotes';
import {
  factActText,
  factEntriesNewestFirst,
  factFilterText,
  factStandingText,
  factSubjectText,
  factWhoText,
} from '../../../shared/history/factHistoryWords';
import { dotted, FILTER_OVER, formatWhen } from '../../../shared/history/historyWords';
import { withLabel } from '../../../shared/history/savedValues';
import type { FactHistoryEntry } from '../../../shared/types/facts/facts';
import { useRequest } from '../../hooks/useRequest';
import { Fold } from '../shared/layout/Fold';
import { Stack } from '../shared/layout/Stack';
import { ListSearch } from '../shared/lists/ListSearch';
import { useLongListFilter } from '../shared/lists/useLongListFilter';
import { VirtualList } from '../shared/lists/VirtualList';
import { Failure } from '../shared/status/Failure';
import { Note } from '../shared/status/Note';
import { Absent, ValueText } from './Value';

/** Every change to the facts of one record, folded away. */
export function RecordFactHistory({ kind, subjectRef }: { kind: string; subjectRef: string }) {
  const { data, failure, reload } = useRequest(
    () => taleweft.history.factEntries({ kind, ref: subjectRef }),
    [kind, subjectRef],
  );
  // While the answer is awaited nothing is drawn at all, not even the fold. An answer with no
  // changes does get its fold, counted as 0, with the list's own note inside.
  if (failure) return <Failure sentence={`Could not read where its values came from: ${failure}`} onRetry={reload} />;
  if (!data) return null;
  return (
    <Fold title={`Where its values came from: ${counted(data.length, 'change')} recorded`}>
      <FactHistoryList entries={data} kind={kind} selfName={subjectRef} />
    </Fold>
  );
}

/** Changes to facts, newest first. `kind` and `selfName` are those of the record that the list belongs to. */
export function FactHistoryList({
  entries,
  kind,
  selfName,
  showSubject = true,
}: {
  entries: FactHistoryEntry[];
  kind: string;
  selfName: string;
  /**
   * Turning this off hides the subject in the rows only; the filter text is still built with
   * `kind` and `selfName`.
   */
  showSubject?: boolean;
}) {
  const ordered = useMemo(() => factEntriesNewestFirst(entries), [entries]);
  // The entries aren't narrowed to the record here: `kind` and `selfName` only shape the words
  // that are searched and shown. The caller must pass the entries that belong in the list.
  const { rows, query, box } = useLongListFilter(ordered, FILTER_OVER, (row) => factFilterText(row, kind, selfName));
  // Holds an id and not a position, so the same entry stays open when the filter moves it. It also
  // lives outside `VirtualList`, whose `key` is the query and which is therefore mounted anew as
  // the user types. With `a` open, a click on `b` sets `b` and so closes `a`; a second click on
  // `b` sets null.
  const [openId, setOpenId] = useState<string | null>(null);
  // Tests `entries` and not `rows`, so that a filter without matches gets its own message below.
  // It has to stand after the hooks, which must run even for an empty list.
  if (entries.length === 0) return <Note>No change to where its values came from has been recorded yet.</Note>;
  return (
    <Stack>
      {box && <ListSearch label="Filter the changes" placeholder="Filter by value, act, who or date…" {...box} />}
      {rows.length === 0 && <Note role="status">{`No entry matches “${query}”.`}</Note>}
      <VirtualList
        key={query}
        label="Changes"
        look="bare"
        rows={rows}
        rowKey={({ id }) => id}
        renderRow={(entry) => (
          <FactEntry
            entry={entry}
            subject={showSubject ? factSubjectText(entry, kind, selfName) : null}
            open={entry.id === openId}
            onToggle={() => setOpenId(entry.id === openId ? null : entry.id)}
          />
        )}
      />
    </Stack>
  );
}

function FactEntry({
  entry,
  subject,
  open,
  onToggle,
}: {
  entry: FactHistoryEntry;
  subject: string | null;
  open: boolean;
  onToggle(): void;
}) {
  // The details are a sibling of the button and not inside it, so a click on a passage doesn't
  // close the entry. The summary line is dropped while open, because the details begin with the
  // same value in full.
  return (
    <div className="border-b border-border">
      <button
        type="button"
        aria-expanded={open}
        onClick={onToggle}
        className="block w-full px-2 py-1.5 text-left -outline-offset-2 hover:bg-border/40"
      >
        <span className="flex flex-wrap items-baseline gap-x-3 text-sm wrap-anywhere">
          {subject && <strong className="font-semibold text-text-strong">{subject}</strong>}
          <span>{factActText(entry)}</span>
          <span className="text-muted">{factWhoText(entry)}</span>
          <span className="text-muted tabular-nums">{formatWhen(entry.at)}</span>
        </span>
        {!open && (
          <span className="block truncate font-serif">{withLabel(entry.field, entry.value) || <Absent />}</span>
        )}
      </button>
      {open && <FactAsItStood entry={entry} />}
    </div>
  );
}

function FactAsItStood({ entry }: { entry: FactHistoryEntry }) {
  // These come from the entry itself, so they tell what was recorded with that change and not how
  // the fact stands today. A citation without a quote is still listed, by its locator, so that it
  // doesn't pass for “No passage.”
  const { field, value, origin, confidence, reasoning, citations } = entry;
  return (
    <div className="mx-2 mt-1 mb-3 space-y-1.5 border-l-2 border-border pl-3">
      <ValueText text={withLabel(field, value)} />
      <Note>{dotted(factStandingText(entry), origin, confidence)}</Note>
      {reasoning && <Note tone="plain">{`Reasoning: ${reasoning}`}</Note>}
      {citations.length === 0 && <Absent>No passage.</Absent>}
      {citations.map(({ quote, locator }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a passage of the past has no id, and never moves
        <p key={at} className="font-serif text-sm wrap-anywhere">
          {quote ? inQuotes(quote) : <Absent>{`a passage with no quote (${locator})`}</Absent>}
        </p>
      ))}
    </div>
  );
}
