import type { ReactNode } from 'react';
import { PageTitle } from './PageTitle';

/** A page with nothing to show yet: why that is, and what can be done about it. */
export function EmptyPage({ title, text, children }: { title?: string; text?: ReactNode; children?: ReactNode }) {
  return (
    <section className="mx-auto flex min-h-full max-w-[38rem] flex-col justify-center gap-5 px-8 py-6 [&>button]:self-start">
      {title && <PageTitle className="text-3xl font-semibold text-text-strong">{title}</PageTitle>}
      {text && <p className="text-lg text-muted">{text}</p>}
      {children}
    </section>
  );
}
