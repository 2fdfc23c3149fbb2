/*
 * Checks what the handlers for characters, props, locations, arcs and terms keep when writes
 * overlap, are refused or follow a deletion. Each test starts from one new series, sends its
 * writes through ask and reads the result back by the same way. savesOf and valuesOf shorten a
 * history and a set of facts to plain texts, so that a whole outcome can be compared at once.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { askFirstSeries as ask, openHandlerContext } from './handlerContext';

let close: () => Promise<void>;
beforeEach(async () => {
  ({ close } = await openHandlerContext());
  await ask('series:create', { name: 'The Salt Road' });
});
afterEach(() => close());

/**
 * Gives one text for each entry, oldest first, such as "yours: age". An entry that has an act is
 * labelled by it, any other by its source.
 */
const savesOf = async (ref: string) =>
  (await ask('history:listFor', { kind: 'character', ref })).entries.map(
    ({ act, source, changedFields }) => `${act ?? source}: ${changedFields}`,
  );

test('saves that come together are each kept, and a deleted record is none of the one made in its place', async () => {
  await ask('writing:createCharacter', { name: 'Hobb' });
  await ask('writing:createCharacter', { name: 'Mara', occupation: 'pilot' });
  // None of the three waits for another, so a save that wrote back a record read too early would
  // lose a field. The history must show them in the order sent, and the tie counts as a save of
  // Hobb although it was added from Mara.
  await Promise.all([
    ask('writing:updateCharacter', 'Hobb', { age: '50' }),
    ask('writing:updateCharacter', 'Hobb', { build: 'slight' }),
    ask('writing:addCharacterRelationship', 'Mara', 'Hobb', 'KNOWS'),
  ]);
  expect(await savesOf('Hobb')).toEqual(['yours: name,inCanon', 'yours: age', 'yours: build', 'yours: relationships']);

  // The new Mara is asked for before the deletion has been answered. Her history must begin with
  // her own creation and hold no trace of the pilot.
  await Promise.all([
    ask('writing:deleteCharacter', 'Mara'),
    ask('writing:createCharacter', { name: 'Mara', role: 'queen' }),
  ]);
  expect(await savesOf('Mara')).toEqual(['yours: name,role,inCanon']);
  const [deleted] = await ask('history:listDeleted');
  // The answer is the name that the record has after its return. The old tie to Hobb must hang on
  // that name, whatever it is, and the new Mara must have none.
  const name = await ask('history:bringBack', { kind: 'character', ref: deleted?.ref ?? '' });
  expect(await ask('writing:getCharacterRelationships', 'Hobb')).toEqual([{ from: name, to: 'Hobb', type: 'KNOWS' }]);
});

const valuesOf = async (kind: string, ref: string) =>
  (await ask('bible:assembleFacts', kind, ref)).facts.map(({ assertedValue }) => assertedValue);

// The variant "old" of Mara is named "Mara (old)", so both ways take the name that the deleted
// record had. Copying the fields gives the variant Mara's role, and so the one expected value
// "queen" fits both rows.
test.each([
  { made: 'in its editor', make: () => ask('writing:createCharacter', { name: 'Mara (old)', role: 'queen' }) },
  { made: 'as a variant', make: () => ask('writing:createCharacterVariant', 'Mara', 'old', { copyFields: true }) },
])(
  'a record made $made has none of its deleted namesake’s facts and faces, which return with that one',
  async ({ make }) => {
    const name = 'Mara (old)';
    await ask('writing:createCharacter', { name: 'Mara', role: 'queen' });
    await ask('writing:createCharacter', { name, role: 'rival', occupation: 'pilot' });
    await ask(
      'writing:updateCharacter',
      name,
      {},
      {
        addSkills: [{ name: 'knots', level: 'expert' }],
        addTies: [{ from: 'Mara', to: name, type: 'KNOWS', since: 'spring' }],
      },
    );
    await ask('writing:linkPersona', 'Mara', name);
    await ask('writing:deleteCharacter', name);
    await make();
    // Four kinds of data hang on a name: personas, the facts of the character, those of a skill
    // and those of a tie. Refs of the last two join their parts with "|", as in "Mara|Mara
    // (old)|KNOWS".
    const factsOf = (ref: string) =>
      Promise.all([
        ask('writing:listPersonas', ref),
        valuesOf('character', ref),
        valuesOf('skill', `${ref}|knots`),
        valuesOf('relationship', `Mara|${ref}|KNOWS`),
      ]);
    expect(await factsOf(name)).toEqual([[], ['queen'], [], []]);

    const [deleted] = await ask('history:listDeleted');
    const back = await ask('history:bringBack', { kind: 'character', ref: deleted?.ref ?? '' });
    expect(await factsOf(back)).toEqual([['Mara'], ['pilot', 'rival'], ['expert'], ['spring']]);
    // Mara is the other end of the tie and of the persona link, so her own facts must come through
    // the deletion and the return unchanged.
    expect(await valuesOf('character', 'Mara')).toEqual(['queen']);
  },
);

test('a canon move takes its turn among the saves, and a term gets its note too', async () => {
  await ask('writing:createCharacter', { name: 'Mara' });
  await ask('lexicon:save', 'weave', { definition: 'To lie well.' });
  // The canon move is sent between two saves and must be noted between them. Without the creation,
  // which slice(1) cuts off, the history reads age, canon, build.
  await Promise.all([
    ask('writing:updateCharacter', 'Mara', { age: '29' }),
    ask('bible:setSubjectsCanonicalBulk', { ids: ['character|Mara', 'lexicon|weave'], inCanon: false, actor: 'human' }),
    ask('writing:updateCharacter', 'Mara', { build: 'slight' }),
  ]);
  expect((await savesOf('Mara')).slice(1)).toEqual([
    'yours: age',
    'canon: inCanon,canonSetAt,canonSetBy',
    'yours: build',
  ]);
  expect((await ask('history:listFor', { kind: 'lexicon', ref: 'weave' })).entries.at(-1)?.act).toBe('canon');
});

// Each write is a function, so nothing is sent before the test has made Mara. The casts let
// malformed input past the type checker and on to the checks of the handler. A name that is only a
// space counts as missing.
test.each<[string, () => Promise<unknown>]>([
  ['A character needs a name.', () => ask('writing:createCharacter', {} as never)],
  ['An arc needs a name.', () => ask('writing:createStoryArc', { name: ' ' })],
  ['A role needs a name.', () => ask('writing:updateRole', '', 'The rival.')],
  ['A term needs a name.', () => ask('lexicon:save', ' ', {})],
  ['A draft needs a name.', () => ask('writing:saveDraft', { content: 'One.' } as never)],
  ['A skill needs a name.', () => ask('writing:updateCharacter', 'Mara', {}, { addSkills: [{ name: '', level: '' }] })],
  ['"age" must be a text', () => ask('writing:updateCharacter', 'Mara', { age: {} as never })],
  ['"tags" must be a list', () => ask('writing:createProp', { name: 'Key', tags: 7 as never })],
  ['"content" must be a text', () => ask('writing:saveDraft', { filename: 'one.md', content: 42 as never })],
])('a write is refused with: %s', async (refusal, write) => {
  await ask('writing:createCharacter', { name: 'Mara', age: '29' });
  await expect(write()).rejects.toThrow(refusal);
  // A refused write must leave nothing behind. The match also fixes the length of the list, so a
  // half-made second character would fail it.
  expect(await ask('writing:getCharacters')).toMatchObject([{ name: 'Mara', age: '29' }]);
});

test.each([
  ['characters', 'writing:createCharacter', 'writing:getCharacters'],
  ['props', 'writing:createProp', 'writing:getProps'],
] as const)('%s stand in the order of the alphabet, whatever the accents and capitals', async (_, create, list) => {
  // Plain order by character code would put "Zoé" before "eve", "Émile" after both and "Ёлка"
  // before "Анна".
  for (const name of ['Zoé', 'Émile', 'eve', 'Яна', 'Ёлка', 'Анна']) await ask(create, { name });
  const names = (await ask(list)).map(({ name }) => name);
  expect(names).toEqual(['Émile', 'eve', 'Zoé', 'Анна', 'Ёлка', 'Яна']);
});

test('rooms and points are shown in order, and two rooms of one name outlive an edit', async () => {
  const room = (name: string, description = '') => ({ name, description });
  // The two cells differ only in their description. Sorting by name puts the attic first and must
  // leave the cells in the order given, North before South.
  const cells = [room('Cell', 'North.'), room('Cell', 'South.')];
  await ask('writing:createLocation', { name: 'Keep', subLocations: [...cells, room('Attic')] });
  expect(await ask('writing:getLocations')).toMatchObject([{ subLocations: [room('Attic'), ...cells] }]);
  // The update sends the whole list, so the attic, which is not in it, goes, and the well sorts
  // behind the cells.
  await ask('writing:updateLocation', 'Keep', { subLocations: [room('Well'), ...cells] });
  expect(await ask('writing:getLocations')).toMatchObject([{ subLocations: [...cells, room('Well')] }]);

  // Both points have the same description, so only the episode number can put 4 before 9.
  const point = (episodeNumber: number) => ({ description: 'Alarm', episodeNumber });
  await ask('writing:createStoryArc', { name: 'Heist', escalationPoints: [point(9), point(4)] });
  expect(await ask('writing:getStoryArcs')).toMatchObject([{ escalationPoints: [point(4), point(9)] }]);
});

test('a book’s own characters are listed, and an update changes only the fields of its row', async () => {
  const { id: bookId } = await ask('book:ensure');
  const [ann, ben] = await Promise.all([
    ask('character:create', { bookId, name: 'Ann' }),
    ask('character:create', { bookId, name: 'Ben' }),
  ]);
  // The row is chosen by the first argument, and an id among the changes must not move it: Ann
  // keeps her own id and gets the age.
  await ask('character:update', ann.id, { id: 'another', age: '30' } as object);
  expect(await ask('character:list', bookId)).toMatchObject([{ id: ann.id, age: '30' }, ben]);
  // A book id that matches nothing gives an empty list and no error.
  expect([await ask('character:get', ben.id), await ask('character:list', 'none')]).toEqual([ben, []]);
});
