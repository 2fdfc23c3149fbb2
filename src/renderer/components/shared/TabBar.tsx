import { Tabs } from 'radix-ui';
import type { ReactNode } from 'react';
import { CountPill } from './CountPill';

export interface Tab {
  id: string;
  label: string;
  count?: number;
  content: ReactNode;
}

/** Only the chosen tab's content exists. */
export function TabBar({
  label,
  tabs,
  chosen,
  onChoose,
}: {
  /** What the tabs are about, for a screen reader. */
  label: string;
  tabs: Tab[];
  chosen: string;
  onChoose(id: string): void;
}) {
  return (
    <Tabs.Root value={chosen} onValueChange={onChoose}>
      <Tabs.List aria-label={label} className="flex gap-6 border-b border-border">
        {tabs.map((tab) => (
          <Tabs.Trigger
            key={tab.id}
            value={tab.id}
            className="flex items-center gap-2 border-b-[0.125rem] border-transparent py-2 text-muted hover:text-text-strong data-[state=active]:border-accent data-[state=active]:text-text-strong"
          >
            {tab.label}
            <CountPill count={tab.count} />
          </Tabs.Trigger>
        ))}
      </Tabs.List>
      {tabs.map((tab) => (
        <Tabs.Content key={tab.id} value={tab.id} className="pt-5">
          {tab.content}
        </Tabs.Content>
      ))}
    </Tabs.Root>
  );
}
