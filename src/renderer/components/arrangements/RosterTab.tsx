import { NOT_IN_ARRANGEMENT_LABEL } from '../../../shared/types/sections/arrangement';
import { type RosterEntry, SECTION_NOUN_PLURAL, sectionOriginLabel } from '../../../shared/types/sections/section';
import { Button } from '../shared/buttons/Button';
import { RowText } from '../shared/lists/RowText';
import { VirtualList } from '../shared/lists/VirtualList';
import { Empty } from '../shared/status/Loaded';

const nouns = SECTION_NOUN_PLURAL.toLowerCase();

function detailOf({ branchReason, origin, position }: RosterEntry): string {
  const source = branchReason === '' ? sectionOriginLabel(origin) : `variant — ${branchReason}`;
  return position === null ? `${source} · ${NOT_IN_ARRANGEMENT_LABEL}` : source;
}

/** Every chapter and variant of the book, in an order that no arrangement moves, with its place in this one. */
export function RosterTab({
  roster,
  addable,
  onAdd,
}: {
  roster: RosterEntry[];
  addable: Set<string>;
  onAdd(chapterId: string): void;
}) {
  if (roster.length === 0) return <Empty>{`There are no ${nouns} here yet.`}</Empty>;
  return (
    <VirtualList
      label={`All ${nouns}`}
      rows={roster}
      rowKey={({ chapterId }) => chapterId}
      renderRow={(entry) => (
        <RowText
          place={entry.position ?? '—'}
          depth={entry.depth}
          title={entry.title}
          detail={detailOf(entry)}
          muted={entry.position === null}
        />
      )}
      actions={({ chapterId }) =>
        addable.has(chapterId) && (
          <Button small onClick={() => onAdd(chapterId)}>
            Add
          </Button>
        )
      }
    />
  );
}
