/*
 * Turns a computed preflight into lines of text, without calling a service for more figures or
 * printing anything itself. The sheet is laid out as one list in which optional lines and optional
 * parts of a line may be falsy. Parts are dropped while a row is joined, and whole lines at the
 * very end.
 */
import type { IngestPreflight } from '../../../../shared/types/ingestion/preflight';
import { describeTokens } from '../../../services/ingestion/tasks/readingProgress';

/** The price sheet of a reading, for the console. */

const LABEL_WIDTH = 14;
/**
 * Stands in for extraction counts that are null or undefined. A count of 0 is known and prints as
 * 0.
 */
const NOT_KNOWN = 'not yet knowable (never triaged)';

/**
 * Falsy parts vanish, which lets callers write `condition && text`. "book" is padded with ten
 * spaces to 14 characters, so the values line up; a label longer than that would not be cut but
 * would push its value out.
 */
const row = (label: string, ...parts: (string | false | null)[]): string =>
  `  ${label.padEnd(LABEL_WIDTH)}${parts.filter(Boolean).join('')}`;

/**
 * A run of 24 chunks in state "done" on the same document reads "(24 chunks, done, SAME
 * document)", followed by its tokens and its models.
 */
function measuredTokens({ lastMeasuredRun: run }: IngestPreflight): string {
  if (!run) return 'no run on this series has ever been measured — there is no anchor to quote';
  const which = `${run.chunks} chunks, ${run.state}${run.sameDocument ? ', SAME document' : ''}`;
  return `nearest measured run (${which}): ${describeTokens(run)}  [${run.models.join(', ')}]`;
}

export function renderPreflightLines(sheet: IngestPreflight): string[] {
  const { provider, book, timeExpectation } = sheet;
  // With nobody chosen there is no model to forecast.
  const model = (name: string) => provider && `  [${name}]`;
  // The order here is the order on the console. An entry that doesn't apply evaluates to a falsy
  // value rather than being left out.
  const lines = [
    `PREFLIGHT  ${sheet.sourceTitle} ${sheet.known ? '(KNOWN source — this is a RE-run)' : '(new source)'}`,
    row(
      'payer',
      provider ? `${sheet.providerLabel} [${provider}]` : 'NOBODY CHOSEN — this run cannot start',
      sheet.providerOverride && `  🔴 OVERRIDE: ${sheet.providerOverride}`,
    ),
    row('book', `${book.title}  [${book.source}]`),
    book.concern && book.note && row('', `⚠ ${book.note}`),
    row('chunks', String(sheet.chunks)),
    row(
      'triage',
      `${sheet.triageRequests} request(s) · ${sheet.triageReused} reused`,
      sheet.triageReusedLegacy > 0 && ` (${sheet.triageReusedLegacy} on a legacy book key)`,
      sheet.triageBookChanged > 0 && ` · ${sheet.triageBookChanged} re-sorted (the book's description changed)`,
      model(sheet.triageModel),
    ),
    row(
      'extraction',
      `${sheet.extractRequests ?? NOT_KNOWN} request(s) of ${sheet.worthyChunks ?? NOT_KNOWN} worthy · ${sheet.extractReused} reused`,
      sheet.extractReplayed > 0 && ` · ${sheet.extractReplayed} replayed from an unfinished run or an earlier draft`,
      model(sheet.extractionModel),
    ),
    row(
      'prior',
      sheet.priorChanged ? 'MOVED — every worthy chunk is re-read' : 'unchanged — gap-fill only',
      sheet.force && '  (force: re-read everything)',
    ),
    sheet.escalationSkipped && row('escalation', sheet.escalationSkipped),
    row('steers', sheet.steers.join(' · ')),
    row('decided', `${sheet.decidedCandidates} candidate(s) already decided on this document`),
    row('tokens', measuredTokens(sheet)),
    row('wall-clock', timeExpectation.note),
    timeExpectation.overrunLikely && '  ⚠ a past run on this series overran, or ended cancelled/failed',
    ...sheet.unknowable.map((sentence) => `  ⚠ ${sentence}`),
  ];
  // Removes the entries that didn't apply. A line made by row is never empty, since it starts with
  // the indent and the padded label, so a row with no parts left still prints its label.
  return lines.filter((line): line is string => Boolean(line));
}
