import { Popover } from 'radix-ui';
import { useRef, useState } from 'react';
import { useAction } from '../hooks/useAction';
import { useSeriesDialogs } from '../stores/seriesDialogs';
import { useSeriesStore } from '../stores/seriesStore';
import { Button } from './shared/Button';
import { GlyphButton } from './shared/GlyphButton';
import { NoticeDialog } from './shared/NoticeDialog';
import { Row, RowList } from './shared/RowList';

/** Switches the open series, and leads to making and deleting one. */
export function SeriesPicker({ onCreateNew }: { onCreateNew(): void }) {
  const { series, activeSeries, loading, switchSeries } = useSeriesStore();
  const showDialog = useSeriesDialogs(({ show }) => show);
  const [open, setOpen] = useState(false);
  // What the author chose happens once the menu is gone and the focus is back on its button, to which a dialog returns.
  const chosen = useRef<(() => void) | null>(null);

  function choose(act: () => void): void {
    chosen.current = act;
    setOpen(false);
  }

  const switching = useAction(switchSeries);
  function openSeries(id: string): void {
    if (id !== activeSeries?.id) void switching.run(id);
  }

  const name = activeSeries?.name ?? 'No Series';
  return (
    <Popover.Root open={open} onOpenChange={setOpen}>
      <NoticeDialog
        open={switching.failure !== null}
        onClose={() => switching.setFailure(null)}
        title="This story did not open"
        message={switching.failure ?? ''}
        tone="problem"
      />
      <Popover.Trigger asChild>
        <Button title={name} busy={loading && 'Opening…'} className="max-w-[16rem]">
          <span className="truncate font-serif text-base">{name}</span>
          <span aria-hidden="true" className="text-xs text-muted">
            {open ? '▲' : '▼'}
          </span>
        </Button>
      </Popover.Trigger>
      <Popover.Portal>
        <Popover.Content
          align="end"
          sideOffset={6}
          aria-label="Series"
          onCloseAutoFocus={() => {
            const act = chosen.current;
            chosen.current = null;
            if (act) setTimeout(act);
          }}
          className="z-30 flex max-h-[70dvh] w-[22rem] max-w-[90vw] flex-col rounded-md border border-border bg-surface-raised p-2 shadow-raised outline-none"
        >
          <div className="min-h-0 overflow-y-auto">
            <RowList label="Series">
              {series.map((one) => {
                const isOpen = one.id === activeSeries?.id;
                return (
                  <Row
                    key={one.id}
                    title={one.name}
                    detail={one.description}
                    current={isOpen}
                    onOpen={() => choose(() => openSeries(one.id))}
                    aside={
                      <GlyphButton
                        glyph="×"
                        disabled={isOpen}
                        title={isOpen ? 'Switch to another series first' : `Delete ${one.name}`}
                        onClick={() => choose(() => showDialog({ kind: 'delete', series: one }))}
                      />
                    }
                  />
                );
              })}
            </RowList>
          </div>
          <div className="mt-2 border-t border-border pt-2">
            <Button tone="quiet" onClick={() => choose(onCreateNew)}>
              + New Series
            </Button>
          </div>
        </Popover.Content>
      </Popover.Portal>
    </Popover.Root>
  );
}
