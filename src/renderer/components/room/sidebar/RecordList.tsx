import { Copy, Eye, type LucideIcon, Pencil, Trash2 } from 'lucide-react';
import { type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react';
import {
  LIST_LABEL,
  LIST_SEARCH_TEXT,
  type ListedRecords,
  type ListKind,
} from '../../../../shared/records/knowledgeSidebar';
import type { CharacterRecord } from '../../../../shared/types/records/character';
import type { KnowledgeDraft } from '../../../../shared/types/records/records';
import { useWritingStore } from '../../../stores/writingStore';
import { Button } from '../../shared/buttons/Button';
import { RowText } from '../../shared/lists/RowText';
import { useTicks } from '../../shared/lists/useTicks';
import { VirtualList, type VirtualListProps } from '../../shared/lists/VirtualList';
import { Badge } from '../../shared/status/Chip';
import { Note } from '../../shared/status/Note';
import type { RoomActions } from '../roomActions';
import { CharacterCard, CharacterDetails } from './CharacterCard';
import { LIST_ROWS } from './listRows';
import { WhenInSight } from './WhenInSight';

/** A longer list scrolls in a box of its own, so that the lists below it stay within reach. */
const MOST_ROWS_UNBOXED = 20;
/** With a detail of two lines. */
const ROW_REM = 4.75;
const ROWS_IN_BOX = 7;

/** About how tall the list of so many records is at first. */
export const listRem = (rows: number): number => ROW_REM * Math.min(rows, ROWS_IN_BOX);

interface ListProps<Kind extends ListKind> {
  kind: Kind;
  rows: readonly ListedRecords[Kind][];
  /** The search that keeps these rows. */
  query: string;
  actions: RoomActions;
}

/** The rows of one list that the search keeps. A row opens its editor; a character's unfolds instead. */
export function RecordList({ topRem, ...list }: ListProps<ListKind> & { topRem: number }) {
  // One letter of a search opens all lists at once, and most of them lie below the window's edge.
  return (
    <WhenInSight rem={listRem(list.rows.length)} topRem={topRem}>
      <ListOfKind {...list} />
    </WhenInSight>
  );
}

function ListOfKind({ kind, rows, ...props }: ListProps<ListKind>) {
  if (kind === 'character') return <CharacterList kind={kind} rows={rows as CharacterRecord[]} {...props} />;
  if (kind === 'draft') return <DraftList kind={kind} rows={rows as KnowledgeDraft[]} {...props} />;
  return <TickedList<ListKind> kind={kind} rows={rows} {...props} />;
}

function CharacterList(list: ListProps<'character'>) {
  const { openEditor, askToDelete } = list.actions;
  const [unfolded, setUnfolded] = useState<readonly string[]>([]);
  const toggle = ({ name }: CharacterRecord): void =>
    setUnfolded(unfolded.includes(name) ? unfolded.filter((other) => other !== name) : [...unfolded, name]);
  return (
    <TickedList
      {...list}
      ownProps={{
        onOpen: toggle,
        renderRow: (record) => <CharacterCard character={record} expanded={unfolded.includes(record.name)} />,
        details: (record) => unfolded.includes(record.name) && <CharacterDetails character={record} />,
        actions: (record) => (
          <>
            <RowButton icon={Pencil} label="Edit" onClick={() => openEditor({ kind: 'character', record })} />
            <RowButton
              icon={Copy}
              label="New variant of this character"
              onClick={() => openEditor({ kind: 'character', record, tab: 'variants' })}
            />
            <RowButton icon={Trash2} label="Delete" onClick={() => askToDelete('character', record.name)} />
          </>
        ),
      }}
    />
  );
}

function DraftList(list: ListProps<'draft'>) {
  const { openEditor, askToDelete } = list.actions;
  return (
    <TickedList
      {...list}
      ownProps={{
        renderRow: ({ filename, version, stage }) => (
          <RowText
            title={filename}
            detail={
              <>
                {`v${version} `}
                {stage && <Badge>{stage}</Badge>}
              </>
            }
          />
        ),
        actions: ({ filename }) => (
          <>
            <RowButton icon={Eye} label="View" onClick={() => openEditor({ kind: 'draft', name: filename })} />
            <RowButton icon={Trash2} label="Delete" onClick={() => askToDelete('draft', filename)} />
          </>
        ),
      }}
    />
  );
}

/**
 * The `key` of a list in `frame`, for another search to begin at its top. One that hasn't been scrolled stays: its rows
 * needn't be drawn anew for each letter.
 */
function useTopOfSearch(frame: RefObject<HTMLElement | null>, query: string): number {
  const [starts, setStarts] = useState(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another search begins anew
  useLayoutEffect(() => {
    if (frame.current?.lastElementChild?.scrollTop) setStarts((count) => count + 1);
  }, [query]);
  return starts;
}

/** `ownProps` say what a list does in another way than the others. */
function TickedList<Kind extends ListKind>({
  kind,
  rows,
  query,
  actions: { openEditor, askToDelete },
  ownProps,
}: ListProps<Kind> & { ownProps?: Partial<VirtualListProps<ListedRecords[Kind]>> }) {
  const { refOf, empty, editorOf, deletes } = LIST_ROWS[kind];
  const selection = useWritingStore((store) => store.selection);
  const { setSelected, selectMany, clearSelection } = useWritingStore.getState();
  const ticked = useMemo(
    () => new Set(selection.filter((tick) => tick.kind === kind).map(({ ref }) => ref)),
    [selection, kind],
  );
  const frame = useRef<HTMLDivElement>(null);
  const topOfSearch = useTopOfSearch(frame, query);
  const ticks = useTicks({ rows, rowKey: refOf, heldBy: [ticked, (refs) => setSelected(kind, refs)] });
  if (rows.length === 0)
    return (
      <div className="pb-2 pl-5">
        <Note>{empty}</Note>
      </div>
    );

  // A row shows exactly the texts that it is found by.
  const textsOf = (row: ListedRecords[Kind]) => LIST_SEARCH_TEXT[kind](row).map((text) => String(text ?? ''));
  const isAllTicked = ticks.rows.length === rows.length;
  return (
    <div ref={frame} className="space-y-1 pb-1">
      <div className="flex flex-wrap items-center gap-x-2">
        <Button
          small
          tone="quiet"
          onClick={() => (isAllTicked ? clearSelection(kind) : selectMany(kind, rows.map(refOf)))}
        >
          {isAllTicked ? 'Clear these' : `Select all ${rows.length} shown`}
        </Button>
        {ticked.size > 0 && <Note>{`${ticked.size} chosen · shift-click a box to select a range`}</Note>}
      </div>
      <VirtualList
        key={topOfSearch}
        label={LIST_LABEL[kind]}
        look="plain"
        height={rows.length > MOST_ROWS_UNBOXED ? 'tall' : 'rows'}
        rows={rows}
        rowKey={refOf}
        rowRem={ROW_REM}
        ticks={{ of: ticks, labelOf: (row) => `Include ${textsOf(row)[0]} in the brief` }}
        onOpen={editorOf && ((row) => openEditor(editorOf(row)))}
        renderRow={(row) => {
          const [title = '', ...details] = textsOf(row);
          return <RowText title={title} detail={details.filter(Boolean).join(' · ')} />;
        }}
        actions={(row) =>
          deletes && <RowButton icon={Trash2} label="Delete" onClick={() => askToDelete(deletes, refOf(row))} />
        }
        {...ownProps}
      />
    </div>
  );
}

/** Its hint is the browser's own: one letter of a search can draw hundreds of these. */
const RowButton = ({ icon, label, onClick }: { icon: LucideIcon; label: string; onClick(): void }) => (
  <Button small tone="quiet" icon={icon} aria-label={label} title={label} onClick={onClick} />
);
