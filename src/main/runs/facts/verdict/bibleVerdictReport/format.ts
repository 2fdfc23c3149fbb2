export const RULE = '─'.repeat(96);

export const percent = (share: number): string => `${(100 * share).toFixed(1)}%`;

export const pct = (part: number, whole: number): string => (whole === 0 ? '  n/a' : percent(part / whole));

export const listOrDash = (names: readonly string[]): string => names.join(', ') || '—';
