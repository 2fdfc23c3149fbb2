import { basename } from 'node:path';
import { isAiProvider } from '../../../../shared/ai/constants';
import type { RunProviderRequest, SpendWork } from '../../../../shared/types/ai';
import type { IngestPreflight } from '../../../../shared/types/preflight';
import type { FunnelSummary, ReadingOptions, RunDeclined } from '../../../../shared/types/reading';
import { authoriseRun, spendFor } from '../../ai/runAuthorisation';
import { createLogger } from '../../app/logger';
import { classifierFor, extractorFor } from '../../lanes/ingestEngines';
import { startTask } from '../../tasks/taskRegistry';
import { throttledReport } from '../../tasks/throttledReport';
import { resolveBookIdentity } from '../bookIdentity';
import { dispositionForHand, nonCanonicalForHand } from '../ingestDisposition';
import { computeIngestPreflight, ingestSpendAmount } from '../preflight';
import { recordedIngestRun } from '../reading/funnel';
import { readerModelsOf } from '../reuse';
import { storedTextSource } from '../storedTexts';
import { readingProgress } from './readingProgress';
import type { RunContext } from './runContext';

/** A reading as the author starts it: priced, authorised, and only then begun as a task. */

const log = createLogger('IPC');

export const READING_LANE = 'Read this manuscript into your story bible';

type Source = { filePath: string } | { text: string; title: string; textFormat: 'markdown' };

/** A stored text where one is named, or else the file. */
function sourceOf(filePath: string, documentId?: string | null): Source | { why: string } {
  if (!documentId) return { filePath };
  const stored = storedTextSource(documentId);
  return stored.ok ? { text: stored.text, title: stored.label, textFormat: 'markdown' } : { why: stored.why };
}

const choiceOfRun = (asked?: Partial<RunProviderRequest> | null): RunProviderRequest | undefined =>
  isAiProvider(asked?.provider) ? { provider: asked.provider, tiers: asked.tiers } : undefined;

async function priceSource(source: Source, force?: boolean, run?: RunProviderRequest) {
  const identity = resolveBookIdentity();
  const { book } = identity;
  return { book, sheet: await computeIngestPreflight({ ...source, book, identity, force, run }) };
}

/** It waits, so the caller pins it to its series. */
export async function priceReading(
  filePath: string,
  force?: boolean,
  run?: RunProviderRequest | null,
  documentId?: string | null,
): Promise<IngestPreflight> {
  const source = sourceOf(filePath, documentId);
  if ('why' in source) throw new Error(source.why);
  return (await priceSource(source, force, choiceOfRun(run))).sheet;
}

function spendOf(sheet: IngestPreflight, label: string): SpendWork {
  const { chunks, triageReused } = sheet;
  const sorted = triageReused > 0 ? `, ${triageReused} of which it has already sorted and will not pay for again` : '';
  const note = `${label} is ${chunks} ${chunks === 1 ? 'chunk' : 'chunks'} of text${sorted}.`;
  return spendFor(READING_LANE, { amount: ingestSpendAmount(sheet), note });
}

/** Answers null when the author cancels the task. */
export async function readSource(
  { asks, pinned }: RunContext,
  filePath: string,
  options: ReadingOptions,
): Promise<FunnelSummary | RunDeclined | null> {
  const { documentId, force, who, hand = '', materialKind = '' } = options;
  const source = await pinned(() => sourceOf(filePath, documentId));
  if ('why' in source) {
    log.info(`[ingestion:runFunnel] stored text refused — ${source.why}`);
    return { cancelled: true, why: source.why };
  }
  const [kind, label] = 'title' in source ? ['stored text', source.title] : ['file', basename(filePath)];
  const run = choiceOfRun(options);
  const { book, sheet } = await pinned(() => priceSource(source, force, run));
  const authorisation = await authoriseRun({ book, run, spend: spendOf(sheet, label) }, asks);
  if (!authorisation.ok) return { cancelled: true };

  const { provider, tiers } = authorisation;
  const engines = { classifier: classifierFor(provider, tiers), extractor: extractorFor(provider, tiers) };
  const nonCanonical = nonCanonicalForHand(hand) || options.nonCanonical === true;
  const disposition = dispositionForHand(hand, options.canonDefaultOff);
  log.info(`[ingestion:runFunnel] live run — provider=${provider} ${kind}="${label}" book="${book.title}"`);
  const { summary } = await pinned(() => {
    const started = startTask({ kind: 'ingest', series: book.title, title: `Ingest ${label}`, cancellable: true });
    return recordedIngestRun(
      { task: started.task, provider, hand, materialKind, disposition },
      { ...source, book, nonCanonical, materialKind, who, force, readerModels: readerModelsOf(tiers) },
      engines,
      readingProgress({ ...started, report: throttledReport(started.report) }),
    );
  });
  return summary;
}
