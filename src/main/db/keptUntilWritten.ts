import { getRawDatabase, type RawDatabase } from './database';

/** Changes with every write: the first number counts this connection's own, the second the commits of all others. */
const writeStamp = (sqlite: RawDatabase): string =>
  `${sqlite.prepare('SELECT total_changes()').pluck().get()} ${sqlite.pragma('data_version', { simple: true })}`;

/** A test of whether the series in force is still the one of this moment, with nothing written to it since. */
export function unchangedCheck(): () => boolean {
  const sqlite = getRawDatabase();
  const stamp = writeStamp(sqlite);
  return () => getRawDatabase() === sqlite && writeStamp(sqlite) === stamp;
}

/**
 * For a costly read that is asked for again and again, as the counts of the rail are on every page: its answer is kept
 * until anything is written to the series. `readAnswer` may depend on nothing but the series, and nobody may change its answer.
 */
export function keptUntilWritten<Answer>(readAnswer: () => Answer): () => Answer {
  const answers = new WeakMap<RawDatabase, { stamp: string; answer: Answer }>();
  return () => {
    const sqlite = getRawDatabase();
    const stamp = writeStamp(sqlite);
    const entry = answers.get(sqlite);
    if (entry?.stamp === stamp) return entry.answer;
    const answer = readAnswer();
    // What a transaction sees may be taken back, and no stamp would tell.
    if (sqlite.inTransaction) return answer;
    answers.set(sqlite, { stamp, answer });
    // A read that failed is tried again.
    if (answer instanceof Promise) answer.catch(() => answers.delete(sqlite));
    return answer;
  };
}
