import { type ReactNode, useMemo, useState } from 'react';
import { groupGatherByKind, keyOf, matchesGatherQuery, sortGather } from '../../../../shared/audits/gather';
import type { EventAnnotation, GatherItem, GatherKind } from '../../../../shared/types/audits/gather';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { IconButton } from '../../shared/buttons/Button';
import { Caption } from '../../shared/layout/Caption';
import { Fold } from '../../shared/layout/Fold';
import { Stack } from '../../shared/layout/Stack';
import { ListSearch } from '../../shared/lists/ListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Badge } from '../../shared/status/Chip';
import { Note } from '../../shared/status/Note';

const KIND_LABEL: Record<GatherKind, string> = {
  character_secret: 'secret',
  character_thread: 'thread',
  location_lore: 'lore',
  prop_function: 'function',
  prop_symbolism: 'symbol',
  reference_note: 'reference',
  series_bible: 'bible',
  story_arc: 'arc',
  setup_payoff: 'setup',
};

interface Props {
  selected: StoryEvent | null;
  catalog: readonly GatherItem[];
  /** Of all events. */
  attachments: readonly EventAnnotation[];
  onAttach(pin: EventAnnotation): void;
  onDetach(pin: EventAnnotation): void;
}

/** Pins backstory and worldbuilding of the bible to the selected event. */
export function GatherPanel({ selected, catalog, attachments, onAttach, onDetach }: Props) {
  const [query, setQuery] = useState('');
  const lists = useMemo(() => selected && sortGather(selected, catalog, attachments), [selected, catalog, attachments]);
  const heading = <h2 className="font-semibold text-text-strong">Gather backstory</h2>;
  if (!selected || !lists) {
    return (
      <Stack>
        {heading}
        <Note>{'Select an event to gather backstory & worldbuilding onto it.'}</Note>
      </Stack>
    );
  }

  const { attached, suggested, browse } = lists;
  const matches = browse.filter((item) => matchesGatherQuery(item, query));
  const attach = ({ kind, ref }: GatherItem) => onAttach({ eventId: selected.id, kind, ref });
  return (
    <div className="space-y-4">
      <div>
        {heading}
        <p title={selected.title} className="truncate text-sm text-muted">{`For: ${selected.title}`}</p>
      </div>
      <Stack>
        <Caption>{`Attached (${attached.length})`}</Caption>
        {attached.length === 0 && <Note>Nothing pinned to this event yet.</Note>}
        {attached.length > 0 && <AttachedRows attached={attached} onDetach={onDetach} />}
      </Stack>
      {suggested.length > 0 && (
        <Stack>
          <Caption>{`Suggested (${suggested.length})`}</Caption>
          <Note>Names a participant of this event.</Note>
          <PickRows label="Suggested" items={suggested} onAttach={attach} />
        </Stack>
      )}
      <Stack>
        <Caption>{`Browse all (${matches.length}${matches.length === browse.length ? '' : ` of ${browse.length}`})`}</Caption>
        {catalog.length === 0 && <Note>No worldbuilding in the bible yet.</Note>}
        {catalog.length > 0 && browse.length === 0 && (
          <Note>Everything available is already attached or suggested.</Note>
        )}
        {browse.length > 0 && (
          <ListSearch
            label="Search the backstory"
            placeholder="Search names and text…"
            value={query}
            onChange={setQuery}
            summary={matches.length === 0 ? `Nothing matches “${query.trim()}”.` : null}
            tone="empty"
          />
        )}
        {groupGatherByKind(matches).map(({ kind, items, count }) => (
          <Fold key={kind} title={KIND_LABEL[kind]} count={`(${count})`} flush>
            <PickRows label={KIND_LABEL[kind]} items={items} onAttach={attach} />
          </Fold>
        ))}
      </Stack>
    </div>
  );
}

const KindBadge = ({ kind }: { kind: GatherKind }) => <Badge>{KIND_LABEL[kind]}</Badge>;

const ItemText = ({ kind, label, snippet }: { kind: GatherKind; label: ReactNode; snippet?: string | undefined }) => (
  <div className="space-y-0.5 py-1 text-sm wrap-anywhere">
    <p>
      <KindBadge kind={kind} /> <span className="ml-1 font-serif text-text-strong">{label}</span>
    </p>
    {snippet && <p className="text-muted">{snippet}</p>}
  </div>
);

const PickRows = (props: { label: string; items: GatherItem[]; onAttach(item: GatherItem): void }) => (
  <VirtualList
    label={props.label}
    look="lines"
    rows={props.items}
    rowKey={(item) => keyOf(item)}
    renderRow={(item) => <ItemText kind={item.kind} label={item.label} snippet={item.snippet} />}
    actions={(item) => <IconButton small icon="+" label="Pin to this event" onClick={() => props.onAttach(item)} />}
  />
);

const AttachedRows = (props: Pick<Props, 'onDetach'> & Pick<ReturnType<typeof sortGather>, 'attached'>) => (
  <VirtualList
    label="Attached"
    look="lines"
    rows={props.attached}
    rowKey={({ pin }) => keyOf(pin)}
    renderRow={({ pin, item }) => (
      <ItemText
        kind={pin.kind}
        label={item?.label ?? <span className="text-warning-text">{`${pin.ref} (unavailable)`}</span>}
        snippet={item?.snippet}
      />
    )}
    actions={({ pin }) => (
      <IconButton small icon="✕" label="Unpin from this event" onClick={() => props.onDetach(pin)} />
    )}
  />
);
