import type { LogFileRow } from '../types/app/support';

export const SESSION_KIND = 'session';

const KIND_LABELS = new Map([
  ['ingest', 'Ingest'],
  ['promote', 'Promote'],
  ['consolidate', 'Consolidate'],
  ['infer', 'Infer'],
  ['rescan', 'Citation re-scan'],
  [SESSION_KIND, 'App session'],
]);

export const LOG_UNREADABLE_MESSAGE =
  'This log could not be read. The file may have been moved, deleted or renamed since the list was built.';
export const LOG_EMPTY_MESSAGE = 'This log is empty — the file exists and nothing was ever written to it.';
export const LOG_MISSING_NOTE = (runId: string): string =>
  `No log file was found for this run (${runId}). The row survived; the file did not.`;

export const logKindLabel = (kind: string): string => KIND_LABELS.get(kind) ?? kind;

export const logGroupOf = ({ kind }: Pick<LogFileRow, 'kind'>): 'session' | 'run' =>
  kind === SESSION_KIND ? 'session' : 'run';

/** The time of day, with the date before it unless that is today's; empty for a time that can't be read. */
export function logWhenLabel(iso: string, nowMs: number): string {
  const date = new Date(iso);
  if (Number.isNaN(date.getTime())) return '';
  const time = date.toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' });
  return date.toDateString() === new Date(nowMs).toDateString() ? time : `${date.toLocaleDateString()} ${time}`;
}

export function logSizeLabel(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return 'empty';
  if (bytes < 1024) return `${bytes} B`;
  return bytes < 1024 ** 2 ? `${(bytes / 1024).toFixed(1)} KB` : `${(bytes / 1024 ** 2).toFixed(1)} MB`;
}

export type LogText = { kind: 'text'; text: string } | { kind: 'unreadable' | 'empty'; message: string };

export function describeLogText(text: string | null): LogText {
  if (text === null) return { kind: 'unreadable', message: LOG_UNREADABLE_MESSAGE };
  return text.trim() === '' ? { kind: 'empty', message: LOG_EMPTY_MESSAGE } : { kind: 'text', text };
}

/** Newest first. */
export const sortLogRows = <Row extends Pick<LogFileRow, 'modifiedAt'>>(rows: readonly Row[]): Row[] =>
  [...rows].sort((a, b) => Number(a.modifiedAt < b.modifiedAt) - Number(a.modifiedAt > b.modifiedAt));
