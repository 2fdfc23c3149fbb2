import type { ReactNode } from 'react';
import { subjectInWords } from '../../../shared/facts/joinedRefs';
import { fieldLabel, kindInWords } from '../../../shared/history/fieldLabels';

/** The first line of a row in a queue: what it is about, and after that its badges. */
export function RowHead({
  kind,
  name,
  field,
  children,
}: {
  kind: string;
  name: string;
  field?: string;
  children: ReactNode;
}) {
  const subject = subjectInWords(kind, name);
  return (
    <div className="flex flex-wrap items-baseline gap-x-2 gap-y-1 text-xs text-muted">
      <span className="tracking-wide uppercase">{kindInWords(kind)}</span>
      <span
        title={subject}
        className="line-clamp-2 max-w-full font-serif text-base font-semibold wrap-anywhere text-text-strong"
      >
        {subject}
      </span>
      {field !== undefined && (
        <>
          <span aria-hidden="true">·</span>
          <span className="text-sm wrap-anywhere text-text">{fieldLabel(kind, field)}</span>
        </>
      )}
      {children}
    </div>
  );
}
