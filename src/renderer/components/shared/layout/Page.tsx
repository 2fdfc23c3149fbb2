import type { ReactNode } from 'react';
import { Failure } from '../status/Failure';
import { PageTitle } from './PageTitle';

/** The column that a page stands in, with the space between its parts. Only a page that fills the window has none. */
export function PageColumn({ children }: { children: ReactNode }) {
  return (
    <div data-column className="@container">
      <div className="mx-auto max-w-[56rem] space-y-8 px-5 py-6 @lg:px-8 @2xl:py-10">{children}</div>
    </div>
  );
}

/** The frame of every page. It sets the width and the spacing, so that a page has neither of its own. */
export function Page({
  title,
  named: inSerif = false,
  purpose,
  actions,
  failure = null,
  fill = false,
  children,
}: {
  title: string;
  /** Title and purpose are the author's own words, and stand in the serif. */
  named?: boolean;
  /** One line on what the page is for. */
  purpose?: ReactNode;
  /** What can be done with the page as a whole. */
  actions?: ReactNode;
  /** What didn't work and has no nearer place to be said. */
  failure?: string | null;
  /** The content takes all the room under a slim heading and scrolls by itself: a `SplitPane`, a drawing. */
  fill?: boolean;
  children?: ReactNode;
}) {
  const heading = (
    <header className="space-y-3">
      <div className={`flex flex-wrap justify-between gap-x-8 gap-y-3 ${fill ? 'items-center' : 'items-start'}`}>
        <div
          className={`min-w-0 grow space-y-1 ${fill && !purpose && !inSerif ? 'basis-auto' : 'basis-64'} ${inSerif ? 'font-serif' : ''}`}
        >
          <PageTitle className={`font-semibold wrap-anywhere text-text-strong ${fill ? 'text-xl' : 'text-3xl'}`}>
            {title}
          </PageTitle>
          {purpose && (
            <p className={`max-w-[40rem] wrap-anywhere text-muted ${inSerif && !fill ? '' : 'text-sm'}`}>{purpose}</p>
          )}
        </div>
        {actions && <div className="flex max-w-full flex-wrap items-center gap-2">{actions}</div>}
      </div>
      <Failure sentence={failure} />
    </header>
  );
  if (!fill) {
    return (
      <PageColumn>
        {heading}
        {children}
      </PageColumn>
    );
  }
  return (
    <div className="@container flex h-full flex-col">
      <div className="border-b border-border px-5 py-3 @lg:px-8">{heading}</div>
      <div className="min-h-0 grow">{children}</div>
    </div>
  );
}
