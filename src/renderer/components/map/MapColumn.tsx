import { Tabs } from 'radix-ui';
import type { ReactNode } from 'react';
import { TIMELINE_TAB } from '../../../shared/app/links';
import type { PanelId } from '../../../shared/app/panelWidths';
import { keepWidthOf, panelWidthStyle } from '../../appearance';
import { PanelResizer } from '../layout/PanelResizer';
import { CountPill } from '../shared/status/CountPill';
import { ErrorBoundary } from '../shared/status/ErrorBoundary';

export interface ColumnTab<Id extends string> {
  id: Id;
  label: string;
  /** How much work waits there. It is `incomplete` when some of it could not be counted. */
  badge?: { count: number; incomplete?: boolean } | undefined;
  content: ReactNode;
  /** It holds typing, and stays while another tab is open. */
  isKept?: boolean;
}

/** The column beside the globe or a local map. Every tab but the timeline's gets padding and scrolls. */
export function MapColumn<Id extends string>({
  panel,
  availablePx,
  rows,
  chosen,
  onChoose,
  above,
}: {
  panel: PanelId;
  /** The width of the map. */
  availablePx(): number;
  rows: ColumnTab<Id>[][];
  chosen: Id;
  onChoose(id: Id): void;
  /** Stands between the bar and whichever tab is open. */
  above?: ReactNode;
}) {
  return (
    <aside
      aria-label="Map panels"
      style={panelWidthStyle(panel)}
      className="relative max-w-[60%] shrink-0 border-l border-border @max-3xl:max-w-[45%]"
    >
      <PanelResizer panel={panel} edge="left" availablePx={availablePx} onCommit={keepWidthOf(panel)} />
      <Tabs.Root value={chosen} onValueChange={(id) => onChoose(id as Id)} className="flex h-full flex-col">
        <Tabs.List aria-label="Map panels" className="flex flex-wrap gap-0.5 border-b border-border p-1.5">
          {rows.map((row) => (
            <div key={row[0]?.id} className="flex basis-full gap-0.5 @max-3xl:contents">
              {row.map((tab) => (
                <TabButton key={tab.id} {...tab} />
              ))}
              {/* A short last row keeps to the columns above it. */}
              {rows[0]?.slice(row.length).map(({ id }) => (
                <span key={id} aria-hidden="true" className="grow basis-0" />
              ))}
            </div>
          ))}
        </Tabs.List>
        <div className="max-h-[45%] shrink-0 space-y-2 overflow-y-auto border-b border-border p-3 empty:hidden">
          {above}
        </div>
        {rows.flat().map(({ id, content, isKept }) => (
          <Tabs.Content
            key={id}
            value={id}
            forceMount
            hidden={id !== chosen}
            className={`relative min-h-0 grow basis-0 -outline-offset-2 ${id === TIMELINE_TAB ? '' : 'overflow-y-auto p-3'}`}
          >
            {(id === chosen || isKept) && <ErrorBoundary name="This tab">{content}</ErrorBoundary>}
          </Tabs.Content>
        ))}
      </Tabs.Root>
    </aside>
  );
}

const TabButton = ({ id, label, badge }: ColumnTab<string>) => (
  <Tabs.Trigger
    value={id}
    className="flex min-h-7 grow basis-0 items-center justify-center gap-1.5 rounded-sm px-1.5 text-sm font-medium whitespace-nowrap text-muted hover:text-text-strong data-[state=active]:bg-border/60 data-[state=active]:text-text-strong"
  >
    {label}
    <CountPill count={badge?.count} />
    {badge?.incomplete && (
      <span title="Something could not be checked, so there may be more" className="font-bold text-warning-text">
        +?
      </span>
    )}
  </Tabs.Trigger>
);
