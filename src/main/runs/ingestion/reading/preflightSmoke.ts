/*
 * Compares the ingest cost sheet with what triage and extraction then ask of scripted models. A
 * manuscript is priced while still unknown, taken in and triaged for two books; after that a
 * ledger is read, stopped partway, priced again and resumed. The checks share one database and
 * build on the rows that earlier ones stored, so their order matters. An uninterrupted reading of
 * the same ledger comes first and gives the signature that the resumed reading must match. All of
 * it runs with network requests refused and recorded, and the list of them must be empty at the
 * end.
 */
import { dirname } from 'node:path';
import type { BookContext } from '../../../../shared/types/ai/ai';
import type { IngestPreflight } from '../../../../shared/types/ingestion/preflight';
import { getRawDatabase } from '../../../db/database';
import { listCandidatesByDocument } from '../../../db/queries/ingestion/candidates';
import { addRunUsage, finishRun, openRun } from '../../../db/queries/ingestion/ingestionRuns';
import { ingestSpendAmount } from '../../../services/ingestion/preflight';
import { type Extractor, runExtraction } from '../../../services/ingestion/reading/extraction';
import { runTriage } from '../../../services/ingestion/reading/triage';
import { withNeutralProviderEnv } from '../../kit/gateEnvNeutral';
import { pairs, type Recorder, selfCheck } from '../../kit/selfCheck';
import { findModule } from '../../kit/sourceText';
import { scriptedExtractor, worthyClassifier } from '../kit/engines';
import { hallowayLedger, sheetUnder } from '../kit/halloway';
import { item, revealed } from '../kit/items';
import { refuseNetwork } from '../kit/network';
import { SECTIONS, takeIn, withManuscript, writeManuscript, ZEPHYRWOOD, zephyrwoodWith } from '../kit/zephyrwood';

const FILE_NAME = `kelmo-preflight-${process.pid}.md`;
/**
 * The notes section is the part that triage settles without the classifier, so the number of texts
 * asked about is one less than the number of chunks. Changing the sections changes that sum in
 * checkTriageReuse.
 */
const SAMPLE = zephyrwoodWith(SECTIONS.origins, SECTIONS.locket, SECTIONS.conversation, SECTIONS.notes);
const BANK_SAMPLE = hallowayLedger(30);
const OTHER_BOOK = { title: 'A Completely Different Novel', logline: 'Nothing whatsoever to do with a marsh village.' };
/**
 * Has to stay below the number of chunks the ledger is cut into. Otherwise the extractor would
 * finish before it throws, and there would be no rest to price or resume.
 */
const ANSWERED_BEFORE_THE_STOP = 11;

/**
 * The three names are the triage, extraction and escalation tiers, in that order. Extraction and
 * escalation share one model here. Because `more` is spread last, a caller's book replaces
 * ZEPHYRWOOD.
 */
const sheetOf = (filePath: string, more: { book?: BookContext; force?: boolean } = {}): Promise<IngestPreflight> =>
  sheetUnder('ollama', 'small,reader,reader', { filePath, book: ZEPHYRWOOD, ...more });

/**
 * Builds a new classifier on each call, so its `seen` list counts one triage only. A text with a
 * line that starts with a hyphen and a space is rated low, and everything else high, which is why
 * the ledger's chunks can all be treated as worth reading.
 */
const stubClassifier = () =>
  worthyClassifier((text) => ({
    type: /^Human:/m.test(text) ? 'transcript' : 'book_prose',
    worth: /^-\s/m.test(text) ? 'low' : 'high',
  }));

/** Every chunk names the same woman, so a reading leaves one candidate with a quotation from each. */
const bankingExtractor = (throwAfter?: number) =>
  scriptedExtractor(
    ({ id }) => {
      // The chunk id makes every quotation different, so the number of quotations on the one
      // candidate shows how many chunks contributed to it.
      const quote = revealed('occupation', `the ledger in the tower recorded them all (${id})`);
      return [item('character', 'Eliza Halloway', { occupation: 'ledger keeper' }, [quote])];
    },
    { throwAfter },
  );

/**
 * Reduces the candidates of a document to a string that can be compared between two separate
 * readings. Provenance enters only as a count, because the quotations carry chunk ids. Sorting by
 * the text of each row puts candidates of different type or title in a fixed order, whatever order
 * the query gives.
 */
const candidateSignature = (documentId: string): string =>
  JSON.stringify(
    listCandidatesByDocument(documentId)
      .map(({ candidateType, title, payload, fieldProvenance }) => [
        candidateType,
        title,
        payload,
        fieldProvenance.length,
      ])
      .sort(),
  );

/** Counts an update too, and a write to any table. */
const rowsWritten = (): unknown => getRawDatabase().prepare('SELECT total_changes()').pluck().get();

/**
 * Looks for a fragment within each sentence, so the checks depend on a few telling words and not
 * on the full wording.
 */
const mentions = ({ unknowable }: IngestPreflight, words: string): boolean =>
  unknowable.some((sentence) => sentence.includes(words));

/**
 * Must run before the file is taken in, since it expects a source without stored chunks or labels.
 * The sheet is returned so that checkTriageReuse can hold the prices against the real run.
 */
async function checkNewSource({ ok }: Recorder, file: string): Promise<IngestPreflight> {
  // SQLite's total_changes() grows with every row inserted, updated or deleted on the connection.
  // Equal values before and after the pricing therefore mean that nothing was written through it.
  const before = rowsWritten();
  const sheet = await sheetOf(file);
  const { known, worthyChunks, extractRequests, priorChanged, triageRequests, sourceTitle, steers } = sheet;
  ok('pricing a new source writes nothing', rowsWritten() === before);
  // Null stands for a count that cannot be known yet, which differs from zero: zero would promise
  // that no reading is needed. Which chunks are worth reading is only settled by triage.
  ok(
    'a source that was never sorted has no count of readings, and says so',
    !known &&
      worthyChunks === null &&
      extractRequests === null &&
      !priorChanged &&
      mentions(sheet, 'never been sorted'),
    sheet,
  );
  // Only triage can be counted at this point, so its requests are a lower bound and the basis has
  // to say so.
  const { count, basis } = ingestSpendAmount(sheet);
  ok('its amount is at least the requests of triage', basis === 'atLeast' && count === triageRequests, {
    count,
    basis,
  });
  ok(
    'the sheet names the file and the cold start',
    sourceTitle === FILE_NAME && /COLD start/.test(steers.join()),
    steers,
  );
  return sheet;
}

/**
 * Takes the sheet made before intake and checks it against a real triage, then alternates pricing
 * and triage. Each sheet has to be made before the triage it predicts, because a triage stores
 * labels that change the next price.
 */
async function checkTriageReuse({ ok }: Recorder, file: string, priced: IngestPreflight): Promise<void> {
  const { documentId, chunks } = takeIn(file);
  // Runs a triage and answers how many texts reached the classifier. Labels that are reused or
  // settled without a model do not show up in that number.
  async function askedFor(book: BookContext): Promise<number> {
    const classifier = stubClassifier();
    await runTriage(documentId, { classifier, book });
    return classifier.seen.length;
  }
  const asked = await askedFor(ZEPHYRWOOD);
  // Three numbers must agree: if the file is cut into 8 chunks, the sheet must have said 8 chunks
  // and 7 triage requests, and the classifier must have seen 7 texts.
  ok(
    'the run cuts and asks exactly what was priced, and the confident notes cost nothing',
    priced.chunks === chunks.length && priced.triageRequests === asked && asked === chunks.length - 1,
    pairs({ priced: priced.triageRequests, asked, chunks: chunks.length }),
  );
  const same = await sheetOf(file);
  ok(
    'for the same book every label is priced as reused',
    same.triageReused === asked && same.triageRequests === 0,
    same,
  );
  ok('and a second triage asks for none', (await askedFor(ZEPHYRWOOD)) === 0);
  // Priced while the stored labels still belong to ZEPHYRWOOD. After the triage for OTHER_BOOK
  // below, the same sheet would find labels it can reuse.
  const other = await sheetOf(file, { book: OTHER_BOOK });
  ok(
    'for another book every label is priced again',
    other.triageBookChanged === asked && other.triageRequests === asked && other.triageReused === 0,
    other,
  );
  ok('and a triage asks for every one', (await askedFor(OTHER_BOOK)) === asked);
}

/**
 * Takes in and triages a ledger, and hands back a `read` function bound to it. `worthy` is simply
 * the number of chunks, which holds only because the stub rates every ledger chunk as worth
 * reading.
 */
async function prepareLedger(file: string) {
  const { documentId, chunks } = takeIn(file);
  await runTriage(documentId, { classifier: stubClassifier(), book: ZEPHYRWOOD });
  // Makes a fresh sheet before each reading, so extraction works under the prior key and reader
  // models that the pre-flight has just computed. A key kept from an earlier sheet could differ
  // from the one the next pricing uses.
  const read = async (extractor: Extractor) => {
    const { priorKey, readerModels } = await sheetOf(file);
    return runExtraction(documentId, { extractor, book: ZEPHYRWOOD, priorKey, readerModels });
  };
  return { documentId, worthy: chunks.length, read };
}

/**
 * Gives the reference for checkGapFill. Only a string leaves the callback, so the comparison needs
 * nothing from this document later.
 */
const readUninterrupted = (): Promise<string> =>
  withManuscript(FILE_NAME, BANK_SAMPLE, async (file) => {
    const { documentId, read } = await prepareLedger(file);
    await read(bankingExtractor());
    return candidateSignature(documentId);
  });

/**
 * Reads one ledger three times: without any answer, with a stop after 11 answers, and to the end.
 * The sheets made between the second and third readings must predict exactly what the third one
 * asks.
 */
async function checkGapFill({ ok }: Recorder, file: string, uninterrupted: string): Promise<void> {
  const { documentId, worthy, read } = await prepareLedger(file);
  // A null answer must not be kept as a result. If it were, the sheet below would count more than
  // 11 chunks as replayed.
  const silence = await read(scriptedExtractor(() => null));
  ok('chunks that got no answer count as failed', silence.chunksFailed === worthy, silence);

  const stopping = bankingExtractor(ANSWERED_BEFORE_THE_STOP);
  // Turns the expected rejection into its text. Should the reading succeed instead, its result
  // would not contain the model's message and the check would fail.
  const ending = await read(stopping).catch(String);
  ok('a reading stops with the error of its model', String(ending).includes('the model went away mid-run'), ending);

  const before = rowsWritten();
  const between = await sheetOf(file);
  // With 15 worthy chunks, for example, 11 would be replayed and 4 left to ask.
  const rest = worthy - ANSWERED_BEFORE_THE_STOP;
  ok('pricing a stored source writes nothing', rowsWritten() === before);
  ok(
    'the answers before the stop are priced as replayed',
    between.extractReplayed === ANSWERED_BEFORE_THE_STOP && between.extractRequests === rest,
    between,
  );
  // Every chunk is sorted by now, so the number of readings is known and the basis moves from a
  // lower bound to an exact figure.
  const { count, basis } = ingestSpendAmount(between);
  ok('the amount is exactly the rest', basis === 'exact' && count === rest, { count, basis });
  // Forcing only changes the price here. The stored answers have to survive it, because the
  // reading below still expects to replay 11 of them.
  const forced = await sheetOf(file, { force: true });
  ok(
    'reading everything again replays and reuses nothing',
    forced.extractRequests === worthy && forced.triageRequests === worthy && forced.priorChanged,
    forced,
  );

  const resuming = bankingExtractor();
  await read(resuming);
  // The count alone could be right with the wrong chunks, so the ids are compared too. That needs
  // `seen` to leave out the chunk on which the stopped extractor threw, since that one is asked
  // again.
  ok(
    'the next reading asks only for the rest',
    resuming.seen.length === rest && !resuming.seen.some((id) => stopping.seen.includes(id)),
    pairs({ asked: resuming.seen.length, rest }),
  );
  // The signature includes the number of quotations, so a replayed answer that lost its quotation
  // would show up here even if the candidate looked the same.
  const resumed = candidateSignature(documentId);
  ok('and leaves what a reading without a stop leaves', resumed === uninterrupted, { resumed, uninterrupted });
}

/**
 * Escalation is open only where the second and third tier differ: 7b with 14b leaves a question,
 * while 7b with 7b has no stronger model to turn to. Only the anthropic rows raise the question of
 * money.
 */
const CONFIGURATIONS = [
  { provider: 'ollama', tiers: 'qwen2.5:3b,qwen2.5:7b,qwen2.5:7b', escalates: false, bills: false },
  { provider: 'ollama', tiers: 'qwen2.5:3b,qwen2.5:7b,qwen2.5:14b', escalates: true, bills: false },
  { provider: 'anthropic', tiers: 'haiku-x,sonnet-x,sonnet-x', escalates: false, bills: true },
  { provider: 'anthropic', tiers: 'haiku-x,sonnet-x,opus-x', escalates: true, bills: true },
];

async function checkUnknowables({ ok }: Recorder, filePath: string): Promise<void> {
  const input = { filePath, book: ZEPHYRWOOD };
  for (const { provider, tiers, escalates, bills } of CONFIGURATIONS) {
    const sheet = await sheetUnder(provider, tiers, input);
    const skipped = sheet.escalationSkipped;
    // When escalation is skipped, the sheet must name the extraction tier in brackets, such as
    // (qwen2.5:7b), and state that it adds no requests.
    const saysSkipped = !!skipped?.includes(`(${tiers.split(',')[1]})`) && !!skipped?.includes('0 extra requests');
    ok(
      `${provider} with ${tiers}: escalation is ${escalates ? 'an open question' : 'skipped'}`,
      mentions(sheet, 'escalate') === escalates && (escalates ? skipped === null : saysSkipped),
      { skipped, unknowable: sheet.unknowable },
    );
    // Has to be checked before the measured run below is stored, because that run takes the place
    // of the question of money.
    ok(
      `${provider} with ${tiers}: money is ${bills ? 'an open' : 'no'} question`,
      mentions(sheet, 'cost in money') === bills,
    );
  }

  const usage = { inputTokens: 900, outputTokens: 70, cacheReadTokens: 0, cacheWriteTokens: 0 };
  // The run is opened without a document, which is why the sheet must quote it with `sameDocument`
  // false.
  addRunUsage(openRun({ id: 'measured', kind: 'ingest', provider: 'anthropic' }), usage);
  finishRun('measured', 'done');
  const measured = await sheetUnder('anthropic', 'haiku-x,sonnet-x,opus-x', input);
  const run = measured.lastMeasuredRun;
  ok(
    'a measured run is quoted in place of the question of money',
    run?.inputTokens === 900 && !run.sameDocument && !mentions(measured, 'cost in money'),
    run,
  );

  const unchosen = await sheetUnder('', '', input);
  ok(
    'while nobody has chosen, the sheet names no provider and says why',
    unchosen.provider === null && !!unchosen.providerOverride && mentions(unchosen, 'escalate to the stronger model'),
    unchosen,
  );
  const tiers = { triage: 'a', extraction: 'b', escalation: 'c' };
  // The configured tiers and the choice for this run differ in all three places, so the result
  // a,b,c can only come from the choice.
  const picked = await sheetUnder('anthropic', 'haiku-x,sonnet-x,opus-x', {
    ...input,
    run: { provider: 'anthropic', tiers },
  });
  ok('a choice for this run alone is what is priced', picked.readerModels.join() === 'a,b,c', picked);
}

/**
 * Checks the source text of the pre-flight, which covers branches that no sheet above happens to
 * take.
 */
function checkSource({ ok }: Recorder): void {
  const { text } = findModule('services/ingestion/preflight');
  // Matches a name only when an opening bracket follows, so an import alone is not caught; the
  // test for a lanes path covers that side. With the g flag, match answers null when nothing is
  // found.
  const calls = text.match(
    /\b(resolveApiKey|fetch|providerFetch|\w+ClientFor|classifierFor|extractorFor|new \w*Client)\(/g,
  );
  ok('the pre-flight reads no key and builds no client', calls === null && !/\/lanes\//.test(text), calls);
  ok('it prices from the plans that the run follows', /planTriage\(/.test(text) && /planExtraction\(/.test(text));
}

export const runPreflightSmoke = () =>
  selfCheck(
    {
      name: 'PREFLIGHT',
      banner: 'PREFLIGHT gate — the $0 cost pre-flight, the triage reuse and the extraction gap-fill',
      closing: {
        passed: ({ count }) => `PREFLIGHT_OK (${count} assertions)`,
        failed: ({ failed, count, labels }) => `PREFLIGHT_FAIL ${failed} of ${count} — ${labels.join(' · ')}`,
      },
    },
    (recorder) =>
      withNeutralProviderEnv([{ provider: 'anthropic', key: 'never-used' }], () =>
        refuseNetwork('the pre-flight', async (requests) => {
          // Finishes before the main manuscript is written, since both use FILE_NAME.
          const uninterrupted = await readUninterrupted();
          await withManuscript(FILE_NAME, SAMPLE, async (file) => {
            // The argument is evaluated first, so the new source is priced before checkTriageReuse
            // takes it in.
            await checkTriageReuse(recorder, file, await checkNewSource(recorder, file));
            // The ledger goes into the same folder under its own name, so the first manuscript
            // remains there for checkUnknowables.
            await checkGapFill(recorder, writeManuscript(dirname(file), 'ledger.md', BANK_SAMPLE), uninterrupted);
            await checkUnknowables(recorder, file);
          });
          // Read after all the sheets, triages and readings, so a request from any of them would
          // be in the list.
          recorder.ok('no sheet asked a server', requests.length === 0, requests);
          checkSource(recorder);
        }),
      ),
  );
