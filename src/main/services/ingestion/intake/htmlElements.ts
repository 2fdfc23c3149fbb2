/** Where an element stands in a text, and what lies between its tags. */
export interface HtmlElement {
  start: number;
  end: number;
  inner: string;
}

/**
 * Finds what begins with one pattern and ends at the next match of another, which may depend on the tag; without another
 * (null), it is the tag alone. As one pattern, each beginning without an end would have the rest of the text searched again,
 * and a long text takes minutes.
 */
export function findElements(
  text: string,
  opening: RegExp,
  closingOf: (name?: string) => RegExp | null,
): HtmlElement[] {
  const elements: HtmlElement[] = [];
  const unclosed = new Set<string>();
  const openings = new RegExp(opening, 'gi');
  for (let match = openings.exec(text); match; match = openings.exec(text)) {
    const from = openings.lastIndex;
    const closing = closingOf(match[1]);
    const closings = closing && new RegExp(closing, 'gi');
    if (closings) closings.lastIndex = from;
    const closed = closings && !unclosed.has(closings.source) ? closings.exec(text) : null;
    if (closings && !closed) {
      unclosed.add(closings.source);
      openings.lastIndex = match.index + 1;
      continue;
    }
    openings.lastIndex = closings?.lastIndex ?? from;
    elements.push({ start: match.index, end: openings.lastIndex, inner: text.slice(from, closed?.index ?? from) });
  }
  return elements;
}

const TABLE_TAG = /<table[\s>]|<\/table\s*>/gi;

/** Finds the tables that stand in no other, each with all that are inside it: `findElements` would end it with the first. */
export function findOutermostTables(html: string): HtmlElement[] {
  const tables: HtmlElement[] = [];
  const open: { start: number; from: number }[] = [];
  for (const tag of html.matchAll(TABLE_TAG)) {
    const end = tag.index + tag[0].length;
    if (!tag[0].startsWith('</')) {
      // The first tag may have attributes.
      open.push({ start: tag.index, from: tag[0].endsWith('>') ? end : html.indexOf('>', end) + 1 || end });
      continue;
    }
    const table = open.pop();
    if (table && open.length === 0) tables.push({ start: table.start, end, inner: html.slice(table.from, tag.index) });
  }
  return tables;
}

/** A text in pieces: what stands around the elements, and what was made of each. */
export function replaceElements(
  text: string,
  elements: readonly HtmlElement[],
  {
    around = (piece: string) => piece,
    within,
  }: { around?(piece: string): string; within(element: HtmlElement): string },
): string {
  let from = 0;
  const pieces = elements.map((element) => {
    const textBefore = around(text.slice(from, element.start));
    from = element.end;
    return textBefore + within(element);
  });
  return pieces.join('') + around(text.slice(from));
}
