import { isDeepStrictEqual as same } from 'node:util';
import { getRawDatabase } from '../../db/database';
import { pairs } from './selfCheck';

/** The last two arguments of `ok`, so that a comparison also says what it found. */
export type Verdict = [holds: boolean, detail: string];

type Values = Record<string, unknown>;

/** Each value that `wanted` names is the one found. */
export function matches(found: object | null | undefined, wanted: Values): Verdict {
  const named = Object.fromEntries(Object.keys(wanted).map((key) => [key, (found as Values | undefined)?.[key]]));
  return [same(named, wanted), pairs(named)];
}

export const is = (found: unknown, wanted: unknown): Verdict => [same(found, wanted), JSON.stringify(found)];

export const allHold = (...verdicts: Verdict[]): Verdict => [
  verdicts.every(([holds]) => holds),
  verdicts.map(([, detail]) => detail).join(' · '),
];

/** `rows` is what follows FROM. */
export const countOf = (rows: string): number =>
  getRawDatabase().prepare(`SELECT count(*) FROM ${rows}`).pluck().get() as number;
