/*
 * The rule line and the small formatters that several report modules share.
 */
import { percentOf } from '../../../kit/realSeries';

export const RULE = '─'.repeat(96);

export const pct = (part: number, whole: number): string => percentOf(part, whole, '  n/a');

export const listOrDash = (names: readonly string[]): string => names.join(', ') || '—';
