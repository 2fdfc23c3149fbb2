import type { ReadableProblem, ReadableRecord } from '../../types/exchange/readable';

const PROBLEMS_IN_A_REFUSAL = 8;

export const problemWith = ({ line, kind, name }: ReadableRecord, message: string): ReadableProblem => ({
  line,
  kind,
  name,
  message,
});

export function describeProblem({ line, kind, name, message }: ReadableProblem): string {
  const record = name ? `${kind} “${name}”` : kind;
  return `Line ${line}${kind ? ` (${record})` : ''}: ${message}`;
}

export const quoteLines = (lines: readonly number[]): string =>
  `${lines.length === 1 ? 'line' : 'lines'} ${lines.join(', ')}`;

export function refusalFor(problems: readonly ReadableProblem[]): string {
  const sentences = problems.slice(0, PROBLEMS_IN_A_REFUSAL).map(describeProblem).join(' ');
  const more = problems.length - PROBLEMS_IN_A_REFUSAL;
  return `This file cannot be imported as written. ${sentences}${more > 0 ? ` …and ${more} more.` : ''}`;
}
