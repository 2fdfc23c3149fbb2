import { parseStoredTime } from '../../../../shared/common/storedTime';
import type { MaintenanceResult, SeriesCensus } from '../../../../shared/types/upkeep/storage';
import { mb } from '../../../../shared/upkeep/sizes';
import { useAction } from '../../../hooks/useAction';
import { useFileWork, workOnFile } from '../../../stores/fileWork';
import { Button } from '../../shared/buttons/Button';
import { Card } from '../../shared/layout/Card';
import { Fold } from '../../shared/layout/Fold';
import { Stack } from '../../shared/layout/Stack';
import { Toolbar } from '../../shared/layout/Toolbar';
import { Failure } from '../../shared/status/Failure';
import { Note } from '../../shared/status/Note';
import { ResultLine } from '../../shared/status/ResultLine';
import { ClassTable } from './ClassTable';
import { StrayFiles } from './StrayFiles';

function smallFacts({ walBytes, mediaBytes, unaccountedBytes, pruneCount, lastPrunedAt }: SeriesCensus): string {
  const lastTime = lastPrunedAt ? parseStoredTime(lastPrunedAt).toLocaleString() : 'unknown';
  const facts = [
    walBytes > 0 && `Waiting to be written: ${mb(walBytes)}`,
    mediaBytes > 0 && `Pictures: ${mb(mediaBytes)}`,
    unaccountedBytes !== 0 && `Unaccounted: ${mb(Math.abs(unaccountedBytes))}`,
    pruneCount > 0 ? `Pruned ${pruneCount}× (last ${lastTime})` : 'Never tidied by policy',
  ];
  return facts.filter(Boolean).join(' · ');
}

function outcomeOf({ detail, rowCountMismatches }: MaintenanceResult): string {
  const mismatches = rowCountMismatches.map(({ table, before, after }) => `${table} ${before}→${after}`);
  return mismatches.length > 0 ? `${detail} (${mismatches.join(', ')})` : detail;
}

/** What one series takes on the disk, what each part would cost to lose, and the ways to win space without a loss. */
export function SeriesStorageCard({ census, onChanged }: { census: SeriesCensus; onChanged(): void }) {
  const { seriesId, exists, error, walBytes, classes, unclassified, strayFiles } = census;
  const outcome = useFileWork(({ outcomes }) => outcomes[seriesId]);
  const { run, busy } = useAction(async (reclaim: (id: string) => Promise<MaintenanceResult>) => {
    await workOnFile(census, reclaim);
    onChanged();
  });
  const freeBytes = classes.find(({ cls }) => cls === 'free')?.bytes ?? 0;
  const strayPaths = strayFiles.map(({ path }) => path);

  return (
    <Card
      title={<span className="font-serif">{census.name}</span>}
      actions={<span className="tabular-nums">{mb(census.totalBytes)}</span>}
    >
      <Stack>
        {!exists && (
          <Note tone="warning">
            This series has no database file on disk — nothing here can be measured or reclaimed.
          </Note>
        )}
        {error && <Note tone="danger">{error}</Note>}
        {exists && !census.classesAvailable && <Note tone="warning">{census.classesUnavailableReason}</Note>}
        {census.classesAvailable && <ClassTable name={census.name} classes={classes} />}
        <Note>{smallFacts(census)}</Note>
        {unclassified.length > 0 && (
          <Fold title="Other tables" count={unclassified.length}>
            <Note>Counted under the story bible, unrecognised by this version: {unclassified.join(', ')}</Note>
          </Fold>
        )}
      </Stack>
      {strayFiles.length > 0 && (
        <StrayFiles
          files={strayFiles}
          disabled={busy}
          onRemove={() => run((id) => taleweft.storage.removeStrays(id, strayPaths))}
        />
      )}
      <Stack>
        {exists && (
          <Toolbar>
            <Button busy={busy && 'Working…'} onClick={() => run(taleweft.storage.compact)}>
              {freeBytes > 0 ? `Compact (recovers about ${mb(freeBytes)})` : 'Compact'}
            </Button>
            <Button disabled={busy || walBytes === 0} onClick={() => run(taleweft.storage.checkpoint)}>
              Finish writing ({mb(walBytes)})
            </Button>
            <Button disabled={busy} onClick={() => run(taleweft.storage.reindex)}>
              Tidy search index
            </Button>
          </Toolbar>
        )}
        {outcome && 'detail' in outcome && <ResultLine ok={outcome.rowCountsMatch}>{outcomeOf(outcome)}</ResultLine>}
        <Failure sentence={outcome && 'failure' in outcome ? outcome.failure : null} />
      </Stack>
    </Card>
  );
}
