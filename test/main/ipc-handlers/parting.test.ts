import { expect, test } from 'vitest';
import { rowsOf } from '../../../src/main/db/queries/identity/tableRows';
import type { Question, Reply } from '../../../src/main/runs/kit/standIn';
import { decodeStrings } from '../../../src/shared/common/storedValues';
import { ask } from './handlerContext';
import { isTriage } from './passageReader';
import { candidates, fileWith, NOW, readingForEachTest, standIn } from './readingContext';

readingForEachTest();

/** Once a merge is undone, the bible is as if the two had never been one, whatever was read and written meanwhile. */

const NAMES = ['Kate', 'Kitty', 'Rook', 'Ned', 'Captain'];
/**
 * The group captures, so each use of NAME in a pattern yields one argument for the function beside
 * it. A name missing from NAMES is not found in these places, though it can still turn up as an
 * alias through \w+.
 */
const NAME = `(${NAMES.join('|')})`;

/**
 * The captured words go to the function in the order of the pattern, and field names the payload
 * key that the quote is evidence for. Key order in a payload without a name matters too, as
 * readSentences makes the title from its first two values.
 */
const SENTENCES: [
  pattern: string,
  finding: (...parts: string[]) => { type: string; payload: object; field: string },
][] = [
  [
    `${NAME} worked as a (\\w+)`,
    (name, occupation) => ({ type: 'character', payload: { name, occupation }, field: 'occupation' }),
  ],
  [
    `${NAME} feared (\\w+)`,
    (name, fear) => ({ type: 'character', payload: { name, greatestFear: fear }, field: 'greatestFear' }),
  ],
  [
    `${NAME} was called (\\w+)`,
    (name, alias) => ({ type: 'character', payload: { name, aliases: [alias] }, field: 'aliases' }),
  ],
  [
    `${NAME} loved ${NAME} (\\w+)`,
    (from, to, dynamic) => ({ type: 'relationship', payload: { from, to, type: 'LOVES', dynamic }, field: 'dynamic' }),
  ],
  [
    `${NAME} played the (\\w+)`,
    (character, skill) => ({ type: 'skill', payload: { character, skill, level: 'well' }, field: 'level' }),
  ],
  [
    `The (\\w+) brought ${NAME} to ${NAME}`,
    (name, ...participants) => ({
      type: 'scene',
      payload: { name, synopsis: 'They met.', participants },
      field: 'synopsis',
    }),
  ],
  [`The (\\w+) belonged to ${NAME}`, (name, owner) => ({ type: 'prop', payload: { name, owner }, field: 'owner' })],
];

function readSentences(question: Question): Reply {
  if (isTriage(question)) return { json: { type: 'book_prose', worth: 'high', book_relevance: 'high' } };
  // The full stop belongs to the match, so a sentence counts only if it ends right after its last
  // captured word, and the quote includes the stop. matchAll throws without the g flag. Findings
  // come out grouped by pattern, not in the order of the passage.
  const items = SENTENCES.flatMap(([pattern, find]) =>
    [...question.user.matchAll(new RegExp(`${pattern}\\.`, 'g'))].map(([quote, ...parts]) => {
      const { type, payload, field } = find(...parts);
      // Serves payloads that have no name: "Kitty played the flute." gives "Kitty flute", and
      // "Kate loved Rook hungrily." gives "Kate Rook".
      const title = Object.values(payload).slice(0, 2).join(' ');
      const grades = { quality_grade: 'high', relevance_grade: 'high', rationale: 'Told in the passage.' };
      const fields = [{ field, origin: 'revealed', confidence: 'high', quote }];
      return { candidate_type: type, title: 'name' in payload ? payload.name : title, payload, ...grades, fields };
    }),
  );
  return { json: { items, confidence: 'high' } };
}

/** Has all that waits written into the bible. */
async function approve(): Promise<void> {
  // Takes pending candidates alone, so one approved earlier but still unwritten is not approved
  // again. The promotion below is asked for even when this list is empty.
  const waiting = (await candidates()).filter(({ status }) => status === 'pending');
  await ask(
    NOW,
    'ingestion:updateStatusBulk',
    waiting.map(({ id }) => id),
    'approved',
  );
  await ask(NOW, 'ingestion:promote');
}

/** Reads a book of two chapters. */
async function readOnly(title: string, ...chapters: string[]): Promise<void> {
  // No sentence pattern matches this padding. It depends on title and chapter index alone, so two
  // drafts under one title differ just in what is told, while chapters and books differ from each
  // other.
  const filler = (at: number) =>
    Array.from({ length: 30 }, (_, n) => `In the ${title} of ${at} they counted sheep ${n} before the wind came.`);
  const text = chapters.map((told, at) => `# Chapter ${at + 1}\n\n${told}\n\n${filler(at).join(' ')}`).join('\n\n');
  await ask(NOW, 'ingestion:runFunnel', fileWith(`${title}.md`, text), { hand: 'author', materialKind: 'prose' });
}

/**
 * readOnly leaves the candidates pending, which the rename test uses to change a name between
 * reading and approval.
 */
async function read(title: string, ...chapters: string[]): Promise<void> {
  await readOnly(title, ...chapters);
  await approve();
}

/** What the bible says, and on which words that rests. */
function listTold(): string[] {
  // Sorting keeps the stored order of aliases or participants from counting as a difference.
  const sorted = (cell: unknown) => decodeStrings(cell).sort().join();
  // Row ids are left out, because the two passes being compared write separate rows. Approved
  // candidates that were never promoted are listed as "unwritten", so a leftover on one side
  // breaks the equality as well.
  return [
    ...rowsOf('character_profiles').map((row) => [row.name, row.occupation, row.greatest_fear, sorted(row.aliases)]),
    ...rowsOf('bible_facts').map(({ id, subject_ref, field, asserted_value, origin, in_canon }) => {
      const quotes = rowsOf('bible_fact_evidence', { fact_id: String(id), locator: 'exact' }).map(({ quote }) => quote);
      // The set drops repeated quotes: words recorded as evidence twice, say from two drafts,
      // weigh the same as words recorded once.
      return [subject_ref, field, asserted_value, origin, in_canon, ...new Set(quotes.sort())];
    }),
    ...rowsOf('character_relationships').map((row) => [
      row.from_ref,
      row.rel_type,
      row.to_ref,
      row.relation,
      row.dynamic,
    ]),
    ...rowsOf('character_skills').map((row) => [row.char_ref, row.skill_name, row.level]),
    ...rowsOf('scene_profiles').map((row) => [row.name, sorted(row.participants)]),
    ...rowsOf('prop_profiles').map((row) => [row.name, row.owner]),
    ...rowsOf('ingestion_candidates', { promoted_at: null, status: 'approved' }).map((row) => ['unwritten', row.title]),
  ]
    .map((row) => row.join(' · '))
    .sort();
}

/**
 * Kate is told of in the first chapter and Kitty in the second, both with a fear. Once merged they
 * compete for one greatest_fear, silence against dogs.
 */
const FIRST = [
  'Rook feared daylight. Kate feared silence. Kate loved Rook hungrily. The storm brought Kate to Rook. Kate was called Kat.',
  'Kitty feared dogs. Kitty played the flute. The cradle brought Kitty to Rook. Ned worked as a baker. Ned feared rain.',
] as const;
/**
 * Adds the cases that are hard to part again. "Kate loved Kitty dearly" and the font scene have
 * the same person on both sides while the two are merged, and Kat, already Kate's alias, is now
 * given to Kitty too.
 */
const SECOND = [
  FIRST[0],
  `${FIRST[1]} Kitty worked as a shepherd. Kitty loved Rook grudgingly. Kate loved Kitty dearly. The font brought Kitty to Kate.
   The fair brought Kitty to Ned. The letter belonged to Kitty. Kitty was called Puss. Kitty was called Kat. Captain feared fire.`,
] as const;
const SEQUEL = [
  'Kitty feared water. Kate feared silence. The return brought Kitty to Ned.',
  'Kate worked as a nurse.',
] as const;

/**
 * Returns a function instead of merging at once, so the test table can hold it and the merge
 * happens only after the first book has been read.
 */
const merge =
  (canonicalRef: string, ...losingRefs: string[]) =>
  async () => {
    const decision = {
      verdict: 'merge',
      subjectKind: 'character',
      identityClass: 'near-name',
      canonicalRef,
      losingRefs,
    } as const;
    return (await ask(NOW, 'identity:decide', decision)).runId;
  };
/**
 * The surviving name is given apart from the one kept: absorb('Rook', 'Captain', 'Captain') keeps
 * Rook but calls the result Captain. FIRST says nothing of Captain, who is first told of in
 * SECOND.
 */
const absorb = (keep: string, other: string, name: string) => async () =>
  (await ask(NOW, 'writing:absorbSubject', 'character', { keep, absorb: other, name })).absorbed.runId;
const nothing = async () => undefined;

test.each([
  { what: 'one into another', join: merge('Kate', 'Kitty') },
  { what: 'the other way round', join: merge('Kitty', 'Kate') },
  { what: 'three into one', join: merge('Kate', 'Kitty', 'Ned') },
  { what: 'a bare name that survives', join: absorb('Rook', 'Captain', 'Captain') },
  {
    what: 'with a word of hers and another merge since',
    join: absorb('Kate', 'Kitty', 'Kate'),
    // Runs in both passes, so her edit and the merge of Ned belong to the expected state. That
    // merge's run id is dropped and only the join is undone.
    meanwhile: async () => {
      await ask(NOW, 'writing:updateCharacter', 'Kate', { occupation: 'queen' });
      await merge('Kate', 'Ned')();
    },
  },
])('what was told while they were merged is with whom it was told of: $what', async ({ join, meanwhile = nothing }) => {
  standIn.reset({ answer: readSentences });
  const states: string[][] = [];
  // The merged pass comes first, so states[0] is the undone merge and states[1] the story without
  // one. SECOND and SEQUEL are read before the rollback, so what they tell of Kitty arrives while
  // she may be part of Kate.
  for (const isMerged of [true, false]) {
    await ask(NOW, 'series:create', { name: `Merged: ${isMerged}` });
    await read('Heights', ...FIRST);
    const runId = isMerged ? await join() : null;
    await read('Heights', ...SECOND);
    await meanwhile();
    await read('Grange', ...SEQUEL);
    if (runId) await ask(NOW, 'identity:rollbackRun', { runId });
    states.push(listTold());
  }
  expect(states[0]).toEqual(states[1]);
});

test('the value that she has chosen for two who are one stands when a draft repeats the other, and is hers after the undo', async () => {
  standIn.reset({ answer: readSentences });
  await read('Heights', ...FIRST);
  const runId = (await absorb('Kate', 'Kitty', 'Kate')()) ?? '';
  await read('Heights', ...SECOND);
  // The shepherd is told of Kitty but lands on Kate, who stands for both; her own fear is still
  // the one shown.
  expect(rowsOf('character_profiles', { name: 'Kate' })).toMatchObject([
    { greatest_fear: 'silence', occupation: 'shepherd' },
  ]);
  const [chosen] = rowsOf('bible_facts', { asserted_value: 'silence' });
  await ask(NOW, 'bible:ratifyFact', { id: String(chosen?.id), ratified: true });
  await read('Heights', FIRST[0], SECOND[1].replace('feared dogs', 'feared wolves'));
  expect(rowsOf('character_profiles', { name: 'Kate' })).toMatchObject([{ greatest_fear: 'wolves' }]);
  await ask(NOW, 'identity:rollbackRun', { runId });
  expect(rowsOf('bible_facts', { asserted_value: 'silence' })).toMatchObject([{ subject_ref: 'Kate', ratified: 1 }]);
});

test('what a text tells of one of two stays told when only another part of it is revised', async () => {
  standIn.reset({ answer: readSentences });
  await read('Heights', ...FIRST);
  const runId = await merge('Kitty', 'Kate')();
  // Shepherd and nurse compete for a single occupation while the two are one. They stand in the
  // first and last chapters, with two identical chapters about Ned between them.
  const hall = [
    'Kitty worked as a shepherd.',
    'Ned feared cats.',
    'Ned feared cats.',
    'Kate worked as a nurse.',
  ] as const;
  await read('Wildfell Hall', ...hall);
  await read('Wildfell Hall', `${hall[0]} Ned worked as a clerk.`, hall[1]);
  await ask(NOW, 'identity:rollbackRun', { runId });
  expect(rowsOf('character_profiles', { name: 'Kate' })).toMatchObject([{ occupation: 'nurse' }]);
  expect(rowsOf('character_profiles', { name: 'Kitty' })).toMatchObject([{ occupation: 'shepherd' }]);
});

test.each(['Kate was called Kay.', 'Kitty was called Pim.', 'Kate was called Kay. Kitty was called Pim.'])(
  'two who are one have all that a draft calls either of them: %s',
  async (added) => {
    standIn.reset({ answer: readSentences });
    const told = 'Kate was called Kat. Kitty was called Puss.';
    await read('Heights', told);
    await merge('Kitty', 'Kate')();
    await read('Heights', `${told} ${added}`);
    // Takes the expected aliases from the text itself: the third case yields Kat, Puss, Kay and
    // Pim, all due on the surviving Kitty.
    const names = [...`${told} ${added}`.matchAll(/called (\w+)/g)].map(([, name]) => name);
    expect(decodeStrings(rowsOf('character_profiles', { name: 'Kitty' })[0]?.aliases).sort()).toEqual(names.sort());
  },
);

test('whoever is somebody new after a rename was undone has all that the draft tells of them, as without the rename', async () => {
  standIn.reset({ answer: readSentences });
  const seen = Array.from({ length: 12 }, (_, n) => `On day ${n} the old men on the wall saw Kate and nobody else.`);
  const first = `${seen.join(' ')} Kate worked as a smith. Kate loved Ned dearly. The storm brought Kate to Ned. Ned feared rain.`;
  const second = `${first} Kate feared water. The return brought Kate to Ned. The lamp belonged to Kate. Kate played the harp.`;
  const states: string[][] = [];
  for (const isRenamed of [true, false]) {
    await ask(NOW, 'series:create', { name: `Renamed: ${isRenamed}` });
    await read('Heights', first);
    // The draft says Kitty wherever it said Kate and is left unapproved, so in the first pass the
    // rename comes before its candidates are written.
    await readOnly('Heights', second.replaceAll('Kate', 'Kitty'));
    if (isRenamed) {
      const { renamed } = await ask(NOW, 'writing:renameCharacter', 'Kate', 'Kitty');
      await approve();
      await ask(NOW, 'identity:rollbackRun', { runId: renamed.runId });
    }
    // Two rounds, because settling who somebody is can leave what is told of them for the next
    // approval. Both passes do the same.
    for (const _ of ['who that is', 'what is told of them']) await approve();
    // Only lines that begin with Kate are dropped; one that names her further on is still
    // compared.
    states.push(listTold().filter((line) => !line.startsWith('Kate')));
  }
  expect(states[0]).toEqual(states[1]);
  expect(states[0]).toContain('return · Kitty,Ned');
});
