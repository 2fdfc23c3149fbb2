/*
 * Checks the readable export end to end: a made-up series is written to one text file, imported
 * back on a separate registry, and then imported again with additions and deliberate faults.
 * `checkAll` fixes the order. The text from `checkExport` first proves that an unknown kind is
 * refused, then loses that section and feeds the round trip, the surprises and the refusals. The
 * checks share one receiver registry, so those that count series depend on what ran before.
 * Bundles are tried last with their own series.
 */
import { copyFileSync, existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { messageOf } from '../../../../shared/common/unknownValues';
import { NOT_INCLUDED_SENTENCE } from '../../../../shared/exchange/readable/format';
import { readSeriesFile } from '../../../db/database';
import { listCandidatesByStatus } from '../../../db/queries/ingestion/candidates';
import { listSeries } from '../../../db/queries/series/series';
import { importBundle } from '../../../services/exchange/bundle/importBundle';
import { writeBundle } from '../../../services/exchange/bundle/writeBundle';
import { writeReadable } from '../../../services/exchange/readable/readableFile';
import { importReadable } from '../../../services/exchange/readable/readableImport';
import { previewReadable } from '../../../services/exchange/readable/readablePreview';
import { seriesPaths } from '../../../services/series/seriesFolders';
import { stackOf } from '../../kit/closings';
import { type Recorder, selfCheck } from '../../kit/selfCheck';
import { withTemporaryFolder, withTemporaryRegistry } from '../../kit/series';
import {
  buildSeries,
  compareCarried,
  differences,
  HISTORY,
  hashOf,
  MADE_BY,
  MANUSCRIPT,
  SECRET,
  select,
} from './fixture';
import { checkLiveSeries } from './liveSeries';

/** `root` is the sender's computer, and `userDataDir` that of the receiver, whose registry is open. */
type Machines = Recorder & { root: string; userDataDir: string };

const pendingCandidates = (dbPath: string) => readSeriesFile(dbPath, () => listCandidatesByStatus('pending'));

/**
 * Gives one record in the file's own form, frontmatter then a fenced JSON block, ending in a
 * newline so that it can be appended to an export.
 */
const record = (frontmatter: string, row: object): string =>
  `---\n${frontmatter}\n---\n\`\`\`json\n${JSON.stringify(row, null, 2)}\n\`\`\`\n`;

/**
 * Overwrites a file of the same name in `root`; the refusal checks reuse `bad.md` this way, one
 * body after another.
 */
function saved({ root }: Machines, name: string, text: string): string {
  writeFileSync(join(root, name), text);
  return join(root, name);
}

/**
 * Turns a rejected import into its message. An import that unexpectedly succeeds gives
 * `(imported)`, which matches none of the expected patterns and so fails the check.
 */
const refusalOf = (machines: Machines, text: string): Promise<string> =>
  importReadable({ ...machines, file: saved(machines, 'bad.md', text) }).then(() => '(imported)', messageOf);

/** Answers the text of the file. */
async function checkExport({ ok, root }: Machines, sourceDbPath: string): Promise<string> {
  // Hashed before the export runs, to be compared with the file afterwards.
  const before = hashOf(sourceDbPath);
  // The description has two lines, so the header has to cope with a line break.
  const series = { name: 'Harbour Gate', description: 'the gate corpus\nwith a second line' };
  const destFile = join(root, 'harbour-gate-readable.md');
  const { records, excluded } = await writeReadable({ series, sourceDbPath, destFile, madeBy: MADE_BY });
  const text = readFileSync(destFile, 'utf8');
  // In WAL mode a write lands in the `-wal` file first, so the main file's hash alone could miss
  // it. A `-wal` that is absent or has size 0 passes.
  ok(
    '1. the source database is unchanged by the export (its bytes hashed; no frame written to a -wal)',
    hashOf(sourceDbPath) === before && !statSync(`${sourceDbPath}-wal`, { throwIfNoEntry: false })?.size,
  );
  ok(
    '2. one file, opening with the header and what it leaves out',
    text.includes('format: taleweft-readable') && text.includes(NOT_INCLUDED_SENTENCE),
  );
  ok(
    '3. a record is frontmatter + a JSON block, and a JSON column is real JSON',
    text.includes('---\nkind: character\ntable: character_profiles\nname: "Aurélien Sarrow"\n---\n```json\n') &&
      text.includes('\n  "aliases": [\n    "Bastien Morel",\n'),
  );
  // Asks for both halves: the value is absent from the text, and the table is named among the
  // exclusions. Either alone could hold by accident.
  ok('4. no credential travels', !text.includes(SECRET) && 'saved_credentials' in excluded);
  // The stored path has single backslashes, which JSON doubles, so the search is for the doubled
  // form.
  ok(
    '5. a manuscript path is its basename',
    text.includes('"source_path": "harbour.txt"') && !text.includes('F:\\\\books'),
  );
  ok('6. History is left out, and the file says so', !text.includes(HISTORY) && excluded.record_saves === 'History');
  ok('7. her placements travel (graph_layout placed by hand)', records.graph_layout === 1);
  // `checkAll` creates `brand_new_kind` with one row through the extra SQL, so a count of 1 means
  // that the unknown table was carried.
  ok('8. a table nobody listed is carried by default', records.brand_new_kind === 1);
  return text;
}

async function checkRoundTrip(machines: Machines, sourceDbPath: string, text: string): Promise<void> {
  const { ok } = machines;
  const { dbPath, name } = (await importReadable({ ...machines, file: saved(machines, 'round.md', text) })).series;
  // `brand_new_kind` was cut from the text before this import, and `documents` differs by design
  // because its path shrinks to a basename. Check 11 looks at the manuscript separately.
  const differing = differences(compareCarried(sourceDbPath, dbPath, ['brand_new_kind', 'documents']));
  ok('10. every carried table comes back row for row', differing === '', differing);
  const [manuscript] = select(dbPath, "SELECT content, source_path FROM documents WHERE id = 'd1'");
  ok(
    '11. a manuscript comes back whole (text with --- and ``` inside it)',
    manuscript?.content === MANUSCRIPT && manuscript.source_path === 'harbour.txt',
  );
  // Expects exactly one series, so this has to be the receiver's first successful import. It also
  // means that the refused import of check 9 must have left nothing in the list.
  ok("12. the new series is in the list, under the file's name", name === 'Harbour Gate' && listSeries().length === 1);
  const waiting = pendingCandidates(dbPath);
  // The fixture ties Portalet to Hollis Crane without giving the latter a profile. Comparing the
  // joined list also fails if anything else is waiting.
  ok(
    '13. a name the file points at but holds no record of waits as a new character',
    waiting.map(({ candidateType, title }) => `${candidateType} ${title}`).join() === 'character Hollis Crane' &&
      waiting.every(({ rationale }) => rationale.includes('no record of its own')),
    waiting.map(({ title }) => title),
  );
}

async function checkSurprises(machines: Machines, text: string): Promise<void> {
  const { ok } = machines;
  // The first name already has a record in the file, so adding it again makes a duplicate; the
  // last appears just as the end of a tie.
  const [pilot, cook, sergeant] = ['Aurélien Sarrow', "Also a ship's cook.", 'Sergeant Abel Fournet'];
  const added = [
    record(`kind: character\nname: "${pilot}"`, { name: pilot, occupation: cook, aliases: ['Luc Ambrose'] }),
    record(`kind: tie\nname: "Portalet → ${sergeant}"`, {
      from_ref: 'Portalet',
      to_ref: sergeant,
      rel_type: 'COLLEAGUE',
    }),
  ];
  const file = saved(machines, 'surprises-readable.md', text + added.join('\n'));
  const { problems, surprises } = await previewReadable(file);
  // Hollis Crane is filtered out because the fixture's own text already raises that surprise. What
  // remains must be the two added here, and the preview runs before the import so that it can't
  // draw on its results.
  ok(
    '14. the preview lists both surprises, with lines, before anything is written',
    problems.length === 0 &&
      surprises.filter(({ name }) => name !== 'Hollis Crane').length === 2 &&
      surprises.every(({ lines }) => lines.length > 0),
  );

  // `nameOverride` keeps this import apart by name from the one the round trip left in the same
  // registry.
  const { dbPath } = (await importReadable({ ...machines, file, nameOverride: 'Surprises Gate' })).series;
  const characters = pendingCandidates(dbPath).filter(({ candidateType }) => candidateType === 'character');
  const second = characters.find(({ title }) => title === pilot);
  // The waiting candidate must carry the second record's occupation, which shows that its fields
  // were kept and not just its name.
  ok(
    '15. a record named twice: the first is imported, the second waits carrying its fields',
    second?.payload.occupation === cook && second.rationale.includes('twice'),
  );
  // The other half of check 15: the imported profile must still have the first record's
  // occupation, not the one from the duplicate.
  ok(
    '16. …and the record she had is untouched',
    select(dbPath, `SELECT occupation FROM character_profiles WHERE name = '${pilot}'`)[0]?.occupation ===
      'A harbour pilot.',
  );
  // Two things must hold together: the tie's row is in the database although its target has no
  // record, and that target waits among the candidates.
  ok(
    '17. a tie to a new name is kept, and the name waits as a new character',
    select(dbPath, `SELECT 1 FROM character_relationships WHERE to_ref = '${sergeant}'`).length === 1 &&
      characters.some(({ title }) => title === sergeant),
  );

  // Whoever keeps this folder gets the file to try by hand.
  if (!existsSync('.charter-run')) return;
  // Reached when `.charter-run` already exists in the working directory; the check doesn't create
  // that folder on its own.
  const kept = join('.charter-run', '93-01');
  mkdirSync(kept, { recursive: true });
  copyFileSync(file, join(kept, basename(file)));
}

/**
 * Apart from the first, each body is the good text with a fault put in, so the refusal can be
 * traced to that fault. A pattern has to match the message, and the receiver must hold the same
 * series as before.
 */
async function checkRefusals(machines: Machines, text: string): Promise<void> {
  // Anchor for the edits to Portalet's record: the string is replaced by itself plus the fault, so
  // the rest of that record stays valid.
  const inspector = '"occupation": "An inspector."';
  // Reused for two cases. With id `d1` it repeats the fixture's manuscript. Under `d2` and `d3`
  // the ids are distinct but the other fields equal, so the UNIQUE failure has to come from
  // something other than the id.
  const again = { id: 'd1', title: 'Again', content: 'x', content_hash: 'h2' };
  const refusals: [label: string, body: string, message: RegExp][] = [
    [
      '18. a file that is not a readable file is refused in one sentence',
      '# My notes\n\nhello\n',
      /not a Taleweft readable file/,
    ],
    [
      '19. broken JSON is refused with its line',
      text.replace(inspector, `${inspector},,`),
      /Line \d+ \(character “Portalet”\): The JSON block is not valid JSON/,
    ],
    [
      '20. a field this build does not have is refused with its line',
      text.replace(inspector, `${inspector}, "shoe_size": 9`),
      /no field "shoe_size"/,
    ],
    [
      '21. a YAML tag in the frontmatter is reported, never obeyed',
      text.replace('name: Portalet\n', 'name: !!js/function "x"\n'),
      /form this file does not allow/,
    ],
    [
      '22. an id named twice (no approval queue for it) is refused with both lines',
      text + record('kind: manuscript\nname: Again\nid: d1', again),
      /given twice \(lines \d+, \d+\)/,
    ],
    [
      '22b. a record that points at one the file lacks is refused, and what was written is taken back',
      text + record('kind: arrangements', { id: 'a1', book_id: 'gone', name: 'Default' }),
      /does not hold\. 1 × arrangements → books\.$/,
    ],
    [
      '22c. a record that breaks a rule of its table is refused with its line',
      text + ['d2', 'd3'].map((id) => record('kind: manuscript\nname: Again', { ...again, id })).join(''),
      /Line \d+ \(manuscript “Again”\): UNIQUE constraint failed/,
    ],
    [
      '22d. a record without its key is refused with its line',
      text + record('kind: character\nname: Nobody', { occupation: 'A ghost.' }),
      /Line \d+ \(character “Nobody”\): This record has no "name"/,
    ],
  ];
  // Sums up the receiver as one string, the number of listed series and then the folder names, as
  // in `2 a,b`. This catches both a leftover list entry and a leftover folder.
  const held = (): string => `${listSeries().length} ${readdirSync(join(machines.userDataDir, 'series'))}`;
  const before = held();
  for (const [label, body, expected] of refusals) {
    const message = await refusalOf(machines, body);
    // The baseline is taken once before the loop, so anything a refused import leaves behind also
    // fails the checks after it. The message is cut to 160 characters for the report.
    machines.ok(label, expected.test(message) && held() === before, message.slice(0, 160));
  }
}

/**
 * `travel` builds a series with one extra table, bundles it and imports it, using the lower-cased
 * name as slug. Exactly one of `dbPath` and `failure` comes back, so a check can print the reason
 * beside its result.
 */
async function checkBundles({ ok, root, userDataDir }: Machines): Promise<void> {
  async function travel(name: string, table: string): Promise<{ dbPath?: string; failure?: string }> {
    const slug = name.toLowerCase();
    const { folder, dbPath } = seriesPaths(root, slug);
    await buildSeries(dbPath, table);
    const file = join(root, `${slug}.kelmobundle`);
    const series = { name, slug, description: '' };
    await writeBundle({ series, sourceDbPath: dbPath, seriesDir: folder, destFile: file, appVersion: '9.9.9' });
    // Only the import's rejection is turned into a `failure`. An error while building or bundling
    // still throws, as that is trouble with the set-up and not a result.
    return importBundle({ file, userDataDir }).then(
      (imported) => imported.series,
      (failure) => ({ failure: messageOf(failure).slice(0, 160) }),
    );
  }
  const old = await travel(
    'Old',
    "CREATE TABLE costume_items (id TEXT PRIMARY KEY, name TEXT); INSERT INTO costume_items VALUES ('c1', 'a top hat')",
  );
  ok('23. a bundle holding a retired table imports (75-02b)', old.dbPath !== undefined, old.failure);
  const { dbPath, failure } = await travel(
    'Newer',
    "CREATE TABLE truly_unknown_table (id TEXT PRIMARY KEY); INSERT INTO truly_unknown_table VALUES ('u1')",
  );
  // `dbPath` is tested first, so a failed import reports its message instead of making `select`
  // throw. Reading the row back shows that the contents came along, not just an empty table.
  ok(
    '24. …and a table this build has never heard of still travels, rows and all (unchanged)',
    dbPath !== undefined && select(dbPath, 'SELECT id FROM truly_unknown_table')[0]?.id === 'u1',
    failure,
  );
}

async function checkAll(machines: Machines): Promise<void> {
  const { ok, root, userDataDir } = machines;
  console.log(`  temp root (NEVER the real userData): ${root}`);
  const { dbPath } = seriesPaths(root, 'harbour-gate');
  await buildSeries(dbPath, "CREATE TABLE brand_new_kind (note TEXT); INSERT INTO brand_new_kind VALUES ('new')");
  const whole = await checkExport(machines, dbPath);
  // Uses the export before the unknown section is cut. The same table that check 8 saw carried out
  // must be refused on the way in, with its line and kind named.
  const refusal = await refusalOf(machines, whole);
  ok('9. a kind this build does not have is refused, by line', /Line \d+ \(brand_new_kind/.test(refusal), refusal);

  // Cuts the unknown section so that the later imports aren't refused for it. The `s` flag lets
  // the dot cross line breaks, and the lazy match stops at the first closing fence followed by a
  // blank line, which is enough for a section with a single record.
  const text = whole.replace(/# Brand new kind\n.*?\n```\n\n/s, '');
  // The round trip comes first because it expects an otherwise empty list; the imports after it
  // add to the same registry.
  await checkRoundTrip(machines, dbPath, text);
  await checkSurprises(machines, text);
  await checkRefusals(machines, text);
  await checkBundles(machines);
  await checkLiveSeries(machines, root, userDataDir);
}

export const runReadableSmoke = (): Promise<number> =>
  selfCheck(
    {
      name: 'READABLE',
      banner: 'READABLE smoke — one file another AI can read, out and back (93-01)',
      closing: {
        // Shortens each failed label to its first word, so `22b. a record that points at…` is
        // listed as `22b.`. This is why the labels must start with their number.
        failed: ({ failed, count, labels }) =>
          `READABLE_FAIL ${failed}/${count} — ${labels.map((label) => label.split(' ')[0]).join(' | ')}`,
        escaped: { line: (failure) => `  ✗ FATAL — ${stackOf(failure)}`, label: 'fatal' },
      },
    },
    (recorder) =>
      withTemporaryFolder((root) =>
        withTemporaryRegistry((userDataDir) => checkAll({ ...recorder, root, userDataDir })),
      ),
  );
