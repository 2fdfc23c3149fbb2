import { beginningOf } from '../../../../shared/common/codePoints';
import type { BundledLogFile, LogFileRow, SupportBundle } from '../../../../shared/types/app/support';
import { listLogFiles, readLogFile } from '../logFiles';
import { bytesOf, elideMiddle, extractProblemLines, firstBytes, MAX_PROBLEM_LINES, PROBLEM_LINE_MAX } from './excerpts';
import { type PrivateTexts, redactSecrets } from './redaction';
import {
  type AppFacts,
  appSection,
  filesSection,
  headSection,
  logHeader,
  type Problem,
  problemSection,
  type StorageFacts,
  type SystemFacts,
  storageSection,
  summaryText,
  systemSection,
} from './sections';

export type { AppFacts, StorageFacts, SystemFacts };
export { redactSecrets };

export const SUPPORT_MAX_BYTES = 2 * 1024 * 1024;
const SUPPORT_SUMMARY_MAX_CHARS = 1200;
/** With less room than this, a log is left out: a few lines of it would tell nothing. */
const MIN_USEFUL_SLICE = 400;

/** Room for what is written last: the head, the file list's frame, the problem lines and the gaps. */
const RESERVED_BYTES = 400 + 120 + (200 + MAX_PROBLEM_LINES * (PROBLEM_LINE_MAX + 4)) + 40;
const RESERVED_BYTES_PER_FILE = 130;

const UNREADABLE = '(this file could not be read when the bundle was made)';
const TEXT_CUT = '\n[… bundle truncated at the size cap …]\n';
const SUMMARY_CUT = '\n[… see attached file …]';

export interface SupportBundleOptions extends PrivateTexts {
  logsDir: string;
  system: SystemFacts;
  app?: AppFacts;
  storage?: StorageFacts;
  onlyFileName?: string;
  now?: () => Date;
  maxBytes?: number;
}

function fitLog(body: string, room: number): { text: string; disposition: BundledLogFile['disposition'] } {
  if (bytesOf(body) <= room) return { text: body, disposition: 'included' };
  if (room < MIN_USEFUL_SLICE) return { text: '', disposition: 'excluded' };
  return { text: elideMiddle(body, room).text, disposition: 'elided' };
}

/** Gives the room to the newest logs. One is read at a time, since nothing ever deletes a log. */
function carryLogs(rows: LogFileRow[], roomForLogs: number, readLog: (fileName: string) => string) {
  const files: BundledLogFile[] = [];
  let logs = '';
  let problem: Problem | null = null;
  let room = roomForLogs;
  for (const row of rows) {
    const body = readLog(row.fileName);
    const lines: string[] = problem ? [] : extractProblemLines(body);
    if (lines.length > 0) problem = { fileName: row.fileName, lines };
    const header = logHeader(row);
    const { text, disposition } = fitLog(body, room - bytesOf(header));
    files.push({ ...row, disposition, carriedBytes: bytesOf(text) });
    if (disposition === 'excluded') continue;
    logs += header + text;
    room -= bytesOf(header + text);
  }
  return { files, logs, problem };
}

const withinCap = (text: string, maxBytes: number): string =>
  bytesOf(text) <= maxBytes ? text : firstBytes(text, maxBytes - bytesOf(TEXT_CUT)) + TEXT_CUT;

const withinMailLink = (summary: string): string =>
  summary.length <= SUPPORT_SUMMARY_MAX_CHARS
    ? summary
    : beginningOf(summary, SUPPORT_SUMMARY_MAX_CHARS - SUMMARY_CUT.length) + SUMMARY_CUT;

/** The report for support. It looks nothing up but the logs, so the same facts give the same report. */
export function buildSupportBundle(options: SupportBundleOptions): SupportBundle {
  const { logsDir, system, app, storage, onlyFileName, now = () => new Date(), maxBytes = SUPPORT_MAX_BYTES } = options;
  const generatedAt = now().toISOString();
  let redactionCount = 0;
  function redact(text: string): string {
    const redacted = redactSecrets(text, options);
    redactionCount += redacted.count;
    return redacted.text;
  }

  const rows = listLogFiles(logsDir).filter(({ fileName }) => !onlyFileName || fileName === onlyFileName);
  // A local model may be named by its path, and a reason quotes the environment.
  const facts = [systemSection(system), appSection(app), storageSection(storage)].map(redact);
  const reserved = RESERVED_BYTES + RESERVED_BYTES_PER_FILE * rows.length + bytesOf(facts.join(''));
  const { files, logs, problem } = carryLogs(rows, Math.max(0, maxBytes - reserved), (fileName) =>
    redact(readLogFile(logsDir, fileName) ?? UNREADABLE),
  );

  const head = headSection({ generatedAt, redactionCount, files }, maxBytes, onlyFileName);
  const sections = [head, problemSection(problem), ...facts, filesSection(files), `=== LOGS ===${logs}`];
  const text = withinCap(sections.join('\n\n'), maxBytes);
  const bundle = {
    text,
    problemLines: problem?.lines ?? [],
    bytes: bytesOf(text),
    files,
    redactionCount,
    generatedAt,
    suggestedFileName: `taleweft-support-${generatedAt.slice(0, 19).replace(/[:.]/g, '-')}.txt`,
  };
  const summary = redactSecrets(summaryText(bundle, problem, system, app), options).text;
  return { ...bundle, summary: withinMailLink(summary) };
}
