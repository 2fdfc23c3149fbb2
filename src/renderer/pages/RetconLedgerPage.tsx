import { LedgerFilters, narrowingsOf } from '../components/facts/retcons/LedgerFilters';
import { LedgerRow } from '../components/facts/retcons/LedgerRow';
import { useRetconLedger } from '../components/facts/retcons/useRetconLedger';
import { Button } from '../components/shared/buttons/Button';
import { Page } from '../components/shared/layout/Page';
import { Stack } from '../components/shared/layout/Stack';
import { VirtualList } from '../components/shared/lists/VirtualList';
import { Failure } from '../components/shared/status/Failure';
import { Empty } from '../components/shared/status/Loaded';
import { Loading } from '../components/shared/status/Loading';
import { useRequest } from '../hooks/useRequest';

/** Every value that an edit or a text has replaced, or said otherwise, beside the one of today. */
export function RetconLedgerPage() {
  const { filter, ledger, failure, loading, reload, setFilter, loadOlder } = useRetconLedger();
  const authorship = useRequest(() => taleweft.authorship.get(), []).data;
  return (
    <Page
      title="Retcons"
      purpose="Every value the bible used to hold, newest first — what it was, and what stands there now. This is a record, not a control panel: nothing here can be edited or restored."
    >
      <Stack>
        <LedgerFilters filter={filter} ledger={ledger} onChange={setFilter} />
        {loading && !ledger && <Loading words="Reading the archive…" />}
        {!loading && ledger?.rows.length === 0 && (
          <NoRetcons narrowings={narrowingsOf(filter)} onClear={() => setFilter({})} />
        )}
        {ledger && ledger.rows.length > 0 && (
          <VirtualList
            label="Retcons"
            look="tall"
            rows={ledger.rows}
            rowKey={({ recordId }) => recordId}
            renderRow={(row) => <LedgerRow row={row} isOthersWork={authorship?.isOriginalAuthor === false} />}
          />
        )}
        {/* Beneath the rows, where the author is when older ones could not be read. */}
        <Failure sentence={failure && `Could not read the retcon ledger: ${failure}`} onRetry={reload} />
        {ledger?.nextCursor && !failure && (
          // The browser would keep this button in view, and so scroll past all the rows that it has brought.
          <Button className="w-full [overflow-anchor:none]" busy={loading && 'Loading…'} onClick={loadOlder}>
            {`Load older (${(ledger.total - ledger.rows.length).toLocaleString()} remaining)`}
          </Button>
        )}
      </Stack>
    </Page>
  );
}

function NoRetcons({ narrowings, onClear }: { narrowings: string[]; onClear(): void }) {
  if (narrowings.length === 0) {
    return (
      <Empty>
        Nothing has been superseded in this series yet. A record appears here the first time you edit a value the bible
        already held — it is written before the replacement lands, so the original is never lost.
      </Empty>
    );
  }
  return (
    <Empty>
      {`No retcons match ${narrowings.join(' + ')} — `}
      <Button tone="link" onClick={onClear}>
        clear filters
      </Button>
      .
    </Empty>
  );
}
