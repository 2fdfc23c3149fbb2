import { type ReactNode, useEffect, useRef, useState } from 'react';

/** The section being read is the last whose heading has passed this share of the window's height. */
const READING_LINE = 0.3;

/** Towards the end of the page the line moves down, since the last headings never reach the top. */
function headingInView(headings: HTMLElement[], scroller: Element): HTMLElement | undefined {
  // A page that is still being read is so short that its end is in view.
  if (scroller.scrollTop === 0) return headings[0];
  const remaining = scroller.scrollHeight - scroller.clientHeight - scroller.scrollTop;
  const line = Math.max(window.innerHeight * READING_LINE, window.innerHeight - remaining * 2);
  return headings.findLast((heading) => heading.getBoundingClientRect().top <= line) ?? headings[0];
}

/**
 * For a long page: lists the `Section`s inside it, beside them or, in a narrow window, above. It finds them by itself,
 * also those that come later.
 */
export function Contents({ children }: { children: ReactNode }) {
  const body = useRef<HTMLDivElement>(null);
  const [headings, setHeadings] = useState<HTMLElement[]>([]);
  const [current, setCurrent] = useState<HTMLElement>();

  useEffect(() => {
    const element = body.current;
    if (!element) return;
    const collect = () => setHeadings([...element.querySelectorAll('h2')]);
    const observer = new MutationObserver(collect);
    observer.observe(element, { childList: true });
    collect();
    return () => observer.disconnect();
  }, []);

  useEffect(() => {
    function follow({ target }: Event): void {
      if (!(target instanceof Element && target.contains(body.current))) return;
      const jumpedTo = headings.find((heading) => heading === document.activeElement && isInWindow(heading));
      setCurrent(jumpedTo ?? headingInView(headings, target));
    }
    document.addEventListener('scroll', follow, { capture: true, passive: true });
    return () => document.removeEventListener('scroll', follow, { capture: true });
  }, [headings]);

  function jumpTo(heading: HTMLElement): void {
    heading.tabIndex = -1;
    heading.focus({ preventScroll: true });
    heading.scrollIntoView();
    setCurrent(heading);
  }

  return (
    <div className="flex flex-col gap-x-8 gap-y-6 @3xl:flex-row @3xl:items-start">
      <nav
        aria-label="On this page"
        className="flex shrink-0 flex-wrap gap-x-5 @3xl:sticky @3xl:top-6 @3xl:order-last @3xl:w-36 @3xl:flex-col"
      >
        {headings.map((heading) => (
          <button
            key={heading.id}
            type="button"
            aria-current={heading === (current ?? headings[0]) ? 'location' : undefined}
            onClick={() => jumpTo(heading)}
            className="border-border py-1 text-left text-sm text-muted decoration-border underline-offset-4 hover:text-text-strong @max-3xl:underline @3xl:border-l-[0.125rem] @3xl:pl-3 @3xl:aria-[current]:border-accent @3xl:aria-[current]:text-text-strong"
          >
            {heading.textContent}
          </button>
        ))}
      </nav>
      <div ref={body} className="min-w-0 grow space-y-12 [&_h2]:scroll-mt-6 [&_h2]:outline-none">
        {children}
      </div>
    </div>
  );
}

function isInWindow(element: HTMLElement): boolean {
  const { top } = element.getBoundingClientRect();
  return top >= 0 && top < window.innerHeight;
}
