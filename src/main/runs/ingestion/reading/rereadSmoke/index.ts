/*
 * Runs the reread checks in a temporary folder and an empty series, and adds two groups of its
 * own: files that intake must refuse, and triage labels tied to the description of the book. One
 * ledger is shared by the reading checks, the clearing by model and the book check, so those run
 * in a fixed order. The checks for unrecorded and interrupted readings set up ledgers of their
 * own.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { listDocuments } from '../../../../db/queries/facts/documents';
import { listChunksByDocument } from '../../../../db/queries/ingestion/ingestionChunks';
import { ingestSourceFile } from '../../../../services/ingestion/intake/intake';
import { notAManuscript } from '../../../../services/ingestion/intake/notAManuscript';
import { type Closing, stackOf } from '../../../kit/closings';
import { thrownBy } from '../../../kit/failures';
import { withNeutralProviderEnv } from '../../../kit/gateEnvNeutral';
import { type Recorder, selfCheck } from '../../../kit/selfCheck';
import { withEmptySeries, withTemporaryFolder } from '../../../kit/series';
import { writeManuscript } from '../../kit/zephyrwood';
import { A, BOOK, type Ledger, setUp, sheetFor, source } from './fixture';
import {
  checkBankedAnswers,
  checkClearingByModel,
  checkRereadings,
  checkReuseDecision,
  checkUnrecordedReading,
} from './readings';
import { checkShelves } from './shelves';

/**
 * All three junk files get these same bytes, so any difference between their refusals comes from
 * the extension.
 */
const GZIPPED = Buffer.concat([Buffer.from('1f8b080000000000', 'hex'), Buffer.from('not a book')]);

async function checkRefusedFiles({ ok }: Recorder, folder: string): Promise<void> {
  const collection = join(folder, 'shared-read.kelmocollection');
  const bundle = join(folder, 'shared-read.kelmobundle');
  const disguised = join(folder, 'looks-like-a-book.txt');
  const junk = [collection, bundle, disguised];
  for (const file of junk) writeFileSync(file, GZIPPED);
  // Turns a missing refusal into the word null, so the checks below fail with a readable detail
  // instead of throwing.
  const refusalOf = (file: string): string => notAManuscript(file) ?? 'null';
  ok(
    '11a  a collection and a bundle are named as collections, with where they go',
    [collection, bundle]
      .map(refusalOf)
      .every(
        (said) => /(collection|series bundle), not a manuscript/.test(said) && said.includes('Settings → Shelves'),
      ),
    refusalOf(collection),
  );
  ok(
    '11b  a binary file is refused whatever its extension',
    refusalOf(disguised).includes('not a text file'),
    refusalOf(disguised),
  );
  // The counterpart to the refusals: a check that turned every file away would pass 11a and 11b
  // but not this one.
  ok(
    '11c  a real manuscript is not refused',
    !notAManuscript(writeManuscript(folder, 'a-real-chapter.txt', source('honest'))),
  );

  const before = listDocuments().length;
  // Collects the error text of each intake, so one refusal does not hide the others. The document
  // count taken before and after shows that none left a row behind.
  const failures = await Promise.all(junk.map((file) => thrownBy(() => ingestSourceFile(file, { title: 'junk' }))));
  const refused = failures.filter((sentence) => /not a manuscript|not a text file/.test(sentence)).length;
  const after = listDocuments().length;
  ok(
    '11d  ★ intake refuses all three and writes no document',
    refused === 3 && after === before,
    `refused ${refused} · documents ${before} → ${after}`,
  );
  const unpriced = await thrownBy(() => sheetFor(collection, A));
  ok('11e  the cost sheet refuses to price it', unpriced.includes('not a manuscript'));
}

async function checkBookKey({ ok }: Recorder, { documentId, file }: Ledger): Promise<void> {
  // Counts only the passages that a model sorted. Those settled by other means are left out, since
  // these are the labels that the sheet's reuse counts refer to.
  const sorted = listChunksByDocument(documentId).filter(({ triageStage }) => triageStage === 'llm').length;
  const same = await sheetFor(file, A);
  ok(
    '12a  the same description re-sorts nothing',
    same.triageBookChanged === 0 && same.triageReused === sorted,
    `changed ${same.triageBookChanged} · reused ${same.triageReused}`,
  );
  // The title stays the same and only the logline differs, so the logline alone must be enough to
  // make the labels count as another book's.
  const changed = await sheetFor(file, A, { ...BOOK, logline: 'A new logline, written since.' });
  // Requiring at least one sorted passage keeps the check from passing on 0 === 0.
  ok(
    '12b  ★ a changed logline: every sorted passage is counted as sorted for another description',
    sorted > 0 && changed.triageBookChanged === sorted && changed.triageReused === 0,
    `changed ${changed.triageBookChanged} of ${sorted}`,
  );
}

/**
 * checkRereadings leaves pending rows of models A and B, and checkClearingByModel then deletes
 * A's, so the second cannot run without the first. checkBookKey can come last because it only
 * makes sheets and needs nothing but the labels from setUp.
 */
async function checkAll(recorder: Recorder, folder: string): Promise<void> {
  const one = await setUp(folder, 'one');
  // Many later checks compare a count with the number of worthy chunks. With none of them, those
  // would agree at zero and show nothing.
  recorder.ok('0  the fixture has worthy chunks to read', one.worthy.length >= 3, `worthy=${one.worthy.length}`);
  const pending = await checkRereadings(recorder, one);
  await checkUnrecordedReading(recorder, folder);
  await checkBankedAnswers(recorder, folder);
  checkClearingByModel(recorder, one, pending);
  checkReuseDecision(recorder);
  await checkShelves(recorder, folder);
  await checkRefusedFiles(recorder, folder);
  await checkBookKey(recorder, one);
}

/**
 * `escaped` covers an exception that leaves the checks themselves, which would otherwise end the
 * run without a counted failure.
 */
const closing: Closing = {
  passed: ({ count }) => `REREAD_SMOKE_OK ${count} assertions`,
  failed: ({ failed, count, labels }) => `REREAD_SMOKE_FAILED ${failed} of ${count}: ${labels.join(' · ')}`,
  escaped: { line: (failure) => `FAIL  the gate threw: ${stackOf(failure)}`, label: 'threw' },
};

export const runRereadSmoke = () =>
  selfCheck(
    { name: 'REREAD_SMOKE', banner: '═══ KELMO_REREAD_SMOKE (86-01) ═══', lines: 'detailed', closing },
    (recorder) =>
      withNeutralProviderEnv([], () =>
        withTemporaryFolder((folder) => withEmptySeries(() => checkAll(recorder, folder))),
      ),
  );
