/*
 * Shows the settings of scenes that need a place: a count, a search, a batch mode, the outcome of
 * the last write and the list of rows, with the dismissed settings folded below. `Settings` holds
 * what must outlive a row, a `RowState` per ref, and gives each row its entry together with a
 * callback that merges changes into it. The search feeds both the list and `useRefSelection`, so
 * ticks are limited to what it leaves visible. A new `focusRef` runs `arriveAt`, which empties the
 * search, opens that row's creation form and remakes the list.
 */
import { useEffect, useEffectEvent, useState } from 'react';
import { counted } from '../../../../../shared/common/counted';
import type { ListNoun } from '../../../../../shared/common/listSearch';
import { isSelectable } from '../../../../../shared/map/places/refBatch';
import type { BatchLinkResult, LocationLinkCandidate, RefDismissal } from '../../../../../shared/types/map/places';
import { PanelSection } from '../../../audits/frame/AuditFrame';
import { Button } from '../../../shared/buttons/Button';
import { Fold } from '../../../shared/layout/Fold';
import { Stack } from '../../../shared/layout/Stack';
import { ListSearch } from '../../../shared/lists/ListSearch';
import { useListSearch } from '../../../shared/lists/useListSearch';
import { Callout } from '../../../shared/status/Callout';
import { Loading } from '../../../shared/status/Loading';
import { Note } from '../../../shared/status/Note';
import { PanelList } from '../PanelList';
import { BatchBox, type BatchProps } from './BatchBox';
import { type LinkActions, LinkRow, type RowState } from './LinkRow';
import { useRefSelection } from './useRefSelection';

const SETTING_NOUN: ListNoun = { one: 'setting', many: 'settings' };

/** What the last creation or batch came to. */
export type LinkOutcome = BatchLinkResult & { reason: string | null };

interface PanelProps extends LinkActions, BatchProps {
  rows: readonly LocationLinkCandidate[];
  /**
   * Null and an empty list come to the same here: the fold is not drawn.
   */
  dismissed: readonly RefDismissal[] | null;
  lastResult: LinkOutcome | null;
  /** The setting that the tray sent the author to. A new `nonce` sends her there once more. */
  focusRef: { ref: string; nonce: number } | null;
  onRestore(ref: string): void;
  /**
   * Gets the full list of ticked refs whenever the selection changes, and once on mount with an
   * empty list.
   */
  onSelectionChange(refs: string[]): void;
  /** How many rows of the Movers list one setting strands. */
  onRowCost(ref: string): Promise<number>;
}

/** The settings of scenes that match no place, each to be connected to one, made into one, or set aside. */
export const SceneLinkPanel = ({ rows, ...props }: Omit<PanelProps, 'rows'> & { rows: PanelProps['rows'] | null }) =>
  rows ? <Settings rows={rows} {...props} /> : <Loading />;

/**
 * Counts all rows, whatever the search hides. With 12 rows of which 9 can be ticked it reads "9
 * unconnected · 3 connected". The test for no rows and no places has to come first, since the
 * second test would also be true then.
 */
function censusOf({ rows, places }: PanelProps): string {
  if (rows.length + places.length === 0) return 'No scene of yours names a location yet.';
  if (rows.length === 0) return 'Every location your scenes name is already a place on this map.';
  const unconnected = rows.filter(isSelectable).length;
  return `${unconnected} unconnected · ${rows.length - unconnected} connected. Busiest first — the text you wrote is kept exactly as it is.`;
}

function Settings(props: PanelProps) {
  const { rows, places, editing, error, lastResult, focusRef } = props;
  // Only the setting's own words are searched, not the names of its suggested places.
  const search = useListSearch(rows, ({ ref }) => [ref], SETTING_NOUN);
  const ticks = useRefSelection(search.rows, props.onSelectionChange);
  const [isSelecting, setSelecting] = useState(false);
  // Derived on each render, so leaving edit mode or running out of rows ends batch mode without an
  // effect. `isSelecting` keeps its value meanwhile, which is why the button toggles `batchMode`
  // and not the flag.
  const batchMode = isSelecting && editing && rows.length > 0;
  // Keyed by ref, so an entry stays with its setting when a search or a new order moves the row. A
  // ref without an entry counts as an empty state.
  const [rowStates, setRowStates] = useState<ReadonlyMap<string, RowState>>(new Map());
  // Merges into the latest state and not the one of this render, because a row cost arrives later
  // and must not undo what the author did in between. `{ creating: true }` followed by `{ rowCost:
  // 4 }` leaves both set.
  const changeRow = (ref: string, change: RowState): void =>
    setRowStates((states) => new Map(states).set(ref, { ...states.get(ref), ...change }));

  // Ticks are cleared on the way in as well as on the way out, so a batch starts from nothing.
  function setBatchMode(on: boolean): void {
    setSelecting(on);
    ticks.clear();
  }

  // As the list's key it makes the list anew, which then scrolls to its chosen row with the form already open.
  const [arrival, setArrival] = useState<number | null>(null);
  // An effect event sees the current props without making them dependencies of the effect below; a
  // new `onRowCost` function would otherwise count as another arrival. The search is emptied
  // because it could be hiding the very row the author was sent to.
  const arriveAt = useEffectEvent((ref: string, nonce: number) => {
    search.box.onChange('');
    changeRow(ref, { creating: true });
    setArrival(nonce);
    // The form opens without waiting for the count. A failure resets `rowCost`, so that a number
    // from an earlier visit does not stand as if it were current.
    props.onRowCost(ref).then(
      (rowCost) => changeRow(ref, { rowCost }),
      () => changeRow(ref, { rowCost: undefined }),
    );
  });
  // Taken apart into two plain values, which the effect compares by value. A new object with the
  // same ref and nonce does nothing, while the same ref with nonce 2 after nonce 1 arrives again.
  const { ref: focusedRef, nonce } = focusRef ?? {};
  useEffect(() => {
    if (focusedRef !== undefined && nonce !== undefined) arriveAt(focusedRef, nonce);
  }, [focusedRef, nonce]);

  return (
    <PanelSection title="Scenes needing a place">
      <Note>{censusOf(props)}</Note>
      {rows.length > 0 && (
        <Stack>
          {!editing && (
            <Note>
              <em>Turn on Edit mode to connect these.</em>
            </Note>
          )}
          <ListSearch label="Search scene settings" placeholder="search these settings…" {...search.box} />
          {editing && (
            <Button small onClick={() => setBatchMode(!batchMode)}>
              {batchMode ? 'Done selecting' : 'Select several'}
            </Button>
          )}
          {batchMode && <BatchBox {...props} ticks={ticks} />}
        </Stack>
      )}
      {lastResult && <LastResult {...lastResult} />}
      {error && (
        <Callout role="alert" tone="warning">
          {error}
        </Callout>
      )}
      {rows.length > 0 && places.length === 0 && (
        <Callout>
          There are no places to connect to yet. Derive the map first — it turns the locations in your story bible into
          places, as a best guess you can then correct. It needs an AI; without one, switch on Edit mode and click the
          globe where a place lies.
        </Callout>
      )}
      <PanelList
        key={arrival}
        label="Scene settings"
        look="tall"
        rowRem={10}
        rows={search.rows}
        rowKey={({ ref }) => ref}
        chosen={focusedRef}
        followsChosen
        ticks={
          batchMode
            ? { of: ticks, labelOf: ({ ref }) => `Select “${ref}”`, isLocked: (row) => !isSelectable(row) }
            : undefined
        }
        renderRow={(row) => (
          <LinkRow
            {...props}
            {...{ row, batchMode }}
            ticked={ticks.selected}
            focused={row.ref === focusedRef}
            state={rowStates.get(row.ref) ?? {}}
            onChange={(change) => changeRow(row.ref, change)}
          />
        )}
      />
      <SetAside {...props} />
    </PanelSection>
  );
}

/**
 * The three parts are independent of one another. A batch that connects 3 settings and refuses 1
 * shows the success line and one warning with the refused words and their reason.
 */
const LastResult = ({ linked, refused, strandedCleared, reason }: LinkOutcome) => (
  <Stack role="status">
    {linked.length > 0 && (
      <Note tone="success">{`Connected ${counted(linked.length, 'sentence')} · cleared ${counted(strandedCleared, 'row')}`}</Note>
    )}
    {reason && <Note tone="warning">{reason}</Note>}
    {refused.map((refusal) => (
      <Note key={refusal.ref} tone="warning">{`“${refusal.ref}” — ${refusal.reason}`}</Note>
    ))}
  </Stack>
);

/**
 * The dismissed settings stay readable outside edit mode; only "Put back" needs it. The panel's
 * search does not touch this list.
 */
function SetAside({ dismissed, editing, busy, onRestore }: PanelProps) {
  // Covers null and the empty list alike.
  if (!dismissed?.length) return null;
  return (
    <Fold flush title={`Not relevant — ${counted(dismissed.length, 'setting')} you have set aside`}>
      <Note>
        Nothing here was deleted. Each scene still has its setting; these simply stopped asking to be put on the map.
      </Note>
      <PanelList
        label="Settings set aside"
        rows={dismissed}
        rowKey={({ ref }) => ref}
        renderRow={({ ref, reason }) => (
          <p className="font-serif wrap-anywhere">{reason ? `${ref} — ${reason}` : ref}</p>
        )}
        actions={({ ref }) =>
          editing && (
            <Button small disabled={busy} onClick={() => onRestore(ref)}>
              Put back
            </Button>
          )
        }
      />
    </Fold>
  );
}
