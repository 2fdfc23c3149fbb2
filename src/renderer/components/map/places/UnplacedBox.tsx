/*
 * Floats a box over the globe with what has no dot there: places without a position, which can be
 * dragged or armed by a click, and stranded characters, which can only be explained.
 * `unplacedBoxContents` works out the dots, the counts and the order; `UnplacedBox` keeps the
 * query and the cut-off it needs and picks one of four shapes: a bare line, a corner with one
 * sentence, a collapsed bar or the full list. Nothing is positioned here: `Dot` reports arming and
 * dragging through callbacks, and the armed place comes back as `armedPlaceId`.
 */
import { type DragEvent, type ReactNode, type Ref, useMemo, useState } from 'react';
import { counted } from '../../../../shared/common/counted';
import {
  UNPLACED_BOX_VISIBLE,
  type UnplacedBoxContents,
  type UnplacedBoxDot,
  unplacedBoxContents,
  unplacedBoxSentence,
} from '../../../../shared/map/worklists/unplacedBox';
import type { MapPlace } from '../../../../shared/types/map/map';
import type { UnplacedMover } from '../../../../shared/types/map/movement';
import { useRememberedFlag } from '../../../hooks/useRememberedFlag';
import { Button, IconButton } from '../../shared/buttons/Button';
import { ListSearch } from '../../shared/lists/ListSearch';
import { VirtualList } from '../../shared/lists/VirtualList';
import { Badge } from '../../shared/status/Chip';
import { Note } from '../../shared/status/Note';

/**
 * A type of its own instead of plain text, which any text field would accept as a drop and insert.
 */
const DRAG_TYPE = 'application/x-taleweft-unplaced-place';
/**
 * The key for the roomy layout. A cramped one adds its name, as in `….collapsed.narrow`, so the
 * three cases remember their choices apart from one another.
 */
const COLLAPSED_KEY = 'taleweft.map.unplacedBox.collapsed';
const DEFAULT_BOTTOM_PX = 12;
/** The globe's hint stands along the upper edge. */
const CLEAR_OF_HINT = '3.25rem';

/**
 * Typed as a full record, so a new kind of order will not compile until it has its sentence.
 */
const ORDER_WORDS: Record<UnplacedBoxContents['orderedBy'], string> = {
  demand: 'Ordered by how many stranded appearances each would free.',
  alphabetical: 'Ordered by name.',
};

interface BoxProps {
  places: readonly MapPlace[];
  unplaced: readonly UnplacedMover[];
  demandByPlaceId?: ReadonlyMap<string, number>;
  armedPlaceId: string | null;
  /** The place that the author searched for and that has no position: it stands first. */
  pinnedPlaceId: string | null;
  /** The last drop or placing click landed beside the globe. */
  missed: boolean;
  /**
   * Called on a click and at the start of a drag alike.
   */
  onArmPlace(placeId: string, name: string): void;
  onDragStateChange(dragging: boolean): void;
  /**
   * Why it would cover much of the globe. It then begins collapsed, and what the author chooses holds for that case
   * only. Read once: give it a `key` that changes with it.
   */
  cramped?: 'timeline' | 'narrow' | null;
  /** Gets the line that stands there instead of a box when it is cramped and nothing waits: the globe leaves it room. */
  lineRef?: Ref<HTMLDivElement>;
  /** From the bottom edge of the globe's area. */
  bottomPx?: number;
}

/** Floats in the lower left corner of the globe's area, and holds what the globe can't draw as a dot. */
export function UnplacedBox(props: BoxProps) {
  const {
    places,
    unplaced,
    demandByPlaceId,
    pinnedPlaceId,
    missed,
    cramped = null,
    lineRef,
    bottomPx = DEFAULT_BOTTOM_PX,
  } = props;
  const [collapsed, setCollapsed] = useRememberedFlag(
    cramped ? `${COLLAPSED_KEY}.${cramped}` : COLLAPSED_KEY,
    cramped !== null,
  );
  // A place that was asked for opens the box, until the author collapses it again.
  const [putAwayPin, setPutAwayPin] = useState<string | null>(null);
  // Not reset by a new query or pin: once all dots are shown, later searches are shown uncut too.
  const [showsAll, setShowsAll] = useState(false);
  // `pinnedPlaceId` is the pin this query was last checked against, and `total` is how many were
  // waiting when the author last typed. Both corrections below set the state during render, so
  // React renders again before anything outdated is painted. Each must make its own condition
  // false: the second one therefore relies on an empty query never being reported as 'no-matches',
  // or the render would repeat until React gives up.
  const [search, setSearch] = useState({ query: '', pinnedPlaceId, total: 0 });
  // The place that was asked for must not hide behind an earlier search.
  if (search.pinnedPlaceId !== pinnedPlaceId)
    setSearch({ ...search, pinnedPlaceId, query: pinnedPlaceId ? '' : search.query });
  const { query } = search;
  // Infinity lifts the cut-off, so one call serves both the short and the full list.
  const visible = showsAll ? Number.POSITIVE_INFINITY : UNPLACED_BOX_VISIBLE;
  const contents = useMemo(
    () => unplacedBoxContents({ places, unplaced, demandByPlaceId, pinnedPlaceId, query, visible }),
    [places, unplaced, demandByPlaceId, pinnedPlaceId, query, visible],
  );
  // What it found last has been placed, which ends the search.
  if (contents.reason === 'no-matches' && contents.total < search.total) setSearch({ ...search, query: '' });
  // Three of the four shapes show this sentence; the collapsed bar leaves it out. The status role
  // lets a screen reader announce it when it changes.
  const sentence = (
    <p role="status" className="text-xs text-muted">
      {unplacedBoxSentence(contents, places.length)}
    </p>
  );
  const title = `Not on the globe (${contents.total})`;

  // The pin is noted as put away, since a pin that is not would hold the box open in spite of
  // `collapsed`. With pin A noted, the bar appears; when the author then asks for place B, the box
  // opens again although `collapsed` is still true.
  function collapse(): void {
    setCollapsed(true);
    setPutAwayPin(pinnedPlaceId);
  }

  // Both empty cases come before the collapsed one, so a remembered collapse never hides the
  // sentence behind an empty bar.
  if (contents.total === 0 && cramped) {
    return (
      <div ref={lineRef} className="absolute inset-x-3 bottom-1 text-balance">
        {sentence}
      </div>
    );
  }
  if (contents.total === 0) {
    return (
      <Corner bottomPx={bottomPx} look="mr-3 max-w-72 px-3 py-2">
        {sentence}
      </Corner>
    );
  }
  // `collapsed` gives way to a pin that was not put away, but is not changed by it: when that pin
  // goes, the box falls back to its bar.
  if (collapsed && (pinnedPlaceId === null || pinnedPlaceId === putAwayPin)) {
    return (
      <Corner bottomPx={bottomPx} look="">
        <Button
          small
          tone="quiet"
          hint="Show the places and characters the globe cannot draw"
          onClick={() => setCollapsed(false)}
        >
          {`▸ ${title}`}
        </Button>
      </Corner>
    );
  }
  // The list's key holds the pin and the query, so a change of either builds the list anew instead
  // of keeping its old scroll position. Typing also stores the current total, against which a
  // later drop in the count is noticed. The link under the list compares `matched` with the fixed
  // limit and not with the dots drawn, so it is still there to say "Show fewer" when all are out.
  return (
    <Corner bottomPx={bottomPx} look="w-72 max-w-[calc(100%-1.5rem)] gap-2 p-3 pt-2">
      <div className="flex items-center justify-between gap-2">
        <h2 className="text-sm font-semibold text-text-strong">{title}</h2>
        <IconButton
          small
          icon="▾"
          label="Collapse the Not-on-the-globe box"
          hint="Collapse to a bar"
          onClick={collapse}
        />
      </div>
      {sentence}
      <div>
        <ListSearch
          label="Search the places and characters not on the globe"
          placeholder="Search places and characters…"
          value={query}
          onChange={(typed) => setSearch({ query: typed, pinnedPlaceId, total: contents.total })}
        />
      </div>
      {missed && (
        <Note role="alert" tone="warning">
          That landed off the edge of the world. Drop onto the globe itself.
        </Note>
      )}
      <div className="-mx-1.5 max-h-48 min-h-7 overflow-y-auto">
        <VirtualList
          key={`${pinnedPlaceId} ${query}`}
          label="Not on the globe"
          look="bare"
          rowRem={1.75}
          rows={contents.dots}
          rowKey={({ key }) => key}
          renderRow={(dot) => <Dot dot={dot} {...props} />}
        />
      </div>
      {contents.matched > UNPLACED_BOX_VISIBLE && (
        <p className="text-xs">
          <Button tone="link" onClick={() => setShowsAll(!showsAll)}>
            {showsAll ? 'Show fewer' : moreWords(contents)}
          </Button>
        </p>
      )}
      <p className="text-xs text-muted">{ORDER_WORDS[contents.orderedBy]}</p>
    </Corner>
  );
}

/**
 * Only for 'inert' does the wording promise that nothing is filtered out; for any other reason the
 * remainder is described as matches.
 */
const moreWords = ({ reason, remainder }: UnplacedBoxContents): string =>
  reason === 'inert' ? `Show ${remainder} more — nothing here is filtered out` : `Show ${remainder} more that match`;

/**
 * The height is capped by what lies below and above the box. With `bottomPx` 12 it is the full
 * height less 12px and 3.25rem, so raising the box shortens it instead of pushing it over the
 * hint, and longer content scrolls inside.
 */
const Corner = ({ bottomPx, look, children }: { bottomPx: number; look: string; children: ReactNode }) => (
  <div
    style={{ bottom: bottomPx, maxHeight: `calc(100% - ${bottomPx}px - ${CLEAR_OF_HINT})` }}
    className={`absolute left-3 z-raised flex flex-col overflow-y-auto rounded-md border border-border bg-surface-raised shadow-raised ${look}`}
  >
    {children}
  </div>
);

const DOT_BUTTON = 'flex w-full items-center gap-2 rounded-sm px-1.5 py-1 text-left text-sm -outline-offset-2';

function Dot({ dot, armedPlaceId, onArmPlace, onDragStateChange }: BoxProps & { dot: UnplacedBoxDot }) {
  // Has to come before the destructuring below: only the other kind of dot carries a place id, a
  // demand and a pin.
  if (dot.kind === 'stranded') return <StrandedDot {...dot} />;
  const { placeId, label, demand, pinned } = dot;

  // A drag arms the place just as a click does, so the page knows the place by the same route in
  // both cases. The drag state set here is taken back on `dragend`, which the browser fires after
  // a drop and after a cancelled drag alike.
  function startDrag({ dataTransfer }: DragEvent): void {
    dataTransfer.setData(DRAG_TYPE, placeId);
    dataTransfer.effectAllowed = 'move';
    onArmPlace(placeId, label);
    onDragStateChange(true);
  }

  return (
    <button
      type="button"
      draggable
      title="Drag onto the globe, or click then click the globe"
      aria-pressed={placeId === armedPlaceId}
      onClick={() => onArmPlace(placeId, label)}
      onDragStart={startDrag}
      onDragEnd={() => onDragStateChange(false)}
      className={`${DOT_BUTTON} cursor-grab text-text-strong hover:bg-border/40 aria-pressed:bg-accent/15 ${pinned ? 'ring ring-accent ring-inset' : ''}`}
    >
      <span className="size-2 shrink-0 rounded-full bg-accent" />
      <span className="min-w-0 grow truncate font-serif">{label}</span>
      {pinned && <Badge tone="accent">found</Badge>}
      {demand > 0 && (
        <span
          title={`Placing this frees ${counted(demand, 'stranded appearance')}`}
          className="text-muted tabular-nums"
        >
          {demand}
        </span>
      )}
    </button>
  );
}

/**
 * Has no drag and no arming, only an explanation. The same note is the tooltip and the text that a
 * click unfolds, so it can also be read without a pointer that hovers. Whether it is open is
 * local, and is lost when a new query or pin remakes the list.
 */
function StrandedDot({ label, settingRef }: { label: string; settingRef: string }) {
  const [isExplained, setExplained] = useState(false);
  const note = `${label} stands on “${settingRef}”, which names no place, and cannot be dropped until those words are connected to one on the Scenes tab.`;
  return (
    <>
      <button
        type="button"
        title={note}
        aria-expanded={isExplained}
        onClick={() => setExplained(!isExplained)}
        className={`${DOT_BUTTON} text-muted hover:bg-border/40`}
      >
        <span className="size-2 shrink-0 rounded-full border border-current" />
        <span className="truncate font-serif">{label}</span>
      </button>
      {isExplained && <p className="pr-1.5 pb-1.5 pl-5.5 text-xs wrap-anywhere text-muted">{note}</p>}
    </>
  );
}
