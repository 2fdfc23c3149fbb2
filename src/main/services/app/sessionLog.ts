import { appendFileSync, mkdirSync, statSync } from 'node:fs';
import { join } from 'node:path';

export const SESSION_LOG_MAX_BYTES = 8 * 1024 * 1024;

const CHANNELS = ['log', 'info', 'warn', 'error', 'debug'] as const;

// biome-ignore lint/suspicious/noControlCharactersInRegex: colours begin with the escape character
const ANSI = /\u001b\[[\d;]*m/g;
/** What a module's logger puts before its name: the line has a dated time and a level of its own. */
const LOGGER_PREFIX = /^\[\d\d:\d\d:\d\d\.\d{3}\] \[(?:DEBUG|INFO|WARN|ERROR)\] /;

const stripAnsi = (text: string): string => text.replace(ANSI, '');

/** One argument of a console call as the file keeps it. */
function render(value: unknown): string {
  if (value === undefined) return '';
  if (typeof value === 'string') return value;
  if (value instanceof Error) return `${value.name}: ${value.message}${value.stack ? `\n${value.stack}` : ''}`;
  try {
    return JSON.stringify(value) ?? String(value);
  } catch {
    return String(value);
  }
}

interface SessionLog {
  path: string;
  uninstall(): void;
}

let installed: SessionLog | null = null;

const sizeOf = (path: string): number => statSync(path, { throwIfNoEntry: false })?.size ?? 0;

/** Copies every console line of the process to a file of its own, at once, so that it is there after a crash. */
export function installSessionLog(
  logsDir: string,
  now: () => Date = () => new Date(),
  maxBytes = SESSION_LOG_MAX_BYTES,
): SessionLog {
  if (installed) return installed;
  const path = join(logsDir, `session-${now().toISOString().slice(0, 10)}-${process.pid}.log`);
  let writtenBytes = 0;
  let stopped = false;
  try {
    mkdirSync(logsDir, { recursive: true });
    writtenBytes = sizeOf(path);
  } catch {
    // The console works without the file.
  }

  function keep(channel: string, args: unknown[]): void {
    if (stopped) return;
    try {
      const time = now().toISOString();
      const body = stripAnsi(args.map(render).join(' ')).replace(LOGGER_PREFIX, '');
      const line = `[${time}] [${channel.toUpperCase()}] ${body}\n`;
      const bytes = Buffer.byteLength(line);
      if (writtenBytes + bytes > maxBytes) {
        stopped = true;
        const notice = `log capped at ${maxBytes} bytes — no further lines will be recorded in this file`;
        appendFileSync(path, `[${time}] [SESSION] ${notice}\n`);
        return;
      }
      appendFileSync(path, line);
      writtenBytes += bytes;
    } catch {
      // A line that can't be kept must not disturb what it tells of.
    }
  }

  const originalMethods = CHANNELS.map((channel) => [channel, console[channel]] as const);
  for (const [channel, print] of originalMethods) {
    console[channel] = (...args: unknown[]) => {
      print.apply(console, args);
      keep(channel, args);
    };
  }
  installed = {
    path,
    uninstall() {
      for (const [channel, print] of originalMethods) console[channel] = print;
      installed = null;
    },
  };
  return installed;
}

/** Takes the log out of its folder, for a check that puts it into one of its own. */
export function __resetSessionLogForTest(): string | null {
  const path = installed?.path ?? null;
  installed?.uninstall();
  return path;
}
