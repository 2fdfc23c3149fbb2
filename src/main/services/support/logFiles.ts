import { readdirSync, readFileSync, statSync } from 'node:fs';
import { basename, join } from 'node:path';
import { SESSION_KIND, sortLogRows } from '../../../shared/support/logWords';
import type { LogFileRow } from '../../../shared/types/app/support';
import { isInside } from '../../files/isInside';

type LogName = Pick<LogFileRow, 'kind' | 'series' | 'taskId'>;

const SESSION_PREFIX = `${SESSION_KIND}-`;
const UUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i;
const UUID_PARTS = 5;

/** Takes "<kind>-<series>-<task id>.log" apart. The series may hold hyphens of its own. */
function parseRunName(fileName: string): LogName {
  const [kindPart, ...otherParts] = fileName.replace(/\.log$/i, '').split('-');
  const kind = kindPart || 'unknown';
  const taskId = otherParts.slice(-UUID_PARTS).join('-');
  return otherParts.length > UUID_PARTS && UUID.test(taskId)
    ? { kind, series: otherParts.slice(0, -UUID_PARTS).join('-'), taskId }
    : { kind, series: otherParts.join('-'), taskId: '' };
}

/** The logs are wanted when something is wrong already: what can't be read must not hide the rest. */
function unlessUnreadable<T>(attempt: () => T): T | null {
  try {
    return attempt();
  } catch {
    return null;
  }
}

function describeFile(logsDir: string, fileName: string): LogFileRow {
  const { size, mtime } = statSync(join(logsDir, fileName));
  const name = fileName.startsWith(SESSION_PREFIX)
    ? { kind: SESSION_KIND, series: '', taskId: '' }
    : parseRunName(fileName);
  return { fileName, ...name, bytes: size, modifiedAt: mtime.toISOString() };
}

/** Newest first. */
export function listLogFiles(logsDir: string): LogFileRow[] {
  const entries = unlessUnreadable(() => readdirSync(logsDir, { withFileTypes: true })) ?? [];
  const files = entries.filter((entry) => entry.isFile());
  return sortLogRows(files.flatMap(({ name }) => unlessUnreadable(() => describeFile(logsDir, name)) ?? []));
}

/** Null for anything but the bare name of a readable file. Dots within a name lead nowhere: a title may end in three. */
export function readLogFile(logsDir: string, fileName: string): string | null {
  if (typeof fileName !== 'string' || /[/\\]/.test(fileName) || fileName !== basename(fileName)) return null;
  const path = join(logsDir, fileName);
  return isInside(logsDir, path) ? unlessUnreadable(() => readFileSync(path, 'utf8')) : null;
}
