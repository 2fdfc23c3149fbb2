import { expect, test } from 'vitest';
import { closeDatabase } from '../../../../../src/main/db/database';
import { dice } from '../../../dice';
import { openEmptySeries } from '../../../emptySeries';
import { graphForAllTests } from '../../../graphs';
import { enter } from './acts';
import { beginSeries, compareBible, evening } from './kit';

/**
 * An author hands in books, drafts, chapters and second readings at random, to a service or to an AI of her own, and says yes to all that she is asked, unless a
 * later chapter tells it otherwise. So the bible holds what her story tells last. `LIVES=200 npm test -- atRandom` leads more of them.
 */

const LIVES = Number(process.env.LIVES ?? 10);
const EVENINGS = 7;

const TITLES =
  'Storm Mill Ford Inn Quay Well Tower Bridge Ledger Hill Moor Barn Gate Lock Weir Kiln Loft Yard Dock Pier';
const SUBJECTS = [
  ['Wren is alive.', 'Wren is dead.', 'Wren is missing.'],
  ['Wren is a keeper.', 'Wren is a captain.', 'Wren is a smuggler.'],
  ['Ada and Tom are close.', 'Ada and Tom are cold.', 'Ada and Tom are at odds.'],
  ['Ada has the ring.', 'Tom has the ring.', 'Ivo has the ring.'],
  ['The fire is active.', 'The fire is dormant.', 'The fire is resolved.'],
  ['The will is concealed.', 'The will is suspected.', 'The will is exposed.'],
];
const DEEDS = [
  'writes on',
  'writes on',
  'rewrites',
  'rewords',
  'cuts',
  'hands in one',
  'rewrites one',
  'reads again',
  'asks another',
];

interface Chapter {
  title: string;
  told: string[];
}

const graph = graphForAllTests();

async function leadAtRandom(seed: number): Promise<string | undefined> {
  const { below, pick, oneIn } = dice(seed);
  const titles = TITLES.split(' ');
  const subjects = [pick(SUBJECTS), pick(SUBJECTS)];
  const books: Chapter[][] = [];
  const story: string[] = [];
  let events = 0;
  function tell(): string {
    events += 1;
    return `On day ${events}, ${pick(pick(subjects))}`;
  }
  const write = (): Chapter => ({ title: titles.shift() ?? '', told: oneIn(3) ? [] : [tell()] });
  const outlineOf = (chapters: readonly Chapter[]): string =>
    chapters.map(({ title, told }) => [title, told.join(' ')].filter(Boolean).join(': ')).join(' / ');

  const series = beginSeries(graph);
  await enter('Ada', 'Tom', 'Ivo')(series);
  for (let at = 0; at < EVENINGS; at += 1) {
    const isNew = books.length === 0 || (books.length < 3 && oneIn(8));
    if (isNew) books.push([write(), write(), write()]);
    const book = isNew ? (books.at(-1) ?? []) : pick(books);
    const deed = isNew ? 'writes on' : pick(DEEDS);
    const chapter = pick(book);
    let [outline, from] = ['', undefined as number | undefined];
    if (deed === 'writes on') book.push(write());
    if (deed === 'rewrites') chapter.told = [tell()];
    if (deed === 'rewords') chapter.told.push(`It rained ${at} times.`);
    if (deed === 'cuts' && book.length > 2) book.splice(below(book.length), 1);
    if (deed === 'hands in one') chapter.told.push(tell());
    if (deed === 'rewrites one') chapter.told = oneIn(2) ? [`It rained ${at} times.`] : [tell()];
    if (deed.endsWith(' one')) {
      [outline, from] = [outlineOf([chapter]), book.indexOf(chapter) + 1];
    }
    outline ||= outlineOf(book);
    const pastes = pick([undefined, 2000, 100_000]);
    const how = { pastes, force: deed === 'reads again', model: deed === 'asks another' ? 'better' : 'big' };
    await evening(outline, { ...how, from, knowsTheEnd: true })(series);
    story.push(`${deed}: ${outline}`);

    for (const subject of subjects) {
      const toldOf = (chapters: readonly Chapter[]): string[] =>
        chapters.flatMap(({ told }) => told).filter((one) => subject.some((said) => one.endsWith(said)));
      const last = toldOf(books.flat()).at(-1);
      if (!last || !toldOf(book).includes(last)) continue;
      const { bible, told } = compareBible(last);
      if (JSON.stringify(bible) !== JSON.stringify(told))
        return `Life ${seed}: ${JSON.stringify(bible)} where it ends with "${last}"\n${story.join('\n')}`;
    }
  }
  return undefined;
}

test(
  'the bible holds what a story tells last, whatever its author does',
  async () => {
    const wrong: string[] = [];
    for (let seed = 1; seed <= LIVES; seed += 1) {
      openEmptySeries();
      wrong.push(...[(await leadAtRandom(seed)) ?? []].flat());
      closeDatabase();
    }
    expect(wrong.slice(0, 3).join('\n\n'), `${wrong.length} of ${LIVES} lives end wrong`).toBe('');
  },
  60_000 + LIVES * 1000,
);
