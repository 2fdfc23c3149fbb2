/*
 * Describes one trial write as a `Door` and measures it by reading the same five table counts
 * before and after the act. A door without a subject is still reported, with 'not run' as its
 * answer, so the report keeps a line for it.
 */
import { answerOf, countIn, type Transcript } from '../../../kit/realSeries';

type Answer = string | Promise<string>;

/** One of the application's ways to write facts, ready to be tried. */
export interface Door {
  site: string;
  input: string;
  act(): Answer;
}

/** A door that works on one thing, where the series has such a thing. */
export function doorOn<Subject>(
  site: string,
  subject: Subject | undefined,
  whenMissing: string,
  describe: (subject: Subject) => string,
  act: (subject: Subject) => Answer,
): Door {
  // Just `undefined` means missing; an empty string would still be passed to `act` as a subject.
  if (subject === undefined) return { site, input: whenMissing, act: () => 'not run' };
  return { site, input: describe(subject), act: () => act(subject) };
}

export const readTally = () => ({
  facts: countIn('bible_facts'),
  citations: countIn('bible_fact_evidence'),
  archive: countIn('superseded_records'),
  history: countIn('record_saves'),
  entries: countIn('fact_history'),
});

export async function reportDoor({ site, input, act }: Door, say: Transcript['say']) {
  const before = readTally();
  // The act must be awaited before the second tally, or an asynchronous write would still be under
  // way when the rows are counted.
  const said = await answerOf(act);
  const after = readTally();
  const move = (count: keyof typeof before) => `${before[count]} → ${after[count]}`;
  say(`\n── ${site}  ·  ${input}`);
  say(`   said: ${said}`);
  say(
    `   facts ${move('facts')} · citations ${move('citations')} · archive ${move('archive')} · History ${move('history')} · fact entries ${move('entries')}`,
  );
  return { site, input, said, before, after };
}
