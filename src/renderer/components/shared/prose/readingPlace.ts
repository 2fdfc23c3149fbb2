/** Where the author is in a text: she stays there when reading turns into writing, and back. */
export interface Place {
  /** The position in the text. */
  at: number;
  /** How far below the window's top its line stands. */
  top: number;
  /** The sheet wasn't scrolled: its title stays in view then, even if the line has to move for that. */
  isAtHead: boolean;
}

/** A text box knows no other line ends: positions agree in both views, and an untouched text counts as unchanged. */
export const asTyped = (text: string): string => text.replace(/\r\n?/g, '\n');

export function lineTop(text: Node, offset: number): number {
  const letter = new Range();
  const length = text.textContent?.length ?? 0;
  letter.setStart(text, Math.max(0, Math.min(offset, length - 1)));
  letter.setEnd(text, Math.min(offset + 1, length));
  // A line break has no width, and may be drawn nowhere.
  return (letter.getClientRects()[0] ?? text.parentElement?.getBoundingClientRect())?.top ?? 0;
}

/** What scrolls on the sheet that holds this element. */
export const scrolledAround = (element: Element): Element => element.closest('[data-sheet]') ?? element;

export const placeOn = (prose: Element, at: number, top: number): Place => ({
  at,
  top,
  isAtHead: scrolledAround(prose).scrollTop === 0,
});

/** Scrolls a line, which now stands at `topNow`, to where it stood; to the middle, if that was out of view. */
export function scrollToPlace(prose: Element, topNow: number, { top: topBefore, isAtHead }: Place): void {
  const area = scrolledAround(prose);
  const { top, bottom } = area.getBoundingClientRect();
  const line = Number.parseFloat(getComputedStyle(prose).lineHeight);
  const isInView = (y: number): boolean => y >= top && y + line <= bottom;
  if (isAtHead && isInView(topNow)) return;
  area.scrollTop += topNow - (isInView(topBefore) ? topBefore : (top + bottom) / 2);
}
