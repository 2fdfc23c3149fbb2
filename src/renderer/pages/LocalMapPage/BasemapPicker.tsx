import { useState } from 'react';
import { inNameOrder } from '../../../shared/common/collator';
import type { BasemapSummary } from '../../../shared/types/map/frames';
import type { MapFrame } from '../../../shared/types/map/map';
import { GazetteerSourcesPanel } from '../../components/map/frames/GazetteerSourcesPanel';
import { Button } from '../../components/shared/buttons/Button';
import { Modal } from '../../components/shared/dialogs/Modal';
import { Fold } from '../../components/shared/layout/Fold';
import { Stack } from '../../components/shared/layout/Stack';
import { ListSearch } from '../../components/shared/lists/ListSearch';
import { useListSearch } from '../../components/shared/lists/useListSearch';
import { VirtualList } from '../../components/shared/lists/VirtualList';
import { Failure } from '../../components/shared/status/Failure';
import { Note } from '../../components/shared/status/Note';
import { useAction } from '../../hooks/useAction';
import { useRequest } from '../../hooks/useRequest';

interface BasemapEntry {
  /** Also the id that its frame has once it is built. */
  key: string;
  name: string;
  /** What kind of water it is. */
  label?: string;
  vertexCount: number;
  build(): Promise<BasemapSummary>;
}

const NO_ENTRIES: BasemapEntry[] = [];
const BASEMAP_NOUN = { one: 'outline', many: 'outlines' };

async function readEntries(): Promise<BasemapEntry[]> {
  const [countries, waters] = await Promise.all([taleweft.basemap.listCountries(), taleweft.basemap.listMarine()]);
  const entries: BasemapEntry[] = [
    ...countries.map(({ code, name, vertexCount }) => {
      return { key: `country:${code}`, name, vertexCount, build: () => taleweft.basemap.createCountry(code) };
    }),
    ...waters.map(({ id, name, vertexCount, waterKind: label }) => {
      return { key: `marine:${id}`, name, vertexCount, label, build: () => taleweft.basemap.createMarine(id) };
    }),
  ];
  return entries.sort((one, other) => inNameOrder(one.name, other.name));
}

/** Builds a frame from the outline of a real country or sea. */
export function BasemapPicker({
  frames,
  onBuilt,
  onClose,
}: {
  frames: readonly MapFrame[];
  onBuilt(summary: BasemapSummary): void;
  onClose(): void;
}) {
  const entries = useRequest(readEntries, []);
  const search = useListSearch(entries.data ?? NO_ENTRIES, ({ name, label }) => [name, label], BASEMAP_NOUN);
  const [chosenKey, setChosenKey] = useState<string | null>(null);
  const building = useAction(async (entry: BasemapEntry) => {
    setChosenKey(entry.key);
    onBuilt(await entry.build());
  });
  const close = () => building.busy || onClose();

  const renderRow = ({ key, name, label, vertexCount }: BasemapEntry) => (
    <span
      className={`flex grow items-baseline justify-between gap-3 text-sm text-muted ${building.busy ? 'opacity-60' : ''}`}
    >
      <span>
        <span className="font-serif text-base text-text-strong">{name}</span>
        {label && ` · ${label}`}
        {frames.some(({ id }) => id === key) && ' · on the map'}
      </span>
      <span className="shrink-0 tabular-nums">
        {building.busy && key === chosenKey ? 'building…' : `${vertexCount.toLocaleString()} pts`}
      </span>
    </span>
  );

  return (
    <Modal
      open
      tall
      width="medium"
      marksTyping={false}
      onClose={close}
      title="New basemap"
      description="An outline of the real world. Your places that lie inside it are put on it."
      failure={building.failure}
      actions={
        <Button disabled={building.busy} onClick={close}>
          Close
        </Button>
      }
    >
      <Stack>
        <ListSearch
          label="Search basemaps"
          placeholder="Search by name…"
          {...search.box}
          summary={entries.loading ? null : search.box.summary}
        />
        <Failure sentence={entries.failure} onRetry={entries.reload} />
        {entries.loading && <Note role="status">Reading the outlines…</Note>}
        <VirtualList
          key={search.query}
          label="Outlines"
          height="tall"
          rows={search.rows}
          rowKey={({ key }) => key}
          renderRow={renderRow}
          onOpen={(entry) => void building.run(entry)}
        />
        <Fold flush title="Sources and place-name lists">
          <Sources />
        </Fold>
      </Stack>
    </Modal>
  );
}

function Sources() {
  const { gazetteer } = taleweft;
  const { data, failure, reload } = useRequest(
    () => Promise.all([gazetteer.listSources(), gazetteer.countEntries()]),
    [],
  );
  if (failure) return <Failure sentence={failure} onRetry={reload} />;
  return (
    <GazetteerSourcesPanel
      sources={data?.[0] ?? null}
      totalEntries={data?.[1] ?? null}
      onPickFile={() => gazetteer.pickFile()}
      onImport={(form) => gazetteer.import(form).finally(reload)}
      onDelete={(sourceId) => gazetteer.deleteSource(sourceId).finally(reload)}
    />
  );
}
