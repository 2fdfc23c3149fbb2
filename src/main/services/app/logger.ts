export type Logger = Record<'debug' | 'info' | 'warn' | 'error', (message: string, ...more: unknown[]) => void>;

/** The session log reads this form back: it drops the time and the level and keeps the name. */
export function createLogger(name: string): Logger {
  const writer =
    (level: keyof Logger) =>
    (message: string, ...more: unknown[]): void => {
      const time = new Date().toISOString().slice(11, 23);
      // The console's method is looked up at each call: the session log replaces it after modules have loaded.
      console[level](`[${time}] [${level.toUpperCase()}] [${name}] ${message}`, ...more);
    };
  return { debug: writer('debug'), info: writer('info'), warn: writer('warn'), error: writer('error') };
}
