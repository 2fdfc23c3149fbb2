import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { getDocument, listDocuments } from '../../../../src/main/db/queries/facts/documents';
import { withTemporaryFolder } from '../../../../src/main/runs/kit/series';
import { chunkDocument } from '../../../../src/main/services/ingestion/intake/chunker';
import { htmlToMarkdown, pageToMarkdown } from '../../../../src/main/services/ingestion/intake/htmlToMarkdown';
import {
  documentIdForFile,
  ingestSourceFile,
  ingestSourceText,
} from '../../../../src/main/services/ingestion/intake/intake';
import { detectTables } from '../../../../src/main/services/ingestion/intake/tableCapture';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

const withFile = <T>(name: string, bytes: string | Buffer, job: (path: string) => T) =>
  withTemporaryFolder((folder) => {
    writeFileSync(join(folder, name), bytes);
    return job(join(folder, name));
  });

test.each([
  { name: 'notes.kelmocollection', bytes: 'text', refusal: 'is a Taleweft collection' },
  { name: 'wide.txt', bytes: Buffer.from('Mara', 'utf16le'), refusal: 'is not a text file' },
  { name: 'Letters.ZIP', bytes: 'PK\0', refusal: 'Unpack it first' },
  { name: 'late-latin.txt', bytes: Buffer.from(`${'a '.repeat(40_000)}René.`, 'latin1'), refusal: 'is not in UTF-8' },
  { name: 'blank.md', bytes: '\ufeff \r\n', refusal: 'is empty' },
  { name: 'tags.html', bytes: '<html><body><p> </p></body></html>', refusal: 'is empty' },
  {
    name: 'frames.html',
    bytes: '<html><title>Salt</title><frameset><frame src="one.html"><noframes>No frames?</noframes></frameset></html>',
    refusal: 'Choose the file that holds the text',
  },
  { name: 'word.rtf', bytes: '{\\rtf1\\ansi The tide came in.}', refusal: 'is a Rich Text file' },
  {
    name: 'page.mht',
    bytes: `From: <Saved>\r\nReceived: ${'a'.repeat(5000)}\r\nMIME-Version: 1.0\r\n\r\n<html>`,
    refusal: 'web archive',
  },
  { name: 'mail.eml', bytes: 'Subject: Salt\rMIME-Version: 1.0\r\rThe tide came in.', refusal: 'is a saved mail' },
  { name: 'book.fb2', bytes: '\ufeff<?xml version="1.0"?>\n<FictionBook><p>One.</p>', refusal: 'is an XML file' },
  { name: 'printed.ps', bytes: '%!PS-Adobe-3.0\n(Mara) show', refusal: 'is a PostScript file' },
  {
    name: 'salt.md',
    bytes: '# Salt — a Taleweft series, readable\r\n\r\n---\r\nformat: taleweft-readable-1\r\nseries: Salt\r\n---\r\n',
    refusal: 'Take it with you → Import a series…',
  },
  { name: 'ascii.txt', bytes: '%PDF-1.4\nBT (Mara) Tj ET', refusal: 'is a PDF' },
])('$name is refused and nothing is stored', ({ name, bytes, refusal }) =>
  withFile(name, bytes, (path) => {
    expect(() => ingestSourceFile(path)).toThrow(refusal);
    expect(documentIdForFile(path)).toBeNull();
    expect(listDocuments()).toEqual([]);
  }),
);

test.each([
  { name: 'letter.txt', bytes: 'From: Ada\nTo: Ivo\n\nMIME-Version: 1.0 means nothing to me.' },
  {
    name: 'page.xhtml',
    bytes: '<?xml version="1.0"?>\n<!DOCTYPE html>\n<html xmlns="http://www.w3.org/1999/xhtml"><p>One.</p></html>',
  },
])('$name is read', ({ name, bytes }) =>
  withFile(name, bytes, (path) => expect(ingestSourceFile(path)).toMatchObject({ isNew: true })),
);

test('a readable file that was read as a manuscript before can be read to its end', () =>
  withFile('salt.md', '# Salt\n\n---\nformat: taleweft-readable-1\n---\n', (path) => {
    ingestSourceText('salt.md', readFileSync(path, 'utf8'), 'markdown');
    expect(ingestSourceFile(path)).toMatchObject({ isNew: false });
  }));

test('one text is one document, whatever its line ends and however it arrives', () =>
  withFile('book.md', '<html>🚀\r\nMara\r', (path) => {
    const { documentId } = ingestSourceFile(path);
    expect(getDocument(documentId)).toMatchObject({
      title: 'book.md',
      content: '<html>🚀\nMara\n',
      codepointLength: 13,
    });
    expect(documentIdForFile(path)).toBe(documentId);
    expect(ingestSourceText('again', '<html>🚀\nMara\n', 'markdown')).toMatchObject({ documentId, isNew: false });
    expect(ingestSourceText('pasted', '<html>🚀\nMara\n')).toMatchObject({ sourceFormat: 'html', isNew: true });
  }));

test.each([
  ['<title>Salt</title><style>p {}</style><p>One<br/>two</p><ul><li>a</li></ul>', 'Salt\nOne\ntwo\n\n- a'],
  ['<p><b>Note</p><p>a <i>b</i> c<em></p><b> </b>', 'Note\n\na *b* c'],
  ['&amp;lt; &lt;b&gt; &#233;&nbsp;&nbsp;&ldquo;so&mdash;&#x21;&rdquo; R&D', '&lt; <b> é “so—!” R&D'],
  ['<img src="a" alt="A map"><img alt="">', '[image: A map][image]'],
  ['<!--[if mso]><xml><w:View>Normal</w:View></xml><![endif]--><p>One<br class="c"/>two</p>', 'One\ntwo'],
  ['a<!-- <table><tr><td>cut</td></tr></table> --> b', 'a b'],
  ['<table><tr><td/><td>a<br>b|c</td></tr></table>', '|  | a b\\|c |\n| --- | --- |'],
])('HTML: %s', (html, text) => {
  expect(htmlToMarkdown(html).text).toBe(text);
});

const long = 'The tide came in. '.repeat(120).trim();

test.each([
  [
    '<p>a</p><p>***</p><p>&#42;&#42;&#42;</p><p>two crowns.*</p><p>b<hr>c</p>',
    'a\n\n***\n\n***\n\ntwo crowns.*\n\nb\n\n***\n\nc',
  ],
  ['<p>"I <3 you," she wrote, "and 2 < 3."</p><!-- < -->', '"I <3 you," she wrote, "and 2 < 3."'],
  ['<p>\ue000 <i>so</i> <b>it<p>is</b>', '\ue000 *so* it\n\nis'],
  ['<title>Salt</title><body><center><b>One</b></center>', 'Salt\n\nOne'],
  [
    '<h1><a\nname="a">Chapter\n1:</a>\n<i>Salt</i></h1><p>She had <i>never\nseen</i> it.</p><pre>Salt\nand tar</pre>',
    'Chapter 1: Salt\n\nShe had *never seen* it.\n\nSalt\nand tar',
  ],
  ['<hr><p><b>Chapter 1</b></p><p><b>Run</b>, she said.</p>', 'Chapter 1\n\n**Run**, she said.'],
  [
    `<table><tr><td>Home<br>Links</td><td><p>One.<br><br>${long}</p><table><tr><td>a</td><td>b</td></tr></table></td></tr></table>`,
    `Home\nLinks\n\nOne.\n\n${long}\n\n| a | b |\n| --- | --- |`,
  ],
  ['<table><tr><td>&nbsp;</td><td><h1>Salt</h1>One<p>Two</td></tr></table>', 'Salt\n\nOne\n\nTwo'],
])('a page that is new: %s', (html, text) => {
  expect(pageToMarkdown(html).text).toBe(text);
});

test('a page stays the document that it was, in a series that has read it', () =>
  withFile('book.html', '<p>One.</p><p>***</p><p>Two.</p>', (path) => {
    const { content } = getDocument(ingestSourceFile(path).documentId) ?? {};
    expect(content).toBe('One.\n\n***\n\nTwo.');
    const { documentId } = ingestSourceText('as before', 'One.\n\nTwo.', 'markdown');
    expect(ingestSourceFile(path)).toMatchObject({ documentId, isNew: false });
  }));

test.each([
  { name: 'book.fb2', bytes: '<?xml version="1.0"?>\r\n<body><p>One.</p></body>', before: 'One.' },
  { name: 'book.rtf', bytes: '{\\rtf1 One.}\r\n', before: '{\\rtf1 One.}\n' },
])('$name stays readable in a series that has begun to read it', ({ name, bytes, before }) =>
  withFile(name, bytes, (path) => {
    const { documentId } = ingestSourceText('as before', before, 'markdown');
    expect(ingestSourceFile(path)).toMatchObject({ documentId, isNew: false });
  }),
);

test('no page takes long, whatever it is made of', () => {
  const started = performance.now();
  for (const part of ['<', '<!--', '<td>', '<script>']) pageToMarkdown(part.repeat(100_000));
  expect(performance.now() - started).toBeLessThan(5000);
});

test.each([
  ['**Table 3: Ranges**:\n\n', 'Table 3: Ranges'],
  ['🚀\n# Ranges\n', ''],
  ['Too far up\n\n\n\n', ''],
])('the caption under %j', (above, caption) => {
  expect(detectTables(`${above}| a |\n| - |\nafter`)).toMatchObject([{ caption, markdown: '| a |\n| - |' }]);
});

test('chunks count code points, and a transcript is cut between its turns', () => {
  const turns = ['Human: 🚀 Who rang the bell at dawn?\n', 'Assistant: Mara did.\n\nShe rang it twice 🚀.\n'];
  const text = `\ufeff# Talk\n${turns.join('').repeat(3)}# Marsh\n${'🌿🌿🌿 '.repeat(40)}`;
  const chunks = chunkDocument(text, { maxTokens: 15, overlapTokens: 2 });
  for (const chunk of chunks) expect([...text].slice(chunk.charStart, chunk.charEnd).join('')).toBe(chunk.text);
  const talk = chunks.filter(({ segmentKind }) => segmentKind === 'transcript');
  expect(talk.map((chunk) => turns.findIndex((turn) => chunk.text.endsWith(turn)))).toEqual([0, 1, 0, 1, 0, 1]);
  expect(chunks[0]?.headerPath).toBe('Talk');
  expect(chunks.at(-1)).toMatchObject({ segmentKind: 'prose', headerPath: 'Marsh', charEnd: [...text].length });
});
