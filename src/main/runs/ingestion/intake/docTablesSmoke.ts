/*
 * Follows tables from HTML or Markdown through conversion, detection, chunking, storage, a hand
 * edit and its revert, and asserts each stage. The stages share one recorder and one empty series.
 * The tables that checkCapture finds in REFERENCE are the ones checkEditing stores, so detection
 * has to run first and its failure shows in both. A captured table is known by a codepoint span
 * into its document together with a copy of its Markdown, and much of the checking is that the two
 * still agree.
 */
import { codePointCount, sliceByCodepoint } from '../../../../shared/common/codePoints';
import { messageOf } from '../../../../shared/common/unknownValues';
import { isTableRowLine, parseGfmTable, serializeGfmTable } from '../../../../shared/ingestion/gfmTable';
import { tableBody } from '../../../../shared/ingestion/tableBody';
import type { DocumentTable } from '../../../../shared/types/ingestion/documentTable';
import { getRawDatabase } from '../../../db/database';
import { getDocument, insertDocumentIfNew } from '../../../db/queries/facts/documents';
import {
  insertDocumentTables,
  listAllTablesWithSource,
  listTablesForDocument,
  revertTableBody,
  saveTableBody,
} from '../../../db/queries/ingestion/documentTables';
import { chunkDocument } from '../../../services/ingestion/intake/chunker';
import { htmlToMarkdown } from '../../../services/ingestion/intake/htmlToMarkdown';
import { type DetectedTable, detectTables } from '../../../services/ingestion/intake/tableCapture';
import { pairs, type Recorder, type SelfCheckOptions, selfCheck } from '../../kit/selfCheck';
import { withEmptySeries } from '../../kit/series';

/**
 * Holds what the conversion has to cope with: attributes, entities, emphasis inside cells and
 * prose directly before and after the table, all without line breaks between the tags.
 */
const MODEL_ANSWER = [
  '<p>Here is how that timeline locks into place:</p><h3>The Timeline Anchor</h3>',
  '<table><thead><tr><th align="left">Dialect Lean</th><th align="left">The &quot;Vibe&quot; <em>aloud</em></th></tr></thead><tbody>',
  '<tr><td><strong>French-leaning</strong></td><td><strong>Fluid &amp; Nasal:</strong> They glide.</td></tr>',
  '<tr><td><strong>Spanish-leaning</strong></td><td><strong>Crisp &amp; Trilled:</strong> They bite.</td></tr>',
  '</tbody></table><p>And the math is perfect.</p>',
].join('');

/**
 * The pipe is also the column separator, so this cell survives only if it is escaped on writing
 * and restored on parsing.
 */
const PIPED_CELL = 'code-named "A|B"';
const notesTable = (notes: string): string => serializeGfmTable({ header: ['Name', 'Notes'], rows: [['Mara', notes]] });

const VEHICLE = [
  'Skimmer Mk II',
  'Carries four and a pilot over broken ground without touching it',
  '1,200 km',
  'light',
];
/**
 * The cells of one row hold 89 characters, so 120 rows pass 10,000 before any pipe is counted. The
 * rows are all the same array, which is harmless as long as they are only read.
 */
const bigTable = (rows: number): string =>
  serializeGfmTable({ header: ['Vehicle', 'Capability', 'Range', 'Armour'], rows: Array(rows).fill(VEHICLE) });

const documentOf = (...blocks: string[]): string => `${blocks.join('\n\n')}\n`;
/**
 * The two tables sit at different heading depths, so that their header paths differ, and the first
 * one carries the piped cell through detection and storage.
 */
const REFERENCE = documentOf(
  ...['# Reference', 'Some prose first.', notesTable(PIPED_CELL)],
  ...['## Vehicles', 'More prose.', bigTable(3), 'Trailing prose.'],
);
const REALISTIC = documentOf('# Notes', 'Prose before.', bigTable(43), 'Prose after.');
const OVERSIZED = documentOf('# Notes', bigTable(120));

const slicesBack = (content: string, { charStart, charEnd, markdown }: DetectedTable): boolean =>
  sliceByCodepoint(content, charStart, charEnd) === markdown;

function checkConversion({ ok }: Recorder): void {
  const { text, tablesConverted } = htmlToMarkdown(MODEL_ANSWER);
  // Keeps just the lines that look like table rows, since the parser is to be given the table
  // without the prose around it.
  const table = parseGfmTable(text.split('\n').filter(isTableRowLine).join('\n'));
  ok(
    '1. AC-1 — a real Gemini <table> becomes a GFM table with the source row and column counts',
    tablesConverted === 1 && table?.header.length === 2 && table.rows.length === 2,
    pairs({ converted: tablesConverted, cols: table?.header.length, rows: table?.rows.length }),
  );
  // The expected cells are plain: the bold tags leave no marks and the entity has become an
  // ampersand. The empty default lets a missing cell fail the check instead of throwing.
  const [lean, sound = ''] = table?.rows[0] ?? [];
  ok(
    '2. ⭐ AC-1 — NO TWO CELLS ARE CONCATENATED (the defect: "French-leaningFluid & Nasal:")',
    !text.includes('French-leaningFluid') && lean === 'French-leaning' && sound.startsWith('Fluid & Nasal:'),
    table?.rows[0],
  );
  ok(
    '2b. and the surrounding prose survives unchanged around it',
    text.includes('Here is how that timeline locks into place:') && text.includes('And the math is perfect.'),
  );
  const piped = parseGfmTable(notesTable(PIPED_CELL))?.rows[0];
  ok(
    '3. a `|` inside a cell round-trips serialize → parse unchanged (escaping lives in ONE place)',
    piped?.[1] === PIPED_CELL,
    piped,
  );
  // With no rows there is no header to build from, so the table must count as fallen back and not
  // as converted, and no pipe may be left in the text.
  const rowless = htmlToMarkdown('<p>before</p><table><tbody></tbody></table><p>after</p>');
  ok(
    '4. a degenerate <table> (no rows) takes the COUNTED fallback and reports it, never a malformed table',
    rowless.tablesFellBack === 1 && rowless.tablesConverted === 0 && !rowless.text.includes('|'),
    pairs({ fell: rowless.tablesFellBack, conv: rowless.tablesConverted }),
  );
  // The second row has one cell under a header of two. Such a table counts once as converted and
  // once as padded.
  const ragged = htmlToMarkdown('<table><tr><th>A</th><th>B</th></tr><tr><td>only one</td></tr></table>');
  const cols = parseGfmTable(ragged.text)?.header.length;
  ok(
    '4b. a RAGGED table (a colspan) is padded to the header width and COUNTED — still a table, not prose',
    ragged.tablesConverted === 1 && ragged.tablesPadded === 1 && cols === 2,
    pairs({ padded: ragged.tablesPadded, cols }),
  );
}

/**
 * Turns a throwing detector into an empty result with a message, so that the check fails by name
 * and the later checks still run.
 */
function tryDetect(content: string): { found: DetectedTable[]; detail: string } {
  try {
    const found = detectTables(content);
    return { found, detail: `found=${found.length}` };
  } catch (failure) {
    return { found: [], detail: `detector threw: ${messageOf(failure)}` };
  }
}

function checkCapture({ ok }: Recorder): DetectedTable[] {
  const { found, detail } = tryDetect(REFERENCE);
  // The count is tested first because every() is true for an empty list.
  ok(
    '5. AC-2 — every captured span slices its own markdown back out of the content, exactly',
    found.length === 2 && found.every((table) => slicesBack(REFERENCE, table)),
    detail,
  );
  const paths = found.map(({ headerPath }) => headerPath).join(' | ');
  ok(
    "5b. and each carries the header chain it sat under (half of 'where did this come from')",
    paths === 'Reference | Reference > Vehicles',
    paths,
  );
  // The spans of a converted table point into the converted Markdown, so they are sliced from that
  // text and not from the HTML.
  const { text } = htmlToMarkdown(MODEL_ANSWER);
  const converted = tryDetect(text).found;
  ok(
    '6. AC-3 — a Markdown-native table and an HTML-converted one produce the same SHAPE of row',
    converted.length === 1 &&
      converted.every((table) => slicesBack(text, table)) &&
      [converted[0], found[0]].every((table) => parseGfmTable(table?.markdown ?? '')),
    `html=${converted.length}`,
  );
  return found;
}

function checkChunking({ ok }: Recorder): void {
  const fitting = bigTable(43);
  const around = chunkDocument(REALISTIC);
  ok(
    '7. AC-4 — a table at the real corpus maximum (~4.2k chars) is wholly inside ONE chunk',
    fitting.length > 4000 && around.some(({ text }) => text.includes(fitting)),
    pairs({ tableChars: fitting.length, chunks: around.length }),
  );
  const { length } = bigTable(120);
  // The heading before it has no pipe, so the first pipe is where the table starts. indexOf counts
  // string units while chunk ends count codepoints; the two agree here because the text is plain
  // ASCII.
  const start = OVERSIZED.indexOf('|');
  const chunks = chunkDocument(OVERSIZED);
  // Keeps the cuts strictly inside the table. A chunk end is exclusive, so a cut between rows has
  // the newline at end - 1, in the earlier chunk. At least one such cut is required, or the check
  // would prove nothing.
  const ends = chunks.map(({ charEnd }) => charEnd).filter((end) => end > start && end < start + length);
  ok(
    '8. AC-4 — a table ABOVE the ceiling splits only at a ROW boundary: every chunk END inside the table sits exactly at an end-of-row offset',
    length > 8800 && ends.length > 0 && ends.every((end) => OVERSIZED[end - 1] === '\n'),
    pairs({ tableChars: length, chunks: chunks.length, ends }),
  );
}

/**
 * Rows listed for one document are combined with its content here, because tableBody may have to
 * read the table from its span. A missing table gives undefined.
 */
const resolved = (table?: DocumentTable) => table && tableBody({ ...table, documentContent: REFERENCE });

function checkEditing({ ok }: Recorder, found: DetectedTable[]): void {
  // The document goes in first, as its id is what the table rows refer to.
  const { id: documentId } = insertDocumentIfNew({
    title: 'reference.md',
    kind: 'file',
    content: REFERENCE,
    contentHash: 'doc-tables-smoke-hash',
    byteSize: Buffer.byteLength(REFERENCE),
    codepointLength: codePointCount(REFERENCE),
  });
  insertDocumentTables(found.map((table) => ({ ...table, documentId, sourceFormat: 'markdown' })));
  const rows = listTablesForDocument(documentId);
  const [captured] = rows;
  ok(
    '9a. AC-6 — an UNEDITED table reads from its span',
    rows.length === 2 && resolved(captured) === captured?.markdown,
    `rows=${rows.length}`,
  );
  const editWins = '9b. AC-6 — an EDITED table reads its own text (authored wins, checked FIRST)';
  // Without a table the remaining labels are reported as failures, so that they are counted and
  // not silently skipped.
  if (!captured) {
    const unreached = [
      '10. AC-5 — the edit did not touch the document',
      '10b. Revert returns it to the captured table',
    ];
    for (const label of [editWins, ...unreached])
      ok(label, false, 'no tables were captured, so there was nothing to edit');
    return;
  }

  const edit = notesTable('edited by hand');
  saveTableBody(captured.id, edit);
  // Reads the first row again and expects the same table, so the listing must keep its order after
  // an edit.
  const [edited] = listTablesForDocument(documentId);
  ok(editWins, resolved(edited) === edit && edited?.bodyMarkdown === edit);
  ok(
    '10. ⭐ AC-5 — the edit did not touch the document: content is byte-identical and the span still resolves to the table AS IT ARRIVED (the citation inside it is unharmed)',
    getDocument(documentId)?.content === REFERENCE && !!edited && slicesBack(REFERENCE, edited),
  );
  // The first table now differs from its capture because of the edit, so the comparison with the
  // captured Markdown starts at the second.
  const listed = listAllTablesWithSource();
  ok(
    '10c. the read path the PAGE uses returns every captured table with its document, resolved through the same two-source rule',
    listed.length === 2 &&
      listed.every((table) => table.documentTitle === 'reference.md' && table.documentContent === REFERENCE) &&
      listed.slice(1).every((table) => tableBody(table) === table.markdown),
    `rows=${listed.length}`,
  );
  // The row is fetched anew, since the object read earlier still holds the edited text.
  revertTableBody(captured.id);
  ok(
    '10b. and Revert returns it to the captured table — possible ONLY because capture was never overwritten',
    resolved(listTablesForDocument(documentId)[0]) === captured.markdown,
  );
}

function checkGuards({ ok }: Recorder): void {
  // An added header row would put words into a chunk that its span doesn't hold, and the equality
  // would fail. The oversized document is the one that is certain to split a table.
  ok(
    '11. 🔴 GUARD (27-01 pattern) — chunk text is an EXACT slice of its source, so nothing synthesizes a repeated header row onto a split table. A helpful header here is a provenance lie.',
    [REALISTIC, OVERSIZED, REFERENCE].every((source) =>
      chunkDocument(source).every(
        ({ charStart, charEnd, text }) => sliceByCodepoint(source, charStart, charEnd) === text,
      ),
    ),
  );
  ok(
    '12. AC-7 — a document with no table produces NO captured tables and no work',
    detectTables(documentOf('Chapter One.', 'The bell rang twice.')).length === 0,
  );
  ok(
    '12b. and a line of pipes that is not a table (no delimiter row) is not mistaken for one',
    detectTables('| this is not | a table |\nand this is prose\n').length === 0,
  );
  // pluck yields bare column names instead of row objects, which is what lets includes() compare
  // them with strings.
  const columns = getRawDatabase().prepare("SELECT name FROM pragma_table_info('document_tables')").pluck().all();
  ok(
    '13. AC-8 — document_tables exists with the span, the capture and the author copy',
    ['char_start', 'char_end', 'markdown', 'body_markdown', 'source_format', 'header_path'].every((name) =>
      columns.includes(name),
    ),
    columns.join(','),
  );
}

export async function runDocTablesSmoke(): Promise<number> {
  // Scripts read the number of failures from the exit code.
  let failures = 1;
  const closing: SelfCheckOptions['closing'] = {
    passed: ({ name, count }) =>
      `${name}_OK ${count} assertions · a real Gemini table keeps its columns · spans slice exactly · an edit leaves the document and the citation untouched · the page read path is reachable`,
    failed: ({ name, failed, labels }) => {
      failures = failed;
      return `${name}_FAIL ${failed}: ${labels.join(' | ')}`;
    },
    escaped: { line: (failure, { name }) => `${name}_FAIL threw: ${messageOf(failure)}`, onStderr: true },
  };
  const code = await selfCheck({ name: 'DOC_TABLES_SMOKE', closing }, (recorder) =>
    withEmptySeries(() => {
      checkConversion(recorder);
      const found = checkCapture(recorder);
      checkChunking(recorder);
      checkEditing(recorder, found);
      checkGuards(recorder);
    }),
  );
  // Three failed checks give 3. After a pass the counter still holds 1, so success has to be read
  // from the code.
  return code === 0 ? 0 : failures;
}
