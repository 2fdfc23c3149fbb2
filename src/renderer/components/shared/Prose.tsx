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

/** Paragraphs are drawn in blocks: the browser passes over one that is out of sight, so that a long text opens at once. */
const PARAGRAPHS_A_BLOCK = 40;

function blocksOf(text: string): Paragraph[][] {
  const paragraphs = paragraphsOf(text);
  const blocks = Math.ceil(paragraphs.length / PARAGRAPHS_A_BLOCK);
  return Array.from({ length: blocks }, (_, index) =>
    paragraphs.slice(index * PARAGRAPHS_A_BLOCK, (index + 1) * PARAGRAPHS_A_BLOCK),
  );
}

/** A text as it is read. */
export const Prose = memo(({ text }: { text: string }) => (
  <div data-prose className="max-w-[34rem] font-serif text-[0.9375rem] leading-relaxed">
    {blocksOf(text).map((block) => (
      <div key={block[0]?.start} className="[contain-intrinsic-size:auto_120rem] [content-visibility:auto]">
        {block.map(({ start, text: paragraph }) => (
          <p key={start} data-start={start} className="pb-[1em] whitespace-pre-line">
            {paragraph}
          </p>
        ))}
      </div>
    ))}
  </div>
));

const startOf = (paragraph: Element | undefined): number => Number(paragraph?.getAttribute('data-start') ?? 0);

/** Where the author is in a text that she reads in a scrolled area: the first paragraph in view, or the very end. */
export function placeInView(area: Element, text: string): number {
  if (area.scrollTop + area.clientHeight >= area.scrollHeight - 1) return text.length;
  const { top } = area.getBoundingClientRect();
  const firstInView = (elements: Iterable<Element>) =>
    [...elements].find((element) => element.getBoundingClientRect().bottom > top);
  // The block first: asking for a paragraph's place would have all blocks before it laid out.
  const block = firstInView(area.querySelectorAll('[data-prose] > div'));
  return startOf(firstInView(block?.children ?? []));
}

/** Brings the paragraph into view that holds a place of the text. */
export function showPlace(area: Element, place: number): void {
  [...area.querySelectorAll('[data-start]')]
    .findLast((paragraph) => startOf(paragraph) <= place)
    ?.scrollIntoView({ block: 'center' });
}
