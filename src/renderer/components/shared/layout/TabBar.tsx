import { Tabs } from 'radix-ui';
import { type ReactNode, useRef, useState } from 'react';
import { CountPill } from '../status/CountPill';
import type { Tone } from '../tones';

export interface Tab {
  id: string;
  label: string;
  count?: number;
  /** Says under the pointer what is counted. */
  countHint?: string;
  countTone?: Tone;
  content: ReactNode;
  /** Its content ends when the tab is left: for one that holds no typing and would go on reading unseen. */
  transient?: boolean;
}

/** A tab's content is made when it is first chosen and then stays, with whatever was typed into it. */
export function TabBar({
  label,
  tabs,
  chosen,
  onChoose,
  sticky = false,
}: {
  /** What the tabs are about, for a screen reader. */
  label: string;
  tabs: Tab[];
  chosen: string;
  onChoose(id: string): void;
  /** For a dialog: the row stays in view while the tab scrolls, and another tab begins at its top. */
  sticky?: boolean;
}) {
  const [visited, setVisited] = useState([chosen]);
  if (!visited.includes(chosen)) setVisited([...visited, chosen]);
  const top = useRef<HTMLDivElement>(null);
  function choose(id: string): void {
    onChoose(id);
    if (sticky) top.current?.scrollIntoView({ block: 'nearest' });
  }
  return (
    <Tabs.Root value={chosen} onValueChange={choose}>
      <div ref={top} />
      {/* The chosen tab is the Tab stop itself. With the row as the stop, Shift+Tab never leaves it in a dialog. */}
      <Tabs.List
        tabIndex={-1}
        aria-label={label}
        data-sticky={sticky || undefined}
        className={`flex flex-wrap gap-x-5 border-b border-border ${sticky ? 'sticky -top-1.5 z-raised -mt-1.5 bg-surface-raised pt-1.5' : ''}`}
      >
        {tabs.map((tab) => (
          <Tabs.Trigger
            key={tab.id}
            value={tab.id}
            tabIndex={tab.id === chosen ? 0 : -1}
            className="flex items-center gap-2 border-b-[0.125rem] border-transparent py-2 text-left text-muted hover:text-text-strong data-[state=active]:border-accent data-[state=active]:text-text-strong"
          >
            {tab.label}
            <CountPill count={tab.count} title={tab.countHint} tone={tab.countTone} />
          </Tabs.Trigger>
        ))}
      </Tabs.List>
      {tabs.map(({ id, content, transient }) => (
        <Tabs.Content key={id} value={id} forceMount hidden={id !== chosen} className="space-y-5 pt-5">
          {(transient ? id === chosen : visited.includes(id)) && content}
        </Tabs.Content>
      ))}
    </Tabs.Root>
  );
}
