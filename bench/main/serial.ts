import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Question, Reply } from '../../src/main/runs/kit/standIn';
import { chunkDocument } from '../../src/main/services/ingestion/intake/chunker';
import { UNFILTERED } from '../../src/shared/types/ingestion/candidate';
import { ask } from '../../test/main/ipc-handlers/handlerContext';
import { findPeople, isTriage, readPassage } from '../../test/main/ipc-handlers/passageReader';
import { showAmount, within } from '../kit/figures';
import { NOW, withLocalReader } from '../kit/localReader';

const WEEKS = 26;
const CAST = ['Mara', 'Tom', 'Ida', 'Jonas', 'Vera', 'Piet', 'Lena', 'Karl'];
const TRADES = ['pilot', 'smith', 'weaver', 'clerk'];

const isInference = ({ schema }: Question): boolean => JSON.stringify(schema).includes('passage_indices');

/** Each day tells of each trade in other words, so that more and more passages speak of the same people. */
const WORDS = /On day \d+ (\w+) worked as a (\w+)\./g;

/** Nothing can be said of anybody but of one. */
function conclude({ user }: Question): Reply {
  const isOpen = user.includes('CHARACTER: Mara') && user.includes('- greatestFear — ');
  const conclusion = { field: 'greatestFear', value: 'The tide.', confidence: 'low', reasoning: 'It recurs.' };
  return { json: { fields: isOpen ? [{ ...conclusion, passage_indices: [0] }] : [] } };
}

function answer(question: Question): Reply {
  if (isTriage(question)) return readPassage(question);
  return isInference(question) ? conclude(question) : findPeople(question, WORDS);
}

/** Three passages, with three of the cast and somebody new. */
function writeChapter(number: number): string {
  const people = [0, 1, 2].map((at) => CAST[(number * (at + 1) + at) % CAST.length] ?? '');
  const paragraph = (name: string, at: number) =>
    `On day ${number} ${name} worked as a ${TRADES[name.length % TRADES.length]}. ${Array.from(
      { length: 30 },
      (_, line) =>
        `The tide of day ${number} left ${line + at * 30} boats on the flats, and nobody spoke of the letter.`,
    ).join(' ')}`;
  return [`# Day ${number}`, ...[...people, `Stranger${number}`].map(paragraph)].join('\n\n');
}

const countQuestions = (questions: readonly Question[]) => ({
  sorted: questions.filter(isTriage).length,
  inferred: questions.filter(isInference).length,
  read: questions.filter((question) => !isTriage(question) && !isInference(question)).length,
});

/** A serial: each week a new chapter and two corrected words, read in, approved, promoted and inferred from. */
export const measure = (): Promise<void> =>
  withLocalReader(async ({ folder, standIn }) => {
    standIn.script.answer = answer;
    const chapters: string[] = [];
    const passages = new Set<string>();
    for (let week = 1; week <= WEEKS; week += 1) {
      for (const at of [week % 7, week % 5].filter((at) => at < chapters.length)) {
        chapters[at] = (chapters[at] ?? '').replace('nobody spoke', 'no one spoke');
      }
      chapters.push(writeChapter(week));
      const text = chapters.join('\n\n');
      for (const passage of chunkDocument(text)) passages.add(passage.text.trim());
      const file = join(folder, `week ${week}.md`);
      writeFileSync(file, text);
      await ask(NOW, 'ingestion:runFunnel', file, { hand: 'author' });
      const ids = await ask(NOW, 'ingestion:listCandidateIds', { ...UNFILTERED, status: 'pending' });
      await ask(NOW, 'ingestion:updateStatusBulk', ids, 'approved');
      await ask(NOW, 'ingestion:promote');
      await ask(NOW, 'ingestion:infer');
    }
    const { sorted, read, inferred } = countQuestions(standIn.questions);
    const beside = { name: 'new or corrected passages', value: passages.size };
    showAmount(within(passages.size, 'half a year of a serial: passages sorted'), sorted, '', beside);
    showAmount(within(passages.size, '… passages read'), read, '', beside);
    showAmount('… characters inferred', inferred, '');
  });
