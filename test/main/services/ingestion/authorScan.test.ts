/*
 * Checks where scanAuthorName finds an author in the opening of a text, as name, pattern and line
 * counted from zero, and which lookalikes it must pass over, such as prose that starts with 'by'.
 */
import { expect, test } from 'vitest';
import { scanAuthorName } from '../../../../src/main/services/ingestion/authorScan';

/**
 * Five characters and 115 more make 120, the longest name accepted; one more letter gives null.
 */
const longName = `Mara ${'a'.repeat(115)}`;

// In the emoji row, 3990 characters and a line break leave nine of 4000, which cuts the byline to
// 'by Mara Q'.
test.each([
  { head: 'An e-book\r\nTitle: Salt\r\n author : Mara  Quill.\r\n', hit: ['Mara Quill', 'gutenberg', 2] },
  { head: '\n---\ntitle: Salt\nauthor: "Mara Quill" \n---\nby Noone', hit: ['Mara Quill', 'frontmatter', 3] },
  { head: '---\ntitle: Salt\n---\nAuthor: Mara', hit: ['Mara', 'gutenberg', 3] },
  { head: 'SALT\n\nBy  Mara Quill,\n', hit: ['Mara Quill', 'byline', 2] },
  { head: 'SALT\n\nby Dr. Quill', hit: null },
  { head: 'By then the tide had gone. Nobody spoke.', hit: null },
  { head: 'She lived on her needle, and\nby various means earned a pittance\nthat fed them both.', hit: null },
  { head: 'They were overtaken\nby Colonel Forster, who had\nnews of them.', hit: null },
  { head: 'Author:   \n\nCHAPTER I', hit: null },
  { head: '---\nauthor: ""\n---\n', hit: null },
  { head: 'Author: 1872 (?)', hit: null },
  { head: `Author: ${longName}`, hit: [longName, 'gutenberg', 0] },
  { head: `Author: ${longName}a`, hit: null },
  { head: `${'🚀'.repeat(3990)}\nby Mara Quill`, hit: ['Mara Q', 'byline', 1] },
  { head: '', hit: null },
])('the author named by "$head"', ({ head, hit }) => {
  const found = scanAuthorName(head);
  expect(found && [found.name, found.pattern, found.line]).toEqual(hit);
});
