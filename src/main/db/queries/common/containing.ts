import { type SQL, sql } from 'drizzle-orm';
import type { SQLiteColumn } from 'drizzle-orm/sqlite-core';

/** A GLOB pattern that finds a text in either case, in every script. */
export function patternContaining(text: string): string {
  const letters = Array.from(text.trim(), (letter) => {
    const cases = new Set([letter, letter.toLowerCase(), letter.toUpperCase()].filter((one) => [...one].length === 1));
    return cases.size > 1 || '*?['.includes(letter) ? `[${[...cases].join('')}]` : letter;
  });
  return `*${letters.join('')}*`;
}

/** Whether a column holds what the author typed. LIKE is several times as fast, but knows the cases of a to z only. */
export const containing = (column: SQLiteColumn, text: string): SQL =>
  /\P{ASCII}/u.test(text)
    ? sql`${column} GLOB ${patternContaining(text)}`
    : sql`${column} LIKE ${`%${text.trim().replace(/[\\%_]/g, '\\$&')}%`} ESCAPE '\\'`;
