import { counted } from '../../../../shared/common/counted';
import type { AppCensus } from '../../../../shared/types/upkeep/storage';
import { mb } from '../../../../shared/upkeep/sizes';
import { useRequest } from '../../../hooks/useRequest';
import { useSeriesStore } from '../../../stores/seriesStore';
import { Section } from '../../shared/layout/Section';
import { Loaded } from '../../shared/status/Loaded';
import { GrowthCard } from './GrowthCard';
import { PruneCard } from './PruneCard';
import { SeriesStorageCard } from './SeriesStorageCard';

const totalsOf = ({ totalBytes, seriesTotal, registryBytes, logBytes, logFileCount }: AppCensus): string =>
  `${mb(totalBytes)} in all: ${mb(seriesTotal)} in your series, ${mb(registryBytes)} in settings and ${mb(logBytes)} in ${counted(logFileCount, 'log file')}.`;

export function StorageSection() {
  const seriesId = useSeriesStore(({ activeSeries }) => activeSeries?.id ?? null);
  // A series may be imported, renamed or deleted while this page is open.
  const shelf = useSeriesStore(({ series }) => series.map(({ id, name }) => id + name).join());
  const census = useRequest(() => taleweft.storage.census(), [], [shelf]);
  return (
    <Section title="Storage" note={census.data && totalsOf(census.data)}>
      <Loaded request={census}>
        {({ series }) =>
          series.map((one) => <SeriesStorageCard key={one.seriesId} census={one} onChanged={census.reload} />)
        }
      </Loaded>
      <PruneCard seriesId={seriesId} onPruned={census.reload} />
      {/* The census takes the day's sample, which the card has to see. */}
      {(census.data || census.failure) && <GrowthCard hasSeries={seriesId !== null} />}
    </Section>
  );
}
