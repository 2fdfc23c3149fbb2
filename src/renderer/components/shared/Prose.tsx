import { memo } from 'react';

interface Paragraph {
  /** Where in the text it begins. */
  start: number;
  text: string;
}

function paragraphsOf(text: string): Paragraph[] {
  const paragraphs: Paragraph[] = [];
  let start = 0;
  for (const gap of text.matchAll(/\n\s*\n/g)) {
    paragraphs.push({ start, text: text.slice(start, gap.index) });
    start = gap.index + gap[0].length;
  }
  return [...paragraphs, { start, text: text.slice(start) }];
}

/** A text as it is read. Paragraphs out of sight aren't laid out, so that a long one opens at once. */
export const Prose = memo(({ text }: { text: string }) => (
  <div className="font-serif text-[0.9375rem] leading-relaxed">
    {paragraphsOf(text).map((paragraph) => (
      <p
        key={paragraph.start}
        data-start={paragraph.start}
        className="mb-[1em] whitespace-pre-line [contain-intrinsic-size:auto_6rem] [content-visibility:auto]"
      >
        {paragraph.text}
      </p>
    ))}
  </div>
));

const paragraphsIn = (area: Element): HTMLElement[] => [...area.querySelectorAll<HTMLElement>('[data-start]')];
const startOf = (paragraph: HTMLElement | undefined): number => Number(paragraph?.dataset.start ?? 0);

/** Where the first paragraph begins that is in view in a scrolled area. */
export function placeInView(area: Element): number {
  const { top } = area.getBoundingClientRect();
  return startOf(paragraphsIn(area).find((paragraph) => paragraph.getBoundingClientRect().bottom > top));
}

/** Brings the paragraph into view that holds a place of the text. */
export function showPlace(area: Element, place: number): void {
  paragraphsIn(area)
    .findLast((paragraph) => startOf(paragraph) <= place)
    ?.scrollIntoView({ block: 'center' });
}
