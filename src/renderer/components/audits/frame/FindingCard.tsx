import type { ReactNode } from 'react';
import type { CrossVariantCause } from '../../../../shared/types/audits/audit';
import { Note } from '../../shared/status/Note';

const LOOKS = {
  plain: { card: 'border-border bg-surface-raised', title: 'font-semibold text-text-strong' },
  /** It concerns what the author has selected. */
  marked: { card: 'border-accent bg-accent/8', title: 'font-semibold text-text-strong' },
  /** It is there to be read, not to be fixed. */
  muted: { card: 'border-border/60', title: 'text-muted' },
};

/** One finding. Its children are what the author can do with it. */
export function FindingCard({
  title,
  aside,
  detail,
  facts,
  crossVariant,
  look = 'plain',
  children,
}: {
  title: string;
  /** Shares the title's line. */
  aside?: ReactNode;
  detail: string;
  /** `FindingFact`s. */
  facts?: ReactNode;
  crossVariant?: CrossVariantCause | null;
  look?: keyof typeof LOOKS;
  children: ReactNode;
}) {
  return (
    <article aria-label={title} className={`space-y-1.5 rounded-md border p-2.5 ${LOOKS[look].card}`}>
      <div className="flex flex-wrap items-baseline justify-between gap-x-2">
        <p className={`min-w-0 grow basis-40 text-sm wrap-anywhere ${LOOKS[look].title}`}>{title}</p>
        {aside}
      </div>
      <Note>{detail}</Note>
      {facts}
      {crossVariant && <Note tone="accent">{crossVariant.note}</Note>}
      <div className="space-y-2.5 pt-1">{children}</div>
    </article>
  );
}

/** A figure or a circumstance of a finding, in small print. */
export const FindingFact = ({ children }: { children: ReactNode }) => (
  <p className="text-xs wrap-anywhere text-muted tabular-nums">{children}</p>
);
