import { useEffect, useRef } from 'react';
import { useNavigate } from 'react-router';
import { divergenceDetail, divergenceLabel, divergenceState } from '../../../shared/sections/sectionDivergence';
import { type LineageRow, SECTION_NOUN, SECTION_NOUN_PLURAL } from '../../../shared/types/section';
import { RailRow } from '../layout/RailRow';
import { Button } from '../shared/Button';
import { GlyphButton } from '../shared/GlyphButton';
import { runningOrder } from './useChapterChanges';

const noun = SECTION_NOUN.toLowerCase();

/** In thousands of words, to the nearest hundred. */
const sizeOf = (words: number): string => (words === 0 ? 'empty' : `${Math.round(words / 100) / 10}k`);

/** Every chapter of the book with the variants kept beside it. */
export function LineagePanel({
  lineage,
  shownId,
  canMove,
  onMove,
  onNew,
  onDelete,
}: {
  lineage: LineageRow[];
  shownId: string;
  canMove: boolean;
  onMove(by: -1 | 1): void;
  onNew(): void;
  onDelete(): void;
}) {
  const order = runningOrder(lineage);
  const place = order.indexOf(shownId);
  return (
    <aside className="flex w-[clamp(13rem,32%,17rem)] shrink-0 flex-col border-r border-border">
      <header className="flex items-center gap-1 py-3 pr-2 pl-6">
        <h2 className="grow font-semibold text-text-strong">{`${SECTION_NOUN_PLURAL} (${order.length})`}</h2>
        <GlyphButton
          glyph="↑"
          title={`Move this ${noun} earlier`}
          disabled={!canMove || place <= 0}
          onClick={() => onMove(-1)}
        />
        <GlyphButton
          glyph="↓"
          title={`Move this ${noun} later`}
          disabled={!canMove || place < 0 || place === order.length - 1}
          onClick={() => onMove(1)}
        />
      </header>
      <div className="min-h-0 grow overflow-y-auto pr-2 pl-3">
        {lineage.map((row) => (
          <LineageButton key={row.id} row={row} isShown={row.id === shownId} />
        ))}
      </div>
      <footer className="flex justify-between border-t border-border px-4 py-2">
        <Button tone="quiet" onClick={onNew}>
          + New
        </Button>
        <Button tone="quietDanger" title={`Delete this ${noun}`} onClick={onDelete}>
          Delete
        </Button>
      </footer>
    </aside>
  );
}

function LineageButton({ row, isShown }: { row: LineageRow; isShown: boolean }) {
  const { id, title, number, inBook, depth, branchReason, divergence } = row;
  const navigate = useNavigate();
  const button = useRef<HTMLButtonElement>(null);
  // She may have chosen it elsewhere, or just made it.
  useEffect(() => {
    if (isShown) button.current?.scrollIntoView({ block: 'nearest' });
  }, [isShown]);
  const source =
    branchReason === '' ? divergenceLabel(divergence) : `“${branchReason}” · ${divergenceDetail(divergence)}`;
  return (
    <RailRow
      ref={button}
      current={isShown}
      title={divergenceLabel(divergence)}
      style={{ paddingLeft: `${depth}rem` }}
      onClick={() => navigate(`/chapter/${id}`)}
    >
      <span className="min-w-5 shrink-0 text-right text-xs text-muted tabular-nums">{inBook ? number : '↳'}</span>
      <span className="min-w-0 grow">
        {/* One line high: beside a long title the tag gives way. */}
        <span className="flex max-h-[1lh] flex-wrap items-baseline gap-x-2 overflow-hidden">
          <span className="truncate font-serif">{title}</span>
          {inBook && <span className="text-xs font-normal text-muted">in book</span>}
        </span>
        {divergence.isVariant && (
          <span
            className={`block text-xs font-normal ${divergenceState(divergence) === 'untouched' ? 'text-warning-text' : 'text-muted'}`}
          >
            {source}
          </span>
        )}
      </span>
      <span className="shrink-0 text-xs font-normal text-muted tabular-nums">{sizeOf(divergence.wordsAfter)}</span>
    </RailRow>
  );
}
