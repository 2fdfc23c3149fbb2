import type { ReactNode } from 'react';

export function RowList({ label, children }: { label: string; children: ReactNode }) {
  return (
    <ul aria-label={label} className="space-y-0.5">
      {children}
    </ul>
  );
}

/** One record of the author's: a press anywhere opens it, and buttons beside it do something else with it. */
export function Row({
  title,
  detail,
  current = false,
  onOpen,
  aside,
}: {
  title: string;
  detail?: string;
  current?: boolean;
  onOpen(): void;
  aside?: ReactNode;
}) {
  return (
    <li className="flex items-center gap-1 rounded-sm hover:bg-border/40">
      <button
        type="button"
        onClick={onOpen}
        aria-current={current || undefined}
        className={`relative min-w-0 grow rounded-sm px-3 py-2 text-left ${current ? 'text-accent' : 'text-text-strong'}`}
      >
        {current && <span className="absolute inset-y-0 left-0 w-[0.1875rem] bg-accent" />}
        <span title={title} className="block truncate font-serif text-base">
          {title}
        </span>
        {detail && <span className="line-clamp-2 text-sm text-muted">{detail}</span>}
      </button>
      {aside}
    </li>
  );
}
