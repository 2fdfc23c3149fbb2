import { expect, test } from 'vitest';
import { getCharacterProfile } from '../../../src/main/db/queries/records/characters/characterProfiles';
import { factOf } from '../../../src/main/runs/ingestion/promotion/sources';
import { ask } from './handlerContext';
import { approveAll, book, candidates, fileWith, NOW, readingForEachTest } from './readingContext';

readingForEachTest();

/** What the author types into a finding that waits for her is in the bible as she typed it. */

const read = (file = book, options = {}) => ask(NOW, 'ingestion:runFunnel', file, options);
const edit = (id: string, patch: object) => ask(NOW, 'ingestion:updateCandidate', id, patch);

async function promoteAll() {
  await approveAll();
  return ask(NOW, 'ingestion:promote');
}

/** A book in which somebody is at work, and is said to be good at it. */
const atWork = (name: string, occupation: string) =>
  fileWith('work.md', `# Chapter 1\n\n${name} worked as a ${occupation} in town. ${'The tide went out. '.repeat(60)}`);

test('what she has typed over a value cites no passage, and gives way to nothing but what she types later', async () => {
  const drafts = [
    { says: 'pilot', typed: ['queen', 'pilot'], origin: 'revealed', quotes: ['Wren worked as a pilot in town.'] },
    { says: 'smith', typed: ['queen'], origin: 'authored', quotes: [] },
    { says: 'baker', typed: ['duchess'], origin: 'authored', quotes: [] },
  ];
  for (const { says, typed, origin, quotes } of drafts) {
    await read(atWork('Wren', says));
    const [waiting] = (await candidates()).filter(({ status }) => status === 'pending');
    for (const occupation of typed) await edit(waiting?.id ?? '', { payload: { name: 'Wren', occupation } });
    await promoteAll();
    const fact = factOf('character', 'Wren', 'occupation');
    expect([getCharacterProfile('Wren')?.occupation, fact?.assertedValue]).toEqual([typed.at(-1), typed.at(-1)]);
    expect([fact?.origin, fact?.evidence.map(({ quote }) => quote)]).toEqual([origin, quotes]);
  }
});
