import { useMemo } from 'react';
import { selectedRefsOfKind } from '../../../../shared/records/briefSelection';
import { LIST_LABEL } from '../../../../shared/records/knowledgeSidebar';
import type { BriefCollected, BriefItem } from '../../../../shared/types/writing/brief';
import { LIST_FIELD } from '../../../stores/recordWrites';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { Tick } from '../../shared/fields/Tick';
import { Fold } from '../../shared/layout/Fold';
import { Toolbar } from '../../shared/layout/Toolbar';
import { RowText } from '../../shared/lists/RowText';
import { useTicks } from '../../shared/lists/useTicks';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Note } from '../../shared/status/Note';

const refOf = ({ ref }: BriefItem): string => ref;

/** What the brief would take of one kind and what it does take, to tick and untick. */
export function CollectedBlock({
  collected,
  isWrittenBefore,
  disabled,
}: {
  collected: BriefCollected;
  /** Then a cast from the roster only means that the bible quotes nothing from those chapters. */
  isWrittenBefore: boolean;
  disabled: boolean;
}) {
  const { kind, derived, final, withheld, derivedFrom } = collected;
  const selection = useWritingStore((store) => store.selection);
  const isInBible = useWritingStore((store) => store[LIST_FIELD[kind]].length > 0);
  const { setSelected, selectMany, clearSelection } = useWritingStore.getState();
  const items = useMemo(
    (): BriefItem[] => [...new Map([...derived, ...final].map((item) => [item.ref, item])).values()],
    [derived, final],
  );
  const ticked = useMemo(() => new Set(selectedRefsOfKind(selection, kind)), [selection, kind]);
  const ticks = useTicks({
    rows: items,
    rowKey: refOf,
    heldBy: [ticked, (refs) => disabled || setSelected(kind, refs)],
  });
  const checked = ticks.rows.length;

  return (
    <Fold title={`${LIST_LABEL[kind]} (${checked} of ${items.length} checked)`}>
      {items.length === 0 && withheld.length === 0 && (
        <Note>
          {isInBible
            ? 'The brief takes none by itself. Check what this piece needs in the Knowledge Base.'
            : 'None in the bible yet.'}
        </Note>
      )}
      {items.length > 0 && (
        <>
          <Toolbar>
            <Button
              small
              disabled={disabled || checked === items.length}
              onClick={() => selectMany(kind, items.map(refOf))}
            >
              Select all
            </Button>
            <Button small disabled={disabled || checked === 0} onClick={() => clearSelection(kind)}>
              Unselect all
            </Button>
          </Toolbar>
          <VirtualList
            label={`${LIST_LABEL[kind]} of this run`}
            look="plain"
            height="short"
            rows={items}
            rowKey={refOf}
            ticks={{ of: ticks, labelOf: ({ label }) => label, isLocked: () => disabled }}
            renderRow={({ label }) => <RowText title={label} />}
          />
        </>
      )}
      {withheld.map(({ ref, label }) => (
        <div key={ref} title="Provisional: Confirm it (on a map's Timeline tab, or on the Timeline page) to carry it">
          <Tick
            disabled
            label={`${label} — provisional: confirm it to carry it`}
            checked={false}
            onChange={() => undefined}
          />
        </div>
      ))}
      {derivedFrom === 'roster' && (
        <Note>
          {isWrittenBefore
            ? 'Nothing here is quoted yet from the chapters before this one in its book'
            : 'Nothing is written before this chapter'}
          , so this is everything in the bible and none of it is checked for you: check what this piece needs.
        </Note>
      )}
    </Fold>
  );
}
