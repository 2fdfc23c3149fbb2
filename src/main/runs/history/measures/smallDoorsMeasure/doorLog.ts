import { answerOf, countIn, type Transcript } from '../../../kit/realSeries';
import { countSavesOf } from '../recordTables';

export const NOT_RUN = 'not run';

export interface Subject {
  kind: string;
  ref: string;
}

export interface DoorLog extends Pick<Transcript, 'say'> {
  /** Makes one write between two counts of History and facts. What the action throws is what it said. */
  door(label: string, input: string, watched: Subject[], action: () => string | Promise<string>): Promise<void>;
  doors: object[];
}

export function startDoorLog(say: Transcript['say']): DoorLog {
  const doors: object[] = [];
  const door: DoorLog['door'] = async (label, input, watched, action) => {
    const [history, facts] = [[countIn('record_saves')], [countIn('bible_facts')]];
    const counted = watched.map(({ kind, ref }) => ({ kind, ref, before: countSavesOf(kind, ref) }));
    const said = await answerOf(action);
    history.push(countIn('record_saves'));
    facts.push(countIn('bible_facts'));
    const ends = counted.map((end) => ({ ...end, after: countSavesOf(end.kind, end.ref) }));

    say(`\n── ${label}  ·  ${input}`);
    say(`   said: ${said}`);
    say(`   record_saves ${history.join(' → ')} · bible_facts ${facts.join(' → ')}`);
    for (const { kind, ref, before, after } of ends) say(`   History of ${kind} "${ref}": ${before} → ${after}`);
    doors.push({ door: label, input, said, history, facts, ends });
  };
  return { say, door, doors };
}
