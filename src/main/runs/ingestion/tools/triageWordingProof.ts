/*
 * Classifies the same sample of chunks under an older and the current system prompt, then once
 * more under the current one, and reports how often the verdicts agree. The repeat gives the noise
 * against which the effect of the wording is read. A small built-in history text goes through both
 * wordings as well, but stays out of the counts. Everything that can be checked beforehand is
 * checked and printed first, and plan mode stops there. Otherwise the passes run one after
 * another, and the report goes to the console and to a file.
 */
import { existsSync, mkdirSync, readFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { messageOf } from '../../../../shared/common/unknownValues';
import type { BookContext } from '../../../../shared/types/ai/ai';
import { writeWhole } from '../../../files/writeWhole';
import { modelTiers } from '../../../services/ai/apiKey';
import { probeModelContext, probeResidentModels } from '../../../services/ai/ollama/ollamaContext';
import { chunkDocument } from '../../../services/ingestion/intake/chunker';
import { classifierFor } from '../../../services/lanes/ingestEngines';
import { type SystemFor, systemPrompt, type TriageChunk } from '../../../services/lanes/triageClassifier';

/** Does a change of wording move a local model's verdicts more than its own noise does? There is no pass mark. */

const CHUNKS = 24;
const HEARTBEAT_MS = 15_000;
const DEFAULT_SOURCE = join('.charter-run', 'series.slice.md');
const REPORT = join('.charter-run', 'proof-62-06', 'triage-wording.txt');

const CORPUS_BOOK: BookContext = {
  title: 'The Trilogy',
  logline: "(62-06 proof fixture) the author's working notes, transcripts and draft prose for the trilogy",
};

const HISTORY_BOOK: BookContext = {
  title: 'Crossings: A History of the Channel',
  logline: '(62-06 proof fixture) two thousand years of crossings between England and France',
};

/** Non-fiction, which the old wording left out. */
const HISTORY: TriageChunk[] = Object.entries({
  'Chapter 3':
    'On a clear January afternoon in 1785 two men rose from the cliffs of Dover under a balloon. Halfway over it began to sink, and they threw out their ballast, their instruments and at last their coats. They came down in a forest behind Calais, where the town gave them a dinner and later put up a column.',
  'Chapter 7':
    'The harbour ledgers of the packet service are incomplete. They record 212 sailings in 1821 and 260 in 1823, but the volume for 1822 is lost, and the 174 sailings of 1824 cover only the months up to September.',
  Notes:
    'To do: check the dates of the first steam crossing. Ask the county archive about the missing ledger. Perhaps the balloon chapter should come before the packets.',
}).map(([headerPath, text], index) => ({ id: `history-${index + 1}`, text, segmentKind: 'prose', headerPath }));

/**
 * Derives the old wording from the current one, so the two differ in this phrase alone. It relies
 * on systemPrompt containing the phrase exactly: replace returns the text unchanged when nothing
 * matches, and the comparison would then measure nothing but noise.
 */
export const preM1SystemPrompt: SystemFor = (book) =>
  systemPrompt(book).replace('for a story-bible tool.', 'for a fiction story-bible tool.');

const secondsSince = (start: number, digits = 0): string => ((Date.now() - start) / 1000).toFixed(digits);

/**
 * Spreads the sample over the whole document. Of 100 chunks it takes 24, at the indexes 0, 4, 8,
 * 12, 16, 20, 25 and so on up to 95. A document of 24 chunks or fewer is taken whole, and an empty
 * one gives an empty sample.
 */
function sampleEvenly(chunks: ReturnType<typeof chunkDocument>): TriageChunk[] {
  const count = Math.min(CHUNKS, chunks.length);
  return Array.from({ length: count }, (_, nth) => Math.floor((nth * chunks.length) / count))
    .flatMap((index) => chunks[index] ?? [])
    .map(({ ordinal, text, segmentKind, headerPath }) => ({
      id: `c${String(ordinal).padStart(3, '0')}`,
      text,
      segmentKind,
      headerPath,
    }));
}

/**
 * A pass is kept as a lookup by chunk, so that passes are compared chunk by chunk, whatever order
 * the verdicts came back in.
 */
type VerdictOf = (chunk: TriageChunk) => string;

/**
 * Runs one pass with the given wording. The passes differ in their label, wording, chunks and
 * book, while the classifier is made in the same way each time.
 */
async function classify(
  label: string,
  wording: SystemFor,
  chunks: TriageChunk[],
  book: BookContext,
): Promise<VerdictOf> {
  const start = Date.now();
  // The classification is a single await that may take long, and this is the sign of life until it
  // settles.
  const heartbeat = setInterval(
    () => console.log(`  … ${label}: still running (${secondsSince(start)} s)`),
    HEARTBEAT_MS,
  );
  try {
    const verdicts = await classifierFor('ollama', undefined, wording).classify(chunks, book);
    console.log(`  ${label}: ${verdicts.length}/${chunks.length} verdicts in ${secondsSince(start, 1)} s`);
    // Three labels are joined into one string, so a difference in any of them makes two verdicts
    // unequal.
    const keys = new Map(
      verdicts.map(({ id, type, worth, bookRelevance }) => [id, `${type}/${worth}/${bookRelevance}`]),
    );
    // A chunk that got no verdict yields a fixed text, so two passes that both lack it count as
    // agreeing.
    return ({ id }) => keys.get(id) ?? '(no verdict)';
  } finally {
    // Needed on failure too, since a running interval would keep printing and hold the process
    // open.
    clearInterval(heartbeat);
  }
}

/**
 * With verdicts given as OLD, NEW, NEW again: A, A, A has no mark; A, A, B is noise only; A, B, B
 * differs; A, B, A differs while NEW also disagrees with itself.
 */
function markOf(old: string, current: string, again: string): string {
  if (old === current) return current === again ? '' : ' ← noise only';
  return current === again ? ' ← differs' : ' ← differs (and NEW disagrees with itself)';
}

async function compareWordings(model: string, source: string, samples: TriageChunk[]): Promise<string> {
  const start = Date.now();
  // Each pass is awaited before the next begins, so no two of them compete for the model and their
  // times can be compared.
  const old = await classify('corpus · OLD', preM1SystemPrompt, samples, CORPUS_BOOK);
  const current = await classify('corpus · NEW', systemPrompt, samples, CORPUS_BOOK);
  const again = await classify('corpus · NEW again', systemPrompt, samples, CORPUS_BOOK);
  const oldHistory = await classify('fixture · OLD', preM1SystemPrompt, HISTORY, HISTORY_BOOK);
  const currentHistory = await classify('fixture · NEW', systemPrompt, HISTORY, HISTORY_BOOK);

  // Both figures are measured against the first NEW pass. If 18 of 24 match for the wording and 23
  // of 24 for the noise, the wording moved more verdicts than a mere repeat did.
  const agreement = (other: VerdictOf): string =>
    `${samples.filter((chunk) => other(chunk) === current(chunk)).length}/${samples.length} identical`;
  return [
    `\n══ 62-06 TRIAGE WORDING PROOF — ${model} — ${new Date().toISOString()} — ${secondsSince(start)} s ══`,
    `SUBJECT: ${source}, ${samples.length} chunks spread evenly over the file; labels are type/worth/book_relevance`,
    `old vs new (the WORDING):   ${agreement(old)}`,
    `new vs new (the NOISE):     ${agreement(again)}`,
    '\nper chunk:  id  segment  |  OLD  |  NEW  |  NEW again',
    ...samples.map((chunk) => {
      // `as const` makes this a tuple of three, which is what allows it to be spread into markOf.
      const keys = [old(chunk), current(chunk), again(chunk)] as const;
      return `  ${chunk.id}  ${chunk.segmentKind.padEnd(10)} | ${keys.join(' | ')}${markOf(...keys)}`;
    }),
    '\nhistory fixture (MY text, not counted):  id | OLD | NEW',
    ...HISTORY.map((chunk) => `  ${chunk.id} | ${oldHistory(chunk)} | ${currentHistory(chunk)}`),
  ].join('\n');
}

/**
 * Turns a refusal into an error that says what is lacking and keeps the original reason in its
 * message.
 */
function chosenModel(): string {
  try {
    return modelTiers('ollama').triage;
  } catch (refusal) {
    throw new Error(`no Ollama triage model is chosen — ${messageOf(refusal)}`);
  }
}

async function prove(mode: string): Promise<string> {
  const model = chosenModel();
  // An empty variable falls back to the default path as well, because of `||`.
  const source = process.env.KELMO_TRIAGE_WORDING_SOURCE || DEFAULT_SOURCE;
  if (!existsSync(source)) throw new Error(`source not found: ${source}`);
  const chunks = chunkDocument(readFileSync(source, 'utf8'));
  const samples = sampleEvenly(chunks);
  const kinds = samples.map(({ segmentKind }) => segmentKind).join(',');
  // Keeps two fields of each resident model, so that the printed JSON stays short.
  const resident = (await probeResidentModels()).map((held) => ({ model: held.model, vramBytes: held.vramBytes }));
  const { trainedContext } = await probeModelContext(model);
  console.log(`model: ${model} (the chosen Ollama TRIAGE tier) · trained context: ${trainedContext ?? 'unknown'}`);
  console.log(
    `source: ${source} · ${chunks.length} chunks, ${samples.length} sampled evenly (${kinds}) + ${HISTORY.length} history-fixture chunks`,
  );
  console.log('passes: OLD · NEW · NEW again (the noise floor) on the corpus; OLD · NEW on the fixture');
  console.log(`resident now: ${resident.length > 0 ? JSON.stringify(resident) : 'nothing'}`);
  // Ends here before any chunk is classified or any report written, though the source has been
  // read and the probes made. Any other mode goes on to the passes.
  if (mode === 'plan') return 'TRIAGE_WORDING_PROOF_PLAN — nothing loaded, nothing sent.';

  const report = await compareWordings(model, source, samples);
  console.log(report);
  const file = resolve(REPORT);
  // Creates the missing folders and doesn't mind if they exist. The path is resolved against the
  // working directory of the process.
  mkdirSync(dirname(file), { recursive: true });
  writeWhole(file, `${report}\n`);
  console.log(`\nwritten: ${file}`);
  return 'TRIAGE_WORDING_PROOF_DONE — read the disagreements; no pass mark is applied.';
}

/**
 * The exit code says whether the proof ran, not what it found: disagreeing verdicts still give 0,
 * and an error thrown on the way gives 1.
 */
export async function runTriageWordingProof(mode: string): Promise<0 | 1> {
  try {
    console.log(await prove(mode));
    return 0;
  } catch (failure) {
    console.error(`TRIAGE_WORDING_PROOF_FAIL: ${messageOf(failure)}`);
    return 1;
  }
}
