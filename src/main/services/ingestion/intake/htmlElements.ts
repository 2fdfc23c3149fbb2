/** Where an element stands in a text, and what lies between its tags. */
export interface HtmlElement {
  start: number;
  end: number;
  inner: string;
}

/**
 * What begins in one way and ends at the next thing of another. As one pattern, each beginning without an end would have
 * the rest of the text searched again, and a long text takes minutes.
 */
export function findElements(
  text: string,
  opening: RegExp,
  closingOf: (name?: string) => RegExp | null,
): HtmlElement[] {
  const elements: HtmlElement[] = [];
  const unclosed = new Set<string>();
  const next = new RegExp(opening, 'gi');
  for (let found = next.exec(text); found; found = next.exec(text)) {
    const from = next.lastIndex;
    const closing = closingOf(found[1]);
    const end = closing && new RegExp(closing, 'gi');
    if (end) end.lastIndex = from;
    const closed = end && !unclosed.has(end.source) ? end.exec(text) : null;
    if (end && !closed) {
      unclosed.add(end.source);
      next.lastIndex = found.index + 1;
      continue;
    }
    next.lastIndex = end?.lastIndex ?? from;
    elements.push({ start: found.index, end: next.lastIndex, inner: text.slice(from, closed?.index ?? from) });
  }
  return elements;
}

const TABLE_TAG = /<table[\s>]|<\/table\s*>/gi;

/** With the tables inside them, unlike `findElements`. */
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
    const before = around(text.slice(from, element.start));
    from = element.end;
    return before + within(element);
  });
  return pieces.join('') + around(text.slice(from));
}
