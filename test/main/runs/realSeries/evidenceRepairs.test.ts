import { readdirSync, renameSync, symlinkSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import Database from 'better-sqlite3';
import { expect } from 'vitest';
import { changeSeries, rowsOf, type Scratch, testRuns } from './harness';
import { BOOK_TEXT, QUOTES } from './installation';

const EVIDENCE = ['bible_fact_evidence', 'evidence_renormalize_log'];
const SECOND_CHAPTER = BOOK_TEXT.indexOf('# Chapter 2');

/** Rows as an early version wrote them: beside Mara's citation, each spanning the whole first chapter. */
const addChunkRows = (at: Scratch, quotes: string[]) =>
  changeSeries(
    at.main,
    ...quotes.map(
      (
        quote,
        index,
      ) => `INSERT INTO bible_fact_evidence (id, fact_id, document_id, quote, char_start, char_end, locator)
        SELECT 'old ${index}', fact_id, document_id, '${quote}', 0, ${SECOND_CHAPTER}, 'chunk'
        FROM bible_fact_evidence WHERE quote = '${QUOTES.pilot}' AND locator = 'exact'`,
    ),
  );
const oldRows = (at: Scratch) =>
  rowsOf(at.main, "SELECT locator, quote FROM bible_fact_evidence WHERE id LIKE 'old %' ORDER BY id");

const reclassify = (at: Scratch) => ({ KELMO_EVIDENCE_RECLASSIFY: at.main });
const renormalize = (at: Scratch) => ({ KELMO_QUOTE_RENORMALIZE: at.main });
const undoRenormalize = (at: Scratch) => ({ KELMO_QUOTE_RENORMALIZE_ROLLBACK: at.main });

let application: Database.Database;

testRuns([
  {
    name: 'empty quotes become context, after a backup that no later run replaces, and go back',
    prepare: (at) => addChunkRows(at, ['  ', 'the pilot']),
    variables: (at) => ({ ...reclassify(at), KELMO_EVIDENCE_RECLASSIFY_DRYRUN: '1' }),
    says: ['quote is empty): 1\n  character      1', 'DRY RUN — no rows written.'],
    next: [
      { variables: reclassify, writes: true, says: ['reclassified: 1 (expected 1)', 'RECLASSIFY OK'] },
      {
        variables: (at) => ({ KELMO_EVIDENCE_RECLASSIFY_ROLLBACK: at.main }),
        writes: true,
        says: "context rows restored to 'chunk': 1 (of 1)",
        restores: EVIDENCE,
        async check(at) {
          const backups = join(at.userData, 'backups');
          const kept = readdirSync(backups).sort();
          const states = await Promise.all(
            kept.map((one) => oldRows({ ...at, main: join(backups, one, 'taleweft.db') })),
          );
          expect(states).toMatchObject([
            [{ locator: 'chunk' }, { locator: 'chunk' }],
            [{ locator: 'context' }, { locator: 'chunk' }],
          ]);
          expect(await rowsOf(at.main, "SELECT method FROM fact_history WHERE act = 'changed' ORDER BY rowid")).toEqual(
            [{ method: 'sweep' }, { method: 'rollback' }],
          );
        },
      },
    ],
  },
  {
    name: 'a revealed fact that is left with nothing but context is named',
    prepare: (at) =>
      changeSeries(
        at.main,
        `UPDATE bible_fact_evidence SET locator = 'chunk', quote = '' WHERE quote = '${QUOTES.lamp}'`,
      ),
    variables: reclassify,
    writes: true,
    code: 1,
    says: ['  ✗ prop · Brass lamp · description', 'RECLASSIFY UNSOUND'],
  },
  {
    name: 'a quote is narrowed only inside its own span, and put back whole',
    prepare: (at) => addChunkRows(at, ['kept  the\nledger', QUOTES.lamp, 'words of no book']),
    variables: (at) => ({ ...renormalize(at), KELMO_QUOTE_RENORMALIZE_DRYRUN: '1' }),
    says: ['would NARROW:      1', 'out-of-window:     1', 'fabricated): 1', 'DRY RUN — no rows written.'],
    next: [
      {
        variables: renormalize,
        writes: true,
        says: 'RENORMALIZE OK',
        check: async (at) =>
          expect(await oldRows(at)).toMatchObject([
            { locator: 'exact', quote: 'kept the ledger' },
            { locator: 'chunk' },
            { locator: 'chunk' },
          ]),
      },
      {
        variables: (at) => ({ ...undoRenormalize(at), KELMO_QUOTE_RENORMALIZE_RUN: 'renorm-other' }),
        writes: true,
        says: 'restored: 0',
      },
      { variables: undoRenormalize, writes: true, says: ['restored: 1', 'ROLLBACK OK'], restores: EVIDENCE },
      { variables: renormalize, writes: true, says: 'narrowed: 1' },
      {
        // As when the author chooses a passage for the claim.
        prepare: (at) =>
          changeSeries(at.main, "UPDATE bible_fact_evidence SET locator = 'recovered' WHERE id = 'old 0'"),
        variables: undoRenormalize,
        writes: true,
        says: ['restored: 0', 'and kept: 1', 'ROLLBACK OK'],
        check: async (at) => expect((await oldRows(at))[0]).toMatchObject({ locator: 'recovered' }),
      },
    ],
  },
  {
    name: 'a repair refuses while the application is open',
    prepare(at) {
      application = new Database(join(at.userData, 'running.lock'));
      application.exec('BEGIN EXCLUSIVE');
    },
    variables: reclassify,
    code: 1,
    says: 'Taleweft is open',
    next: [
      {
        // The series lies on another disk, and is named by where it really is.
        prepare(at) {
          renameSync(dirname(at.third), join(at.cwd, 'elsewhere'));
          symlinkSync(join(at.cwd, 'elsewhere'), dirname(at.third), 'junction');
        },
        variables: (at) => ({ KELMO_EVIDENCE_RECLASSIFY: join(at.cwd, 'elsewhere', 'taleweft.db') }),
        code: 1,
        says: 'Taleweft is open',
      },
      {
        variables: (at) => ({ KELMO_PAYLOAD_REPAIR: at.second }),
        code: 1,
        says: 'DB IS NOT FREE',
        check: () => application.close(),
      },
    ],
  },
  {
    name: 'a mistyped path is no empty series',
    variables: (at) => ({ KELMO_EVIDENCE_RECLASSIFY: `${at.main}x` }),
    code: 1,
    says: 'There is no database at',
    next: [
      {
        prepare: (at) => writeFileSync(`${at.main}x`, ''),
        variables: (at) => ({ KELMO_EVIDENCE_RECLASSIFY: `${at.main}x` }),
        code: 1,
        says: 'is not the database of a series',
      },
    ],
  },
]);
