/*
 * Checks that records which promotion creates carry the right canon marks, and that the columns
 * holding those marks exist with the expected defaults. The columns come first, because the later
 * steps read them back through `canonOf`. Then statements of the same shape are driven under an
 * `ai` hand and under an `author` hand, and one new record of each named kind is driven to see
 * that the stamp lands in its table. Last comes a search of the upgrade sources for table
 * rebuilds. The steps share one database, so each uses names of its own.
 */
import { isCatalogued } from '../../../../shared/facts/bibleFields';
import { getRawDatabase } from '../../../db/database';
import { insertRow, rowsOf } from '../../../db/queries/identity/tableRows';
import { subjectCanonTableNames } from '../../../db/subjectCanon';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { FACT_COLS } from '../../../services/ingestion/findings/recordFields';
import type { Recorder } from '../../kit/selfCheck';
import { listSourceFiles, readSource } from '../../kit/sourceText';
import { countCreateSites, countInPromotion, drive, errorsOf, NAMED_KINDS, quietCheck, stated } from './subjectDrives';

const TABLES = subjectCanonTableNames();

const json = JSON.stringify;

/**
 * Cuts the first row found under the name down to its two canon marks. With no such row the result
 * is undefined, which is why callers read it through `?.` and check separately that the row
 * exists.
 */
function canonOf(table: string, name: string) {
  const [row] = rowsOf(table, { name });
  return row && { in_canon: row.in_canon, canon_set_by: row.canon_set_by };
}

function checkColumns({ ok }: Recorder): void {
  ok(`1-pre the subject-table list must hold 7 tables — got ${TABLES.length}`, TABLES.length === 7);
  for (const table of TABLES) {
    const columns = getRawDatabase().prepare('SELECT name FROM pragma_table_info(?)').pluck().all(table);
    // The keys number the messages, so a missing `canon_set_at` on one table is reported as 1b
    // together with that table's name.
    for (const [number, column] of Object.entries({ '1a': 'in_canon', '1b': 'canon_set_at', '1c': 'canon_set_by' })) {
      ok(`${number} ${table} has no ${column} column`, columns.includes(column));
    }
  }
  // Neither canon column is named here, so whatever is read back comes from the schema's own
  // defaults.
  insertRow('character_profiles', { name: 'Pre-existing Row' });
  const row = canonOf('character_profiles', 'Pre-existing Row');
  ok(`2a a row inserted without the column must default to in_canon = 1 — got ${json(row)}`, row?.in_canon === 1);
  ok(
    `2b and canon_set_by stays NULL — it was born at its default, nobody signed it off — got ${json(row)}`,
    row?.canon_set_by === null,
  );
}

async function checkHands({ ok }: Recorder, graph: GraphClient): Promise<void> {
  const errors = errorsOf(
    await drive(graph, 'ai', 'the generation', [stated('character', 'Maubert', 'occupation', 'castle owner')]),
  );
  const proposed = canonOf('character_profiles', 'Maubert');
  // Existence is tested apart from the mark, so a refused create can't be mistaken for a wrongly
  // marked one. Drive errors are added to the message to show why a row is absent.
  ok(`3-pre the proposal must still CREATE its row — the canon axis marks, it does not refuse${errors}`, !!proposed);
  ok(
    `3a ★★ a proposal-disposition create must land in_canon = 0 — got ${json(proposed)}${errors}`,
    proposed?.in_canon === 0,
  );
  ok(`3b and the stamp must record WHO set it, not merely the value — got ${json(proposed)}`, !!proposed?.canon_set_by);

  // Only the hand changes what is expected: this statement has the same kind and field as
  // Maubert's, so a different `in_canon` can't be put down to its shape.
  const herErrors = errorsOf(
    await drive(graph, 'author', 'her own notes', [stated('character', 'Liesl', 'occupation', 'traveller')]),
  );
  const hers = canonOf('character_profiles', 'Liesl');
  ok(`4-pre the author-hand create must produce a row${herErrors}`, !!hers);
  ok(
    `4a ★★ the SAME shape under hand=author MUST stay canon — the discriminator is the disposition — got ${json(hers)}${herErrors}`,
    hers?.in_canon === 1,
  );
}

/** One function stamps all kinds, so its reach is tried table by table and not counted in the source. */
async function checkReach({ ok }: Recorder, graph: GraphClient): Promise<string> {
  ok(
    '5a promotion contains no stampSubjectCanon call — the axis is not wired',
    countInPromotion(/\bstampSubjectCanon\(kind,/g) > 0,
  );
  // A catalogued kind is given its first fact column as the field. The others have no such column
  // to offer and get an empty field name.
  const oneOfEach = NAMED_KINDS.map(({ kind }) =>
    stated(kind, `new ${kind}`, (isCatalogued(kind) && FACT_COLS[kind][0]) || '', 'something to check'),
  );
  await drive(graph, 'ai', 'one of each', oneOfEach);
  const rows = NAMED_KINDS.map(({ kind, table }) => canonOf(table, `new ${kind}`));
  // Both marks must match: 0 says the row is outside canon, and `promotion:create` says that the
  // create stamp put it there.
  const stamped = rows.filter((row) => row?.in_canon === 0 && row.canon_set_by === 'promotion:create').length;
  const createSites = countCreateSites();
  ok(
    `5b the stamp reaches ${stamped} site(s) for ${TABLES.length} subject tables — a hole no reader will find (createBranches=${createSites})`,
    stamped === TABLES.length,
  );
  return `${TABLES.length} tables, ${stamped} stamp sites of ${createSites} create sites`;
}

function checkNoRebuild({ ok }: Recorder): void {
  const upgrade = listSourceFiles().filter((file) => /^main\/db\/(upgrade\/|database\.ts)/.test(file));
  const text = upgrade.map(readSource).join('\n');
  // That module rebuilds whichever table it names, with the name put into its statements.
  const rebuilds = readSource('main/db/upgrade/rebuilds.ts');
  // A table counts as rebuilt if the upgrade text holds one of four SQL signs of a copy and swap,
  // or if the rebuild module names it. There the underscore is optional and case is ignored, so
  // `character_profiles` also finds `characterProfiles`.
  const rebuilt = TABLES.filter((table) => {
    const signs = [
      `${table}_new`,
      `INSERT INTO ${table}\\b[^;]*?SELECT`,
      `ALTER TABLE ${table} RENAME TO`,
      `DROP TABLE (IF EXISTS )?${table}\\b`,
    ];
    return new RegExp(signs.join('|'), 'i').test(text) || new RegExp(table.replace('_', '_?'), 'i').test(rebuilds);
  });
  ok(
    `6a a REBUILD path now exists on ${json(rebuilt)} — its explicit column list must copy in_canon/canon_set_at/canon_set_by, or the next rebuild erases every canon marking silently (database's migrateCanonFactColumns warning, generalized)`,
    rebuilt.length === 0,
  );
}

/** A record that promotion makes is in canon only when the text was the author's own. */
export const runProfileCanonSmoke = (): Promise<0 | 1> =>
  quietCheck(
    'PROFILE_CANON',
    (count, sites) => `PROFILE_CANON_OK ${count} (${sites}; proposal→0 / author→1 drives)`,
    async (recorder, graph, requests) => {
      checkColumns(recorder);
      await checkHands(recorder, graph);
      const sites = await checkReach(recorder, graph);
      checkNoRebuild(recorder);
      // This stands after every drive, so that requests made by any of them are counted.
      recorder.ok(`7 the gate must make no network call — made ${requests.length}`, requests.length === 0);
      return sites;
    },
  );
