import type { ReactNode } from 'react';

/**
 * A narrow pane beside the main one, each scrolling by itself; it fills the height it is given. The narrow one never
 * takes more than a third of the width, and lies above or below when that would be too little to read.
 */
export function SplitPane({
  label,
  side,
  sideAt = 'start',
  wide = false,
  children,
}: {
  /** What the narrow pane holds, for a screen reader. */
  label: string;
  side: ReactNode;
  /** At the start stands what the author chooses from, at the end what tells more about the main pane. */
  sideAt?: 'start' | 'end';
  /** For a side that is worked in, and not only chosen from: it may take half of the room. */
  wide?: boolean;
  children: ReactNode;
}) {
  const edge = sideAt === 'start' ? 'border-b @lg:border-r' : 'border-t @lg:border-l';
  // What is worked in beneath the main pane takes more of the height than what only leads to it.
  const wideSize = `${sideAt === 'start' ? 'max-h-1/2' : 'max-h-[65%]'} @lg:w-[min(28rem,50%)]`;
  const size = wide ? wideSize : 'max-h-[35%] @lg:w-[min(18rem,33%)]';
  const narrow = (
    <aside
      aria-label={label}
      className={`flex shrink-0 flex-col gap-3 overflow-y-auto border-border p-3 @lg:max-h-none @lg:border-y-0 ${size} ${edge}`}
    >
      {side}
    </aside>
  );
  return (
    <div className="@container h-full">
      <div className="flex h-full flex-col @lg:flex-row">
        {sideAt === 'start' && narrow}
        <div className="min-h-0 min-w-0 flex-1 overflow-y-auto">{children}</div>
        {sideAt === 'end' && narrow}
      </div>
    </div>
  );
}
