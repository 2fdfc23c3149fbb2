/*
 * Puts the questions an author must answer before a run starts, as warning dialogs that share one
 * yes-or-no mechanism in `warn`. The source checks look at a picked path and answer true when the
 * file may go on, so `admitSource` can chain them and stop at the first false. The provider and
 * co-tenancy questions tell three cases apart: undefined when there was nothing to ask, otherwise
 * a consent whose `accepted` holds the answer. `windowAsks` ties the run questions to one window,
 * and `authorisationInput` supplies the book, so a handler can pass both on when it has a run
 * authorised.
 */
import { basename } from 'node:path';
import type { DesktopWindow } from '../../../desktop';
import { AI_PROVIDER_LABELS, DATA_USE_PLAIN_POINTER } from '../../shared/ai/constants';
import type {
  AiProvider,
  IngestProviderResolution,
  ModelTiers,
  RunAsks,
  RunAuthorisationInput,
  RunConsent,
  SpendWork,
} from '../../shared/types/ai/ai';
import { hasSeries } from '../db/database';
import { ingestChoiceRefusal } from '../services/ai/apiKey';
import { coTenancyQuestion } from '../services/ai/runAuthorisation';
import { resolveBookContext } from '../services/ingestion/bookIdentity';
import { notAManuscript } from '../services/ingestion/intake/notAManuscript';

/** The questions that stand between the author and a run. Each door answers whether the run may go on. */

type Window = Pick<DesktopWindow, 'ask'>;

/**
 * The content of one dialog. The position of a button carries its meaning: the first stops, the
 * optional second goes on. With one label the dialog is a plain notice that cannot be agreed to.
 */
interface Warning {
  title: string;
  message: string;
  paragraphs: string[];
  buttons: [stop: string, goOn?: string];
}

/** Enter, Escape and a page that goes away all press the first button; only the second lets the run go on. */
async function warn(window: Window, { title, message, paragraphs, buttons }: Warning): Promise<boolean> {
  // The two positions marked 0 make stopping the answer for Enter and for Escape, so a new
  // question must keep its refusing label first. Paragraphs are joined with a blank line between
  // them, and an absent second label is filtered out before the list reaches the window.
  const pressedButton = await window.ask({
    kind: 'warning',
    title,
    message,
    detail: paragraphs.join('\n\n'),
    buttons: buttons.filter((button) => button !== undefined),
    defaultButton: 0,
    cancelButton: 0,
  });
  // Compared with the exact index, because a one-button notice can at best answer 0 and must count
  // as a stop.
  return pressedButton === 1;
}

/**
 * True means the path is not a PDF and may go on, despite the name. The test looks at the ending
 * alone and ignores case: `Draft.PDF` is stopped, and the command shown to the author then writes
 * to `Draft.txt`, because the same pattern swaps the ending.
 */
export async function refusePdfSource(window: Window, path: string): Promise<boolean> {
  if (!/\.pdf$/i.test(path)) return true;
  await warn(window, {
    title: 'A PDF has to be converted first',
    message: 'Taleweft reads text, not PDF — nothing has been imported.',
    paragraphs: [
      `${basename(path)} would be read as raw bytes, which produces nonsense rather than prose, so it was not opened.`,
      'Convert it to text first, then import that file:',
      `    pdftotext -layout "${path}" "${path.replace(/\.pdf$/i, '.txt')}"`,
      'pdftotext ships with Git for Windows (Git Bash), and is in poppler-utils on Linux and macOS. Any PDF-to-text or PDF-to-Markdown tool will do — this one is simply known to work.',
      [
        'Two cleanups are usually worth making to the converted file before importing it:',
        'Rejoin words split by a hyphen at the end of a line, or they enter your bible as two half-words.',
        'Delete the front matter, contents, appendices and index. An index is a list of names that reads like prose and is not.',
      ].join('\n  • '),
      'See docs/INGESTING-A-PDF.md for the whole route.',
      'The original file is never modified.',
    ],
    buttons: ['OK'],
  });
  // The answer of the notice is not used, since there is nothing to choose. It is awaited so that
  // the refusal returns after the author has closed it.
  return false;
}

/**
 * The sentence from `notAManuscript` does two jobs: its absence lets the path through, and its
 * text becomes the paragraph the author reads.
 */
export async function refuseNonManuscript(window: Window, path: string): Promise<boolean> {
  const refusal = notAManuscript(path);
  if (!refusal) return true;
  await warn(window, {
    title: 'This file was not read',
    message: 'That file can’t be read as a manuscript, so nothing has been read.',
    paragraphs: [refusal],
    buttons: ['OK'],
  });
  return false;
}

/**
 * Unlike the two refusals, this one leaves the choice to the author, so the answer of `warn` is
 * returned as it is. Both `.htm` and `.html` match in any case, but just at the end of the path:
 * `notes.html.md` passes without a question.
 */
export async function confirmRawHtmlSource(window: Window, path: string): Promise<boolean> {
  if (!/\.html?$/i.test(path)) return true;
  return warn(window, {
    title: 'This is a raw HTML export',
    message: 'Markdown is the preferred path for notes.',
    paragraphs: [
      `${basename(path)} will be converted to Markdown as it is read, and its tables will be kept as tables — but nothing in it has been redacted.`,
      'A raw activity export contains everything, including conversations that have nothing to do with the book, and each one is classified at cost. The recommended path is to convert the export to Markdown first, redact the material that is not about your story, and ingest that.',
      'The original file is never modified either way.',
    ],
    buttons: ['Convert to Markdown first (recommended)', 'Ingest the raw HTML anyway'],
  });
}

/** The three doors of a picked file. A PDF is binary too, but deserves the advice of its own door, so that is first. */
export const admitSource = async (window: Window, path: string): Promise<boolean> =>
  (await refusePdfSource(window, path)) &&
  (await refuseNonManuscript(window, path)) &&
  confirmRawHtmlSource(window, path);

/**
 * Undefined means the chosen provider raised no objection and no dialog was shown. `{ accepted:
 * false }` means the author was asked and declined, so a caller must not treat the two alike.
 */
export async function confirmProviderOverride(
  window: Window,
  resolution: IngestProviderResolution,
): Promise<RunConsent | undefined> {
  // The refusal explains why the choice cannot be kept, while `resolution.provider` names the one
  // that would run instead. That is the label the second button shows, so the author agrees to a
  // named provider.
  const refusal = ingestChoiceRefusal(resolution);
  if (!refusal) return undefined;
  const accepted = await warn(window, {
    title: 'This would not run on the provider you chose',
    message: 'The provider set to read your notes cannot run right now.',
    paragraphs: [refusal, 'Nothing has been read and nothing has been charged yet.', DATA_USE_PLAIN_POINTER],
    buttons: ['Stop — don’t run this', `Run it on ${AI_PROVIDER_LABELS[resolution.provider]} anyway`],
  });
  return { accepted };
}

/**
 * Returns a plain boolean because calling it always puts the question; whether a spend needs
 * asking about is settled by the caller. Without a model name the button falls back to `Send it`.
 */
export function confirmSpend(window: Window, question: string, { model }: SpendWork): Promise<boolean> {
  return warn(window, {
    title: 'This run is billed',
    message: 'Ask a paid model to do this work?',
    paragraphs: [question],
    buttons: ['Cancel', model ? `Send to ${model}` : 'Send it'],
  });
}

/**
 * The result has the same three cases as `confirmProviderOverride`. The state of the server is
 * looked up anew on each call, so an earlier answer says nothing about a later run.
 */
export async function confirmCoTenancy(
  window: Window,
  provider: AiProvider,
  tiersOfRun?: ModelTiers,
): Promise<RunConsent | undefined> {
  const warning = await coTenancyQuestion(provider, tiersOfRun);
  if (!warning) return undefined;
  const accepted = await warn(window, {
    title: 'Something else is using this computer’s model server',
    message: 'This computer is already running a model for something else.',
    paragraphs: [
      warning,
      'Nothing has been read yet. ⚠️ This is a reading of RIGHT NOW — a program that pauses between batches can look idle when it is not.',
    ],
    buttons: ['Wait — don’t start yet', 'Start anyway'],
  });
  return { accepted };
}

/**
 * Keeps the window out of the callers' hands: the code that authorises a run receives three
 * functions and needs no knowledge of dialogs.
 */
export const windowAsks = (window: Window): RunAsks => ({
  askOverride: (resolution) => confirmProviderOverride(window, resolution),
  askSpend: (question, work) => confirmSpend(window, question, work),
  askCoTenancy: (provider, tiers) => confirmCoTenancy(window, provider, tiers),
});

/**
 * The book is resolved at the time of the call, and just when a series is open. Otherwise `book`
 * is undefined, and the lookup is not attempted.
 */
export const authorisationInput = (): Pick<RunAuthorisationInput, 'book'> => ({
  book: hasSeries() ? resolveBookContext() : undefined,
});
