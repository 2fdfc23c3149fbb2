import { beforeEach, expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import { getLayout, saveNodePositions } from '../../../../../src/main/db/queries/knowledge/graphLayout';
import { getStoryArc, upsertStoryArc } from '../../../../../src/main/db/queries/records/storyArcs';
import * as arrangements from '../../../../../src/main/db/queries/sections/arrangements';
import { createBook } from '../../../../../src/main/db/queries/sections/books';
import * as sections from '../../../../../src/main/db/queries/sections/sections';
import { renumberSpine } from '../../../../../src/main/db/queries/sections/spine';
import { escId } from '../../../../../src/shared/knowledge/graphIds';
import { emptySeriesForEachTest } from '../../../emptySeries';
import { type Dice, dice } from '../../../services/identity/tangledSeries';

const FIRST = ['Ford', 'Mill', 'Storm', 'Tower', 'Well'];
const SECOND = ['Quay', 'Reef', 'Sand'];
/** In no order, as an author may have added them. */
const POINTS = ['Storm', 'Ford', 'Well', 'Mill', 'Tower'];
/** A chapter that nobody has written yet. */
const PLANNED = 40;

const rows = (query: string) => getRawDatabase().prepare(query).raw().all() as [string, number][];
const run = (query: string, ...values: unknown[]) =>
  getRawDatabase()
    .prepare(query)
    .run(...values);

let books: string[];
const titlesOf = (bookId: string) => sections.listSectionsForBook(bookId).map(({ title }) => title);
const numberOf = (title: string): number =>
  rows('SELECT title, number FROM chapters').find(([name]) => name === title)?.[1] ?? PLANNED;
const idOf = (title: string): string =>
  getRawDatabase().prepare('SELECT id FROM chapters WHERE title = ?').pluck().get(title) as string;

function addEvent(title: string, scene: string | null): void {
  run(
    `INSERT INTO story_events (id, seq_index, title, occurred_kind, occurred_ref, reveal_chapter) VALUES (?, 1, ?, ?, ?, ?)`,
    ...[`${scene ?? 'no scene'}: ${title}`, title, scene ? 'scene' : 'manual', scene, numberOf(title)],
  );
}

emptySeriesForEachTest();
beforeEach(() => {
  books = [1, 2].map((number) => createBook({ number, title: `Book ${number}` }).id);
  for (const [at, titles] of [FIRST, SECOND].entries()) {
    for (const title of titles) {
      run(
        'INSERT INTO scene_profiles (name, chapter_id) VALUES (?, ?)',
        `In ${title}`,
        sections.createAuthoredSection(books[at] ?? '', title).id,
      );
      addEvent(title, `In ${title}`);
    }
  }
  for (const title of [...FIRST, 'Unwritten']) {
    const number = numberOf(title);
    addEvent(title, null);
    run('INSERT INTO setup_payoffs (setup, payoff_chapter) VALUES (?, ?)', title, number);
    run('INSERT INTO drafts (filename, chapter_number) VALUES (?, ?)', title, number);
    run('INSERT INTO chapter_states (chapter_number, open_questions) VALUES (?, ?)', number, `["${title}"]`);
  }
  run('INSERT INTO drafts (filename, chapter_number, chapter_id) VALUES (?, 1, ?)', 'The ghostwriter’s', idOf('Ford'));
  const points = POINTS.map((title) => ({ description: 'It grows', episodeNumber: numberOf(title) }));
  upsertStoryArc({ name: 'Feud', escalationPoints: points });
  const positions = points.map(({ episodeNumber }, x) => ({ id: escId('Feud', 'It grows', episodeNumber), x, y: 0 }));
  saveNodePositions('force', positions, 'hand');
  sections.createAuthoredSection(books[0] ?? '', 'Bare');
});

/** Whatever names a chapter by its number, with the title that it is about. */
function everythingNamed(): [title: string, number: number][] {
  const points = getStoryArc('Feud')?.escalationPoints ?? [];
  const layout = getLayout('force');
  return [
    ...rows('SELECT title, reveal_chapter FROM story_events'),
    ...rows('SELECT setup, payoff_chapter FROM setup_payoffs'),
    ...rows('SELECT filename, chapter_number FROM drafts WHERE chapter_id IS NULL'),
    ...rows("SELECT open_questions ->> '$[0]', chapter_number FROM chapter_states"),
    ...points.map(({ episodeNumber }, at): [string, number] => [POINTS[at] ?? '', episodeNumber]),
    ...points.map(({ episodeNumber }): [string, number] => {
      return [POINTS[layout[escId('Feud', 'It grows', episodeNumber)]?.x ?? -1] ?? '', episodeNumber];
    }),
  ];
}

const allRows = () =>
  ['story_events', 'setup_payoffs', 'drafts', 'chapter_states', 'story_arcs', 'graph_layout'].map((table) => {
    const stored = getRawDatabase().prepare(`SELECT * FROM ${table}`).all() as { updated_at: string }[];
    return stored.map(({ updated_at: _, ...row }) => JSON.stringify(row)).sort();
  });

/** Changes a book's order in one of the ways there are, and answers how to take that back. */
function changeAtRandom({ pick, roll }: Dice): () => void {
  const bookId = pick(books);
  const before = titlesOf(bookId);
  const backToOrder = () => void sections.reorderSections(bookId, before.map(idOf));
  const shuffled = before.toSorted(() => roll(3) - 1).map(idOf);
  const isFirst = bookId === books[0];
  const ways = [
    () => {
      sections.reorderSections(bookId, shuffled);
      return backToOrder;
    },
    () => {
      const [working] = arrangements.ensureDefaultArrangement(bookId);
      const made = arrangements.createArrangement(bookId, 'Other').at(-1)?.id ?? '';
      arrangements.setArrangementOrder(made, shuffled);
      arrangements.makeArrangementWorking(made);
      return () => void arrangements.makeArrangementWorking(working?.id ?? '');
    },
    () => {
      sections.deleteSection(idOf('Bare'));
      return () => {
        sections.createAuthoredSection(books[0] ?? '', 'Bare');
        backToOrder();
      };
    },
    () => {
      const [bare, order] = [idOf('Bare'), before.map(idOf)];
      renumberSpine(bookId, shuffled, { leaving: [bare] });
      return () => void renumberSpine(bookId, order, { entering: [bare] });
    },
  ];
  return (isFirst && before.includes('Bare') ? pick(ways) : pick(ways.slice(0, 2)))();
}

test.each(Array.from({ length: 30 }, (_, seed) => seed + 1))(
  'what names a chapter by its number follows it, and back again (seed %i)',
  (seed) => {
    const [random, before] = [dice(seed), allRows()];
    const backwards = Array.from({ length: 5 }, () => {
      const takeBack = changeAtRandom(random);
      expect(everythingNamed()).toEqual(everythingNamed().map(([title]) => [title, numberOf(title)]));
      return takeBack;
    }).reverse();
    for (const takeBack of backwards) takeBack();
    expect(titlesOf(books[0] ?? '')).toEqual([...FIRST, 'Bare']);
    expect(allRows()).toEqual(before);
  },
);

test('a new chapter takes the place of a cut one, and nothing of either is taken for the other', () => {
  const [bookId = ''] = books;
  const { id } = sections.spawnVariant(idOf('Mill'), 'new in this draft', 'Inn');
  const order = ['Ford', 'Inn', 'Storm', 'Tower', 'Well', 'Bare'].map(idOf);
  run('INSERT INTO setup_payoffs (setup, payoff_chapter) VALUES (?, ?)', 'Soon', 7);
  // Two reveals, a payoff, a point and a draft.
  expect(renumberSpine(bookId, order, { entering: [id], leaving: [idOf('Mill')] })).toBe(5);
  expect(titlesOf(bookId)).toEqual(['Ford', 'Inn', 'Storm', 'Tower', 'Well', 'Bare']);
  expect(Object.fromEntries(rows('SELECT setup, payoff_chapter FROM setup_payoffs'))).toMatchObject({
    Mill: 2,
    Storm: 3,
    Soon: 7,
  });
  expect(rows('SELECT chapter_number FROM chapter_states').flat()).toEqual([1, 3, 4, 5, PLANNED]);
});
