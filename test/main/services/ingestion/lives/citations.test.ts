/*
 * Checks which passages a fact is quoted from, and whether it stays canon, ratified or a guess, as
 * drafts, sequels and rulings follow one another. `leadLives` runs the evenings of each life in
 * order, a string as a text that is read and promoted and a function as an act, and then compares
 * the stored facts with `cites` and `bible`. The tests after the lives skip the reading: they seed
 * a source, propose a finding with chosen provenance, call `runPromotion` and look at the fact.
 * The database carries the state between steps, so their order is part of each case.
 */
import { expect, test } from 'vitest';
import { getRawDatabase } from '../../../../../src/main/db/database';
import {
  listFactsForSubject,
  setFactCanonical,
  setFactRatified,
} from '../../../../../src/main/db/queries/facts/bibleFacts';
import {
  acceptCitationReviewSpans,
  dispositionCitationReviews,
  listCitationReviews,
} from '../../../../../src/main/db/queries/facts/citationReviewQueue';
import { setReplacedBy } from '../../../../../src/main/db/queries/facts/documents';
import { openRun } from '../../../../../src/main/db/queries/ingestion/ingestionRuns';
import { createBook } from '../../../../../src/main/db/queries/sections/books';
import { createChapter } from '../../../../../src/main/db/queries/sections/chapters';
import { chunkHolding, fp, inferred, revealed, seedCandidate } from '../../../../../src/main/runs/ingestion/kit';
import { factOf, type Source, seedSource } from '../../../../../src/main/runs/ingestion/promotion/sources';
import { assembleRetconLedger } from '../../../../../src/main/services/facts/retconLedger';
import type { GraphClient } from '../../../../../src/main/services/graph/GraphClient';
import { buildBibleDirectory } from '../../../../../src/main/services/ingestion/priors/bibleDirectory';
import { runPromotion } from '../../../../../src/main/services/ingestion/promotion';
import { updateCharacter } from '../../../../../src/main/services/records/characters/characters';
import { promoteSummarySentence } from '../../../../../src/shared/ingestion/promoteSummary';
import type { FieldProvenanceEntry } from '../../../../../src/shared/types/ingestion/extraction';
import { graphForAllTests } from '../../../graphs';
import { author, consolidate, correct, enter, ghostwriter, merge } from './acts';
import { beginSeries, evening, leadLives } from './kit';

/** Every fact stays tied to the passages that state it. A sentence that stands there twice can't be placed, and waits for her. */

const TWICE = 'Storm: Wren is dead. It poured. Wren is dead. / Mill / Ford';
/**
 * The first book has her free in its first chapter, the sequel has her dead in its last. A third
 * evening with Storm, Mill and Ford is therefore a new draft of the earlier book, and what it says
 * of her status has to be weighed against a death told later in the story.
 */
const BURIED = ['Storm: Wren is free. / Mill / Ford', 'Inn / Quay / Well: Wren is dead.'];

/**
 * With the answer 'later', `evening` returns before it approves or promotes anything, so the
 * finding still waits when `correct` puts her value into it. The '…' then stands for the novel as
 * last handed in, which is this same outline, and that evening ends by promoting what waits. With
 * 'Lane: Wren is ill. / Weir / Lock' and 'free', the book says ill and the bible gets free.
 */
const typing = (outline: string, currentStatus: string) => [
  evening(outline, { answer: 'later' }),
  correct('Wren', { currentStatus }),
  '…',
];

/** She promotes the text of an evening, and is told no more than this. */
const tells = (outline: string, news = '', hand = 'author') => [
  evening(outline, { hand, answer: 'yes, and promotes nothing' }),
  async ({ graph }: { graph: GraphClient }) =>
    expect(promoteSummarySentence(await runPromotion(graph))).toBe(`Promoted all 1.${news}`),
];

const factsOfWren = () => listFactsForSubject('character', 'Wren');
const ratify = () => factsOfWren().map(({ id }) => setFactRatified(id, true, 'human'));
/**
 * The first call, in the list of evenings, picks the ruling; the second is the act that `lead`
 * runs in its turn. Ruling at once would come before any evening had produced a fact.
 */
const ruleOnCanon = (inCanon: boolean) => () => factsOfWren().map(({ id }) => setFactCanonical(id, inCanon, 'human'));
/**
 * `toMatchObject` wants arrays of equal length, so this also demands that Wren has exactly one
 * fact. A life that told her build beside her trade would fail here for a reason that has nothing
 * to do with canon.
 */
const isCanon = (inCanon: boolean) => () => expect(factsOfWren()).toMatchObject([{ inCanon }]);

/**
 * Sorting makes the order of the ledger irrelevant, but nothing removes duplicates, so a value
 * listed twice fails the comparison. In the life that uses it, Wren goes from free to captive,
 * dead, ill, dead and alive: dead gives way twice and is still expected once.
 */
const listReplaced = () =>
  assembleRetconLedger()
    .rows.map(({ supersededValue }) => supersededValue)
    .sort();

/**
 * Belongs after the evening that leaves a sentence waiting and before the sequel. With TWICE, the
 * sequel's sentence is then the one quotation that remains.
 */
const callWrong = async () => {
  const claims = await listCitationReviews();
  dispositionCitationReviews(
    claims.map(({ id }) => id),
    'set_aside_wrong',
  );
};
/**
 * Gives each waiting citation the first of its candidate spans. The queue is listed once, before
 * the loop, so accepting one can't disturb the walk through the rest. `slice` keeps the span in an
 * array, which is empty where there is no candidate.
 */
const place = async () => {
  for (const { id, candidates } of await listCitationReviews()) acceptCitationReviewSpans(id, candidates.slice(0, 1));
};

// In the second life, the two evenings with Lane, Weir and Lock are drafts of one book, so 'Still,
// Wren is free.' takes the place of 'Again, Wren is free.', while Storm, another book, goes on
// being quoted. `cites` is compared after sorting: order is free, but one quotation too many or
// too few fails. Citations that still wait to be placed count as well, which is why the first life
// with TWICE expects her death from both books.
leadLives([
  {
    life: 'what she has cut from book one is quoted no longer, once another book says so again',
    evenings: [
      'Storm: Wren is free. / Mill / Ford',
      'Inn: Wren is captive. / Quay / Well',
      'Storm: It rained. / Mill / Ford',
      'Lane: Again, Wren is free. / Weir / Lock',
    ],
    cites: { 'Wren is free.': 'Again, Wren is free.' },
  },
  {
    life: 'whoever is free again is so by every book that says it, and by the last draft of each',
    evenings: [
      'Storm: Wren is free. / Mill / Ford',
      'Inn: Wren is captive. / Quay / Well',
      'Lane: Again, Wren is free. / Weir / Lock',
      'Lane: Still, Wren is free. / Weir / Lock',
    ],
    cites: { 'Wren is free.': 'Wren is free. Still, Wren is free.' },
  },
  {
    life: 'also where the ghostwriter had locked her up in between',
    evenings: [
      'Storm: Wren is free. / Mill / Ford',
      ghostwriter('Wren is captive.'),
      'Inn: Wren is ill. / Quay / Well',
      'Lane: Again, Wren is free. / Weir / Lock',
    ],
    cites: { 'Wren is free.': 'Wren is free. Again, Wren is free.' },
  },
  {
    life: 'or had set her free, and a book told otherwise',
    evenings: [
      'Storm: Wren is free. / Mill / Ford',
      'Inn: Wren is captive. / Quay / Well',
      ghostwriter('Wren is free.'),
      'Lane: Wren is ill. / Weir / Lock',
      'Loft: Again, Wren is free. / Barn / Yard',
    ],
    cites: { 'Wren is free.': 'Wren is free. Again, Wren is free.' },
  },
  {
    life: 'Retcons has each value once, also what she had typed before the ghostwriter, and then a book, said otherwise',
    evenings: [
      enter('Wren'),
      author('Wren is free.'),
      ghostwriter('Wren is captive.'),
      'Storm: Wren is dead. / Mill / Ford',
      ghostwriter('Wren is ill.'),
      'Inn: Again, Wren is dead. / Quay / Well',
      'Lane: Wren is alive. / Weir / Lock',
      () => expect(listReplaced()).toEqual(['captive', 'dead', 'free', 'ill']),
    ],
  },
  {
    life: 'what a fan says of her trade is quoted again after another fan has said otherwise',
    evenings: [
      'Storm: Wren is a cook. / Mill / Ford',
      'Inn: Wren is a spy. / Quay / Well',
      'Lane: Again, Wren is a cook. / Weir / Lock',
    ].map((outline) => evening(outline, { hand: 'third_party' })),
    cites: { 'Wren is a cook.': 'Wren is a cook. Again, Wren is a cook.' },
  },
  {
    life: 'a passage of which a better model has read the end speaks for its beginning no longer',
    evenings: [
      evening('Storm: Wren is captive. Wren is free. / Mill / Ford', { overlooked: 'free' }),
      evening('…', { model: 'better', overlooked: 'captive' }),
      'Inn: Again, Wren is captive. / Quay / Well',
    ],
    cites: { 'Wren is captive.': 'Again, Wren is captive.' },
  },
  {
    life: 'what a sequel only concludes stays quoted from the first book',
    evenings: ['Storm: Wren is dead. / Mill / Ford', 'Inn: Wren seems dead. / Quay / Well'],
    cites: { 'Wren is dead.': 'Wren is dead.' },
  },
  {
    life: 'what was told of two names is quoted for the one that they have become, in the next draft too',
    evenings: [
      'Storm: Wren is captive. / Mill / Ford: Beth is captive.',
      merge('Beth', 'Wren'),
      'Storm: Still, Wren is captive. / Mill / Ford: Beth is captive.',
    ],
    cites: { 'Wren is captive.': 'Still, Wren is captive. Beth is captive.' },
  },

  {
    life: 'a sentence that waits to be placed goes on waiting when a sequel says the same',
    evenings: [TWICE, 'Inn: Again, Wren is dead. / Quay / Well'],
    cites: { 'Wren is dead.': 'Wren is dead. Again, Wren is dead.' },
  },
  {
    life: 'but not after she has called it wrong',
    evenings: [TWICE, callWrong, 'Inn: Again, Wren is dead. / Quay / Well'],
    cites: { 'Wren is dead.': 'Again, Wren is dead.' },
  },
  {
    life: 'and once she has placed it, it is quoted like any other',
    evenings: [TWICE, place, 'Inn: Again, Wren is dead. / Quay / Well'],
    cites: { 'Wren is dead.': 'Wren is dead. Again, Wren is dead.' },
  },
  {
    life: 'also where the first book has it too, and it speaks there for a trade that gave way in a merge',
    evenings: [
      'Storm: Ros is a spy. / Mill: Beth is a nurse. / Ford',
      merge('Beth', 'Ros'),
      evening('Inn: Beth is a nurse. It poured. Beth is a nurse. / Quay / Well', {
        takes: { 'Beth is a nurse.': 'Ros is a spy.' },
        asBefore: true,
      }),
      place,
    ],
    cites: { 'Ros is a spy.': 'Ros is a spy. Beth is a nurse.' },
  },
  {
    life: 'of two such sentences she places each',
    evenings: [
      'Storm: Wren is dead. Again, Wren is dead. It poured. Wren is dead. Again, Wren is dead. / Mill / Ford',
      place,
    ],
    cites: { 'Wren is dead.': 'Wren is dead. Again, Wren is dead.' },
  },

  {
    life: 'what she has typed stays her own word, though a book had said the same',
    evenings: [
      'Storm: Wren is free. / Mill / Ford',
      'Inn: Wren is captive. / Quay / Well',
      ...typing('Lane: Wren is ill. / Weir / Lock', 'free'),
      'Loft: Again, Wren is captive. / Barn / Yard',
    ],
    bible: 'Wren is free.',
    cites: { 'Wren is free.': '' },
  },
  {
    life: 'what she has typed over one of two cards is quoted from the other, where that says the same',
    evenings: [
      evening('Storm: Wren is a nurse. / Mill: Wren Lane is a spy. / Ford', { answer: 'later' }),
      correct('Wren', { occupation: 'spy' }),
      consolidate('Wren'),
      '… / Quay',
    ],
    cites: { 'Wren is a spy.': 'Wren Lane is a spy.' },
  },

  {
    life: 'a revised beginning leaves her dead whom the sequel buries, and says so',
    evenings: [
      ...BURIED,
      ...tells(
        'Storm: Wren is ill. / Mill / Ford',
        ' 1 value stays, since a later passage says so. Wren · Current status: “dead”, not “ill”',
      ),
    ],
    bible: 'Wren is dead.',
  },
  {
    life: 'one that only describes her is no news of her death',
    evenings: [...BURIED, ...tells("Storm: Wren's build: tall. / Mill / Ford")],
    bible: "Wren is dead. Wren's build: tall.",
  },
  {
    life: 'in one that she corrects herself, her word is the last',
    evenings: [...BURIED, ...typing('Storm: Wren is ill. / Mill / Ford', 'missing')],
    bible: 'Wren is missing.',
  },
  {
    life: 'one tells how she is when the death is out of canon',
    evenings: [...BURIED, ruleOnCanon(false), 'Storm: Wren is ill. / Mill / Ford'],
    bible: 'Wren is ill.',
  },
  {
    life: 'or when the bible has nothing there any more',
    evenings: [
      ...BURIED,
      ({ graph }) => updateCharacter(graph, 'Wren', { currentStatus: '' }, 'tool'),
      'Storm: Wren is ill. / Mill / Ford',
    ],
    bible: 'Wren is ill.',
  },

  {
    life: 'what she types in place of a value that she had taken out of canon is canon',
    evenings: [
      'Storm: Wren is ill. / Mill / Ford',
      ruleOnCanon(false),
      ...typing('Inn: Wren is dead. / Quay / Well', 'free'),
      isCanon(true),
    ],
  },
  {
    life: 'a value that she has put back into canon is canon whenever a book says it again',
    evenings: [
      'Storm: Wren is a nurse. / Mill / Ford',
      ruleOnCanon(false),
      ruleOnCanon(true),
      ...tells('Inn: Wren is a cook. / Quay / Well'),
      'Lane: Again, Wren is a nurse. / Weir / Lock',
      isCanon(true),
    ],
  },
  {
    life: 'what a fan says waits as his, and gives way to the next book without a word of hers',
    evenings: [
      'Storm: Wren is a nurse. / Mill / Ford',
      'Inn: Wren is a cook. / Quay / Well',
      ...tells('Lane: Wren is a queen. / Weir / Lock', '', 'third_party'),
      isCanon(false),
      ...tells('Loft: Wren is a spy. / Barn / Yard'),
    ],
    cites: { 'Wren is a spy.': 'Wren is a spy.' },
  },
  {
    life: 'nor is it canon because she had refused what the ghostwriter has replaced since',
    evenings: [
      'Storm: Wren is a nurse. / Mill / Ford',
      ruleOnCanon(false),
      ghostwriter('Wren is a cook.'),
      ...tells('Lane: Wren is a queen. / Weir / Lock', '', 'third_party'),
      isCanon(false),
    ],
  },
  {
    life: 'what she has taken out of canon stays out in the next draft, also when that was before rulings were noted',
    evenings: [
      'Storm: Wren is a nurse. / Mill / Ford',
      ruleOnCanon(false),
      () => getRawDatabase().exec('DELETE FROM fact_history'),
      'Storm: Again, Wren is a nurse. / Mill / Ford',
      isCanon(false),
    ],
    cites: { 'Wren is a nurse.': 'Again, Wren is a nurse.' },
  },
  {
    life: 'that she has replaced a ratified value herself is no news to her',
    evenings: [
      'Storm: Wren is a nurse. / Mill / Ford',
      ratify,
      evening('Inn: Wren is a cook. / Quay / Well', { answer: 'later' }),
      correct('Wren', { occupation: 'queen' }),
      ...tells('…'),
    ],
    bible: 'Wren is a queen.',
  },
]);

/**
 * The tests from here on call promotion themselves and need the graph in hand. They clear nothing,
 * though they use names such as Mara and Tom repeatedly: they depend on `emptySeriesForEachTest`,
 * which `leadLives` calls above.
 */
const graph = graphForAllTests();
/**
 * `enter` is an act and wants a series even outside a life. This one is shared by the tests below
 * that enter somebody, so anything an act wrote into it would still be there in the next.
 */
const nobodyYet = beginSeries(graph);

/**
 * The heading divides the text into passages: 'Mara was a maid' stands before it, 'She was the
 * maid' and 'She cooked' after it. The tests name a passage by such words, so these must stay on
 * their own side.
 */
const TEXT = 'Mara swept. Mara was a maid. Mara dusted.\n\n# Two\n\nShe was the maid. She cooked.';

/** Each call is a reading of a book that finds a maid, in the passage whose words an entry names as its source. */
function openShelf() {
  // Keeps the source of each title, so that a second call for 'One' is another reading of the same
  // document and not of a newly seeded one.
  const books = new Map<string, Source>();
  return async (book: string, name: string, ...entries: FieldProvenanceEntry[]): Promise<string> => {
    const source = books.get(book) ?? seedSource(book, `${book}. ${TEXT}`);
    books.set(book, source);
    const { documentId, propose } = source;
    // Until here, `sourceChunkId` holds words from the text, because a chunk has no id before its
    // source is seeded. Guesses that give no words all go to the same passage of a document; the
    // case in which the last reason holds depends on that.
    const placed = entries.map(({ sourceChunkId = '', ...entry }) => {
      return { ...entry, sourceChunkId: chunkHolding(documentId, sourceChunkId) };
    });
    // The trade is the same in each call, so no value replaces another, and the tests see just
    // what becomes of origin, confidence, reasoning and quotations.
    propose('character', name, { occupation: 'maid' }, ...placed);
    await runPromotion(graph);
    return documentId;
  };
}
const maid = () => factOf('character', 'Mara', 'occupation');

/**
 * Confidences are set crosswise: a guess is high and a quotation low. If promotion took the
 * highest one it met, a quoted trade would come out as high, where the table expects low.
 */
const guess = (reasoning: string, sourceChunkId?: string) =>
  fp('occupation', 'inferred', 'high', { reasoning, sourceChunkId });
const quote = (words: string) => fp('occupation', 'revealed', 'low', { quote: words, sourceChunkId: words });

// Whether the book repeats is what parts similar rows. A quotation in One followed by a guess from
// Two ends with no reasoning, while the same quotation followed by a guess from another passage of
// One keeps 'She cooks.' Guesses from two passages of One are joined to 'She sweeps. · She
// cooks.', but of two from the same passage the later one is left, 'She dusts.'
test.each<[string, [string, ...FieldProvenanceEntry[]][], string[]]>([
  [
    'a sure guess makes a doubtful quotation no surer',
    [['One', quote('Mara was a maid'), guess('She sweeps.')]],
    ['revealed', 'low', 'She sweeps.'],
  ],
  [
    'nor does that of a sequel',
    [
      ['One', quote('Mara was a maid')],
      ['Two', guess('She sweeps.')],
    ],
    ['revealed', 'low', ''],
  ],
  [
    'what is called a quotation and has none is a guess',
    [['One', fp('occupation', 'revealed', 'medium', { reasoning: 'She sweeps.' })]],
    ['inferred', 'medium', 'She sweeps.'],
  ],
  [
    'what one book lets a model conclude from its words, and another states, is stated',
    [
      ['One', { ...guess('She sweeps.'), quote: 'Mara swept' }],
      ['Two', quote('Mara was a maid')],
    ],
    ['revealed', 'low', ''],
  ],
  [
    'each passage of a text has its reason',
    [
      ['One', guess('She sweeps.')],
      ['One', guess('She cooks.', 'She cooked')],
    ],
    ['inferred', 'high', 'She sweeps. · She cooks.'],
  ],
  [
    'if it needs one',
    [
      ['One', quote('Mara was a maid')],
      ['One', guess('She cooks.', 'She cooked')],
    ],
    ['revealed', 'low', 'She cooks.'],
  ],
  [
    'of a passage that is read again, the last reason holds',
    [
      ['One', guess('She sweeps.')],
      ['One', guess('She dusts.')],
    ],
    ['inferred', 'high', 'She dusts.'],
  ],
])('%s', async (_, told, known) => {
  const tell = openShelf();
  // Each reading is promoted before the next begins, since the outcome of a passage that is read
  // again depends on which came last.
  for (const [book, ...entries] of told) await tell(book, 'Mara', ...entries);
  expect([maid()?.origin, maid()?.confidence, maid()?.reasoning]).toEqual(known);
});

test('a sequel that repeats what is known of somebody changes no prompt, nor does the next draft of the first book', async () => {
  const named = async () => (await buildBibleDirectory()).entries.map(({ title }) => title);
  const tell = openShelf();
  await enter('Ann')(nobodyYet);
  await tell('One', 'Bea', quote('Mara was a maid'));
  await tell('One', 'Mara', quote('Mara was a maid'));
  // A second passage of the same text, which gives Mara two quotations to Bea's one and puts her
  // ahead. The id is that of the whole document, so it covers the two calls before as well.
  const first = await tell('One', 'Mara', quote('She was the maid'));
  expect(await named()).toEqual(['Mara', 'Bea', 'Ann']);
  await tell('Two', 'Mara', quote('Mara was a maid'));
  // The arguments are evaluated first, so the new draft is read and promoted for Nora while the
  // old one is still current. Mara's reading follows after the replacement.
  setReplacedBy([first], await tell('One, again', 'Nora', quote('Mara was a maid')));
  await tell('One, again', 'Mara', quote('Mara was a maid'));
  // Mara is now quoted from the sequel and from the new draft, Bea from the replaced draft alone,
  // and yet Bea stands first. A plain count of quotations over all texts would have kept Mara
  // ahead.
  expect(await named()).toEqual(['Bea', 'Mara', 'Nora', 'Ann']);
});

test('a value stays ratified when she types it again into a text that waits for her review', async () => {
  const documentId = await openShelf()('One', 'Mara', quote('Mara was a maid'));
  setFactRatified(maid()?.id ?? '', true, 'human');
  const runId = openRun({ id: 'waits', kind: 'ingest', hand: 'author', disposition: 'proposal' });
  // The finding had said cook, and she typed maid, which equals the ratified value. So her
  // correction confirms what stands and changes nothing.
  const fieldProvenance = [{ ...quote('She cooked'), correctedFrom: 'cook' }];
  seedCandidate('character', 'Mara', { name: 'Mara', occupation: 'maid' }, { documentId, runId, fieldProvenance });
  await runPromotion(graph);
  // The evidence has to match in length too, so 'She cooked' may not join it: those words led to
  // cook, not to the value she typed.
  expect(maid()).toMatchObject({ ratified: true, evidence: [{ quote: 'Mara was a maid' }] });
});

test.each([
  [
    'whom somebody loves, the tie stands, and no words are made up for it',
    {},
    { ...revealed('to', 'Tom loved Beth'), correctedFrom: 'Beth' },
    undefined,
  ],
  [
    'how they love, that is hers, whatever lets a model guess at the tie',
    { relation: 'fond' },
    { ...inferred('relation'), correctedFrom: 'cold' },
    'authored',
  ],
  [
    'whom somebody loves, how they do stays a guess',
    { relation: 'fond' },
    { ...inferred('to'), correctedFrom: 'Beth' },
    'inferred',
  ],
])('where she has typed %s', async (_, words, typed, origin) => {
  await enter('Tom', 'Ann')(nobodyYet);
  const { propose } = seedSource('One', 'Tom loved Beth.');
  // Supplies the guess that the row has left open. Where she typed `relation`, the guess is on
  // `type`; where she typed `to`, it is on `relation`; the first row has no relation and gets
  // none.
  const guessed = 'relation' in words ? [inferred(typed.field === 'to' ? 'relation' : 'type')] : [];
  propose('relationship', 'Tom and Ann', { from: 'Tom', to: 'Ann', type: 'LOVES', ...words }, typed, ...guessed);
  // Checked before the origin, because a tie that was never promoted would also give the undefined
  // origin that the first row expects.
  expect(await runPromotion(graph)).toMatchObject({ promoted: 1 });
  expect(factOf('relationship', 'Tom|Ann|LOVES', 'relation')?.origin).toBe(origin);
});

test('what the first book says of a tie is no quotation for what the second makes of it', async () => {
  await enter('Tom', 'Ann')(nobodyYet);
  // The third reading comes last in time but belongs to book number 1. If the latest reading won,
  // the tie would end as 'betrothed'; expected is 'spouses', from number 2.
  for (const [number, words, relation] of [
    [1, 'They met.', 'friends'],
    [2, 'They wed.', 'spouses'],
    [1, 'They were engaged.', 'betrothed'],
  ] as const) {
    const { documentId, propose } = seedSource(words, words);
    const { id: bookId } = createBook({ number, title: words });
    // Gives the text its place in a numbered book before promotion runs. The chapter covers the
    // text from 0 to its length, 9 for 'They met.', so the quoted words lie inside it.
    createChapter({ bookId, number: 1, title: 'One', documentId, charStart: 0, charEnd: words.length });
    const quoted = ['relation', 'type'].map((field) => revealed(field, words));
    propose('relationship', 'Tom and Ann', { from: 'Tom', to: 'Ann', type: 'LOVES', relation }, ...quoted);
    await runPromotion(graph);
  }
  const { assertedValue, evidence } = factOf('relationship', 'Tom|Ann|LOVES', 'relation') ?? {};
  // The earlier book was read both before and after the second, and neither of its sentences may
  // stand beside 'They wed.', since they speak for other values.
  expect([assertedValue, evidence?.map((one) => one.quote)]).toEqual(['spouses', ['They wed.']]);
});
