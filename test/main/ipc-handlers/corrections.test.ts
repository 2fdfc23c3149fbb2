/*
 * Checks that what the author changes in a finding waiting for review survives later readings of
 * her drafts. A test writes a made-up draft, has it read, edits or approves the resulting
 * candidates, promotes them and then compares the character records or the candidates with what
 * she typed. All requests go through `ask` under the same `NOW`. State builds up within a test: a
 * later draft is read against what earlier ones left, so the order of reading, editing, approving
 * and promoting matters.
 */
import { expect, test } from 'vitest';
import { getCandidate } from '../../../src/main/db/queries/ingestion/candidates';
import {
  getCharacterProfile,
  listCharacterNames,
} from '../../../src/main/db/queries/records/characters/characterProfiles';
import { listSkillsFor } from '../../../src/main/db/queries/records/characters/characterSkills';
import { factOf } from '../../../src/main/runs/ingestion/promotion/sources';
import { ask } from './handlerContext';
import { isTriage, madeUpBook, readPassage } from './passageReader';
import { candidates, extractions, fileWith, NOW, readingForEachTest, standIn } from './readingContext';

readingForEachTest();

/** What the author types into a finding that waits for her is in the bible as she typed it. */

const read = (file: string, options = {}) => ask(NOW, 'ingestion:runFunnel', file, options);
const edit = (id: string, patch: object) => ask(NOW, 'ingestion:updateCandidate', id, patch);
/**
 * Asks for the candidates afresh on each call, so a result taken before an edit or an approval is
 * out of date after it.
 */
const waiting = async () => (await candidates()).filter(({ status }) => status === 'pending');

async function approveWaiting() {
  const ids = (await waiting()).map(({ id }) => id);
  await ask(NOW, 'ingestion:updateStatusBulk', ids, 'approved');
}

/** A draft of a book in which somebody is at work, among others. */
const atWork = (name: string, occupation: string, birds = 'gulls', change = (text: string) => text) => {
  // The pattern has no `g` flag, so just the first worker in the made-up book gets the given name
  // and trade. Swapping the birds gives a draft with a different text but the same statement about
  // the person. `change` runs last and sees both replacements.
  const text = madeUpBook({ peopleAChapter: 1 }).replace(/\w+ worked as a \w+/, `${name} worked as a ${occupation}`);
  return fileWith('work.md', change(text.replaceAll('gulls', birds)));
};

// In each case the character must end up as Rosalind. With title Rosalind and name Ros the changed
// title wins, with title Ros and name Rosalind the changed name wins, and where both differ from
// the text the name beats "The pilot".
test.each([
  { title: 'Rosalind', name: 'Ros' },
  { title: 'Ros', name: 'Rosalind' },
  { title: 'The pilot', name: 'Rosalind' },
])(
  'whoever she calls $title and $name in the review has that name, whatever the text goes on calling them',
  async (hers) => {
    standIn.reset({
      answer(question) {
        const { json } = readPassage(question) as { json: { items: object[] } };
        // Triage questions and passages without "Ros worked" get the usual answer. Just the
        // passage about Ros gains a skill, filed under the name in the text, so the test can see
        // whether it reaches Rosalind.
        if (isTriage(question) || !question.user.includes('Ros worked')) return { json };
        const fields = [{ field: 'level', origin: 'revealed', confidence: 'high', quote: 'worked as a pilot' }];
        const payload = { character: 'Ros', skill: 'steering', level: 'fair' };
        return {
          json: { ...json, items: [...json.items, { candidate_type: 'skill', title: 'Steering', payload, fields }] },
        };
      },
    });
    await read(atWork('Ros', 'pilot'));
    const ros = (await candidates()).find(({ title }) => title === 'Ros')?.id ?? '';
    // The stored payload is spread first so that the edit changes the name and keeps the other
    // fields.
    const payload = { ...getCandidate(ros)?.payload, name: hers.name };
    await edit(ros, { title: hers.title, payload, qualityGrade: 'low' });
    await approveWaiting();
    const file = atWork('Ros', 'pilot', 'terns');
    await read(file);
    expect(await waiting()).toEqual([]);
    expect(getCandidate(ros)).toMatchObject({ status: 'approved', title: hers.title, qualityGrade: 'low' });
    expect(await ask(NOW, 'ingestion:promote')).toMatchObject({ declined: [], errors: [] });
    // Both Ros and Rosalind begin with these letters, so a second character made from the text's
    // name would show up here.
    const called = listCharacterNames().filter((name) => name.startsWith('Ros'));
    expect([called, listSkillsFor('Rosalind').length]).toEqual([['Rosalind'], 1]);

    // The forced reading goes over the same file once more and must leave nothing new to review.
    // After the reset, an unforced reading of it must put no extraction question at all.
    await read(file, { force: true });
    expect(await waiting()).toEqual([]);
    standIn.reset();
    await read(file);
    expect(extractions()).toEqual([]);
  },
);

test('what she has typed over a value cites no passage, and gives way to nothing but what she types later', async () => {
  // The three drafts run against the same records. In the first, her last word is "pilot", which
  // the text says too, so the fact stays `revealed` with its quote. In the second, "queen" differs
  // from "smith", so the fact is `authored` and has no quote. In the third, "duchess" must replace
  // her own earlier "queen".
  const drafts = [
    { says: 'pilot', typed: ['queen', 'pilot'], origin: 'revealed', quotes: ['Wren worked as a pilot in town.'] },
    { says: 'smith', typed: ['queen'], origin: 'authored', quotes: [] },
    { says: 'baker', typed: ['duchess'], origin: 'authored', quotes: [] },
  ];
  for (const { says, typed, origin, quotes } of drafts) {
    await read(atWork('Wren', says));
    const wren = (await waiting()).find(({ title }) => title === 'Wren')?.id ?? '';
    for (const occupation of typed) await edit(wren, { payload: { name: 'Wren', occupation } });
    await approveWaiting();
    await ask(NOW, 'ingestion:promote');
    const fact = factOf('character', 'Wren', 'occupation');
    expect([getCharacterProfile('Wren')?.occupation, fact?.assertedValue]).toEqual([typed.at(-1), typed.at(-1)]);
    expect([fact?.origin, fact?.evidence.map(({ quote }) => quote)]).toEqual([origin, quotes]);
  }
});

test('what she has typed into a finding stays in it when an earlier draft with more of the same comes back', async () => {
  const work = /\w+ worked as a \w+/g;
  const longer = madeUpBook({ peopleAChapter: 1 }).replace(work, 'Wren worked as a pilot');
  // The greedy `(.*)` with the `s` flag runs to the last match, so just the final mention of
  // Wren's work is taken out. The second draft thus has one mention fewer than the first, and
  // going back to the first brings "more of the same".
  const shorter = longer.replace(/(.*)Wren worked as a pilot/s, '$1Nobody worked');
  const [first, second] = [fileWith('first.md', longer), fileWith('second.md', shorter)];
  await read(first);
  await read(second);
  const [wren] = await waiting();
  await edit(wren?.id ?? '', { payload: { name: 'Wren', occupation: 'queen' } });
  await read(first);
  const payloads = (await waiting()).map(({ id }) => getCandidate(id)?.payload);
  expect(payloads).toEqual([{ name: 'Wren', occupation: 'queen' }]);
});

test('once she has renamed somebody as her draft does, nothing that she has approved before waits for a promotion', async () => {
  // Her name also replaces "She walked", so the two drafts differ in more than the sentence about
  // the work.
  const draft = (name: string) =>
    atWork(name, 'pilot', 'gulls', (text) => text.replaceAll('She walked', `${name} walked`));
  await read(draft('Wren'));
  await approveWaiting();
  await ask(NOW, 'ingestion:promote');
  // Ruth is read while the records still say Wren, and the rename comes afterwards. Neither the
  // approved findings about Wren nor those just read about Ruth may be left over.
  await read(draft('Ruth'));
  await ask(NOW, 'writing:renameCharacter', 'Wren', 'Ruth');
  const { awaitingPromotion, counts } = await ask(NOW, 'ingestion:listCandidates');
  expect([awaitingPromotion, counts.pending ?? 0]).toEqual([0, 0]);
});
