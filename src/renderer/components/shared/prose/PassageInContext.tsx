import { Fragment, type ReactNode, useLayoutEffect, useRef } from 'react';
import { strongRangesWithin, type TextRange } from '../../../../shared/facts/strongRanges';
import { joinWrappedProse } from '../../../../shared/sections/joinWrappedLines';
import { kerningFor } from './kerningFor';

/** A stretch of the manuscript, with the text around it dimmed. All offsets are string positions in `contextText`. */
export function PassageInContext({
  heading,
  contextText,
  spanStart,
  spanEnd,
  strong = [],
  legend,
  maxHeightRem = 14,
}: {
  heading: ReactNode;
  /** Empty when the source is gone. */
  contextText: string;
  spanStart: number;
  spanEnd: number;
  /** What stands in bold inside the span, in ascending order. */
  strong?: readonly TextRange[];
  legend?: ReactNode;
  maxHeightRem?: number;
}) {
  const text = joinWrappedProse(contextText);
  const ranges = strongRangesWithin({ start: spanStart, end: spanEnd }, strong);
  const endOf = (at: number): number => ranges[at]?.end ?? spanStart;
  const firstMarked = ranges[0]?.start ?? spanStart;

  const box = useRef<HTMLDivElement>(null);
  // A passage is often longer than its box: it opens on the words that the author has come to read.
  // biome-ignore lint/correctness/useExhaustiveDependencies: these say that other words are marked
  useLayoutEffect(() => {
    const { current } = box;
    const marked = current?.querySelector('strong') ?? current?.querySelector('mark');
    if (current && marked) current.scrollTop = marked.offsetTop - current.clientHeight / 3;
  }, [contextText, firstMarked]);

  return (
    <div className="min-w-0 space-y-1.5">
      <p className="text-xs tracking-wide wrap-anywhere text-muted uppercase">{heading}</p>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: it only keeps its keys for scrolling */}
      <div
        ref={box}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls has to be reached by keyboard
        tabIndex={0}
        // In a list these keys would go on to another row.
        onKeyDown={(event) => /^(Arrow|Page)/.test(event.key) && event.stopPropagation()}
        style={{ maxHeight: `${maxHeightRem}rem`, fontKerning: kerningFor(text) }}
        className="relative overflow-y-auto rounded-sm border border-border px-3 py-2 font-serif text-sm leading-relaxed wrap-anywhere whitespace-pre-wrap text-muted"
      >
        {contextText === '' ? (
          <i className="font-sans text-sm">(the source text is no longer available)</i>
        ) : (
          <>
            {text.slice(0, spanStart)}
            <mark className={`text-text ${ranges.length > 0 ? 'bg-accent/8' : 'bg-accent/15'}`}>
              {ranges.map(({ start, end }, at) => (
                <Fragment key={start}>
                  {text.slice(endOf(at - 1), start)}
                  <strong className="bg-accent/20 text-text-strong">{text.slice(start, end)}</strong>
                </Fragment>
              ))}
              {text.slice(endOf(ranges.length - 1), spanEnd)}
            </mark>
            {text.slice(spanEnd)}
          </>
        )}
      </div>
      {legend && <p className="text-xs text-muted">{legend}</p>}
    </div>
  );
}
