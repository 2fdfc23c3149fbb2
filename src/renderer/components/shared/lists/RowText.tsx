import type { ReactNode } from 'react';

const INDENT_REM = 1.25;

/** What most rows say: the name that the author gave, with a line beneath, a number before and a word after it. */
export function RowText({
  title,
  detail,
  place,
  aside,
  depth = 0,
  muted = false,
  children,
}: {
  title: string;
  detail?: ReactNode;
  place?: ReactNode;
  aside?: ReactNode;
  /** How far it stands in, under the row that it belongs to. */
  depth?: number;
  /** For what doesn't count at present, like a chapter that is left out. */
  muted?: boolean;
  /** A control under the name. */
  children?: ReactNode;
}) {
  return (
    <span className="flex min-w-0 grow items-baseline gap-3">
      {place !== undefined && (
        <span className="min-w-7 shrink-0 text-right text-sm text-muted tabular-nums">{place}</span>
      )}
      <span style={{ paddingLeft: `${depth * INDENT_REM}rem` }} className="min-w-0 grow">
        <span title={title} className={`block truncate font-serif ${muted ? 'text-muted' : 'text-text-strong'}`}>
          {title}
        </span>
        {detail && <span className="line-clamp-2 text-sm wrap-break-word text-muted">{detail}</span>}
        {children && <span className="block pt-1">{children}</span>}
      </span>
      {aside && <span className="shrink-0 text-sm text-muted">{aside}</span>}
    </span>
  );
}
