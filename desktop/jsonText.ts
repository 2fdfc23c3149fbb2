/**
 * JSON that is written at once, so that it shows one moment, but is never joined: to make one text of many megabytes,
 * and bytes of that, would keep every other request waiting. A long list stands in it as runs of its items, each still
 * in brackets of its own, because to cut those off is what costs the time.
 */
export type JsonText = (string | { run: string })[];

const ITEMS_OF_RUN = 200;
const PIECE = 500_000;

const isLongList = (value: unknown): value is unknown[] => Array.isArray(value) && value.length > ITEMS_OF_RUN;

const holdsLongList = (value: unknown): value is object =>
  typeof value === 'object' &&
  value !== null &&
  !Array.isArray(value) &&
  Object.values(value).some((inner) => isLongList(inner) || holdsLongList(inner));

/** For plain data. */
export function writeJson(value: unknown): JsonText {
  if (isLongList(value)) {
    const text: JsonText = [];
    for (let start = 0; start < value.length; start += ITEMS_OF_RUN) {
      text.push(start === 0 ? '[' : ',', { run: JSON.stringify(value.slice(start, start + ITEMS_OF_RUN)) });
    }
    return [...text, ']'];
  }
  if (!holdsLongList(value)) return [JSON.stringify(value)];
  const fields = Object.entries(value)
    .filter(([, inner]) => inner !== undefined)
    .flatMap(([key, inner], place) => [`${place === 0 ? '{' : ','}${JSON.stringify(key)}:`, ...writeJson(inner)]);
  return [...fields, '}'];
}

export const lengthOf = (text: JsonText): number =>
  text.reduce((sum, part) => sum + (typeof part === 'string' ? part.length : part.run.length - 2), 0);

/** The text from its start to its end, in pieces of about the same length. */
export function* piecesOf(text: JsonText): Iterable<string> {
  let buffer = '';
  for (const part of text) {
    buffer += typeof part === 'string' ? part : part.run.slice(1, -1);
    while (buffer.length > PIECE) {
      // Never between the two halves of a character.
      const end = (buffer.codePointAt(PIECE - 1) ?? 0) > 0xffff ? PIECE + 1 : PIECE;
      yield buffer.slice(0, end);
      buffer = buffer.slice(end);
    }
  }
  yield buffer;
}

export const wholeOf = (text: JsonText): string => [...piecesOf(text)].join('');
