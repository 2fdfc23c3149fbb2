import { X } from 'lucide-react';
import { SECTION_NOUN_PLURAL } from '../../../shared/types/sections/section';
import { IconButton } from '../shared/buttons/Button';
import { Choice } from '../shared/fields/Choice';
import { RowText } from '../shared/lists/RowText';
import { SortableList } from '../shared/lists/SortableList';
import { Empty } from '../shared/status/Loaded';
import type { Slot } from './arrangedBook';

/** The chapters in order: dragged, or moved with the keys. */
export function OrderTab({
  slots,
  onStore,
  onReplace,
  onLeaveOut,
}: {
  slots: Slot[];
  onStore(order: string[]): Promise<boolean>;
  onReplace(chapterId: string, by: string): void;
  /** Absent where every chapter of the book belongs. */
  onLeaveOut?: ((chapterId: string) => void) | undefined;
}) {
  if (slots.length === 0) return <Empty>{`There are no ${SECTION_NOUN_PLURAL.toLowerCase()} here yet.`}</Empty>;
  const chapterIds = new Set(slots.map(({ entry }) => entry.chapterId));
  return (
    <SortableList
      label="Order"
      rows={slots}
      rowKey={({ entry }) => entry.chapterId}
      nameOf={({ entry }) => entry.title}
      onStore={onStore}
      renderRow={({ entry, family, isOutOfBook }, place) => (
        <RowText place={place + 1} title={entry.title} detail={isOutOfBook && 'not in the book itself'}>
          {family.length > 1 && (
            <Choice
              small
              hideLabel
              label={`The variant that stands for “${entry.title}”`}
              value={entry.chapterId}
              options={family.map(({ chapterId, branchReason }) => ({
                value: chapterId,
                label: branchReason === '' ? 'The original' : `Variant — ${branchReason}`,
                disabled: chapterId !== entry.chapterId && chapterIds.has(chapterId),
              }))}
              onChange={(chosen) => onReplace(entry.chapterId, chosen)}
            />
          )}
        </RowText>
      )}
      actions={({ entry: { chapterId, title } }) =>
        onLeaveOut && <IconButton small icon={X} label={`Leave out “${title}”`} onClick={() => onLeaveOut(chapterId)} />
      }
    />
  );
}
