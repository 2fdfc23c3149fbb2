/*
 * Checks which events are a what-if beside the story, and which of them join it when another event
 * is deleted. Both tests pass the events with two lists of links, one between variants of a scene
 * and one between variants of a figure. The second test also reads the sentence that warns the
 * author.
 */
import { expect, test } from 'vitest';
import { who } from '../../../src/main/runs/map/movementFixtures';
import { joiningStoryLine } from '../../../src/shared/timeline/deletionWords';
import { joiningStoryWithout, whatIfsAmong } from '../../../src/shared/timeline/whatIfs';
import { anEvent } from './eventFixtures';

// “Mara 2” takes over when the original scene has Mara and the variant has “Mara 2” in her stead.
// If both stand in the original, or Mara was never there, nobody is replaced. A derived scene that
// names “Mara 2” makes her part of the book, so her later event is not overruled.
test.each([
  { who: 'in place of Mara', original: ['Mara', 'Tom'], variant: ['Mara 2', 'Tom'], isHers: true },
  { who: 'beside her', original: ['Mara', 'Mara 2'], variant: ['Mara', 'Mara 2'], isHers: false },
  { who: 'where nobody stood before', original: ['Tom'], variant: ['Mara 2', 'Tom'], isHers: false },
  { who: 'and in the book too', original: ['Mara'], variant: ['Mara 2'], inBook: ['Mara 2'], isHers: false },
])(
  'what a variant of Mara does later belongs to her way if she stands in a variant of a scene $who: $isHers',
  (story) => {
    const scene = (id: string, seqIndex: number, names: string[]) =>
      anEvent(id, { seqIndex, participants: names.map((name) => who(name)) });
    const events = [
      scene('derived:parting', 10, story.original),
      scene('variant', 10, story.variant),
      scene('derived:later', 20, ['Mara', ...(story.inBook ?? [])]),
      scene('hers', 20, ['Mara 2', 'Tom']),
    ];
    const whatIfs = whatIfsAmong(events, [['derived:parting', 'variant']], [['Mara', 'Mara 2']]);
    expect(Object.fromEntries(whatIfs)).toEqual({ variant: 'what-if', ...(story.isHers && { hers: 'overruled' }) });
  },
);

test.each([
  { deleted: 'variant', joining: '“hers”.' },
  { deleted: 'derived:parting', joining: '“variant” and “hers”.' },
  { deleted: 'hers', joining: '' },
  { deleted: 'derived:later', joining: '' },
])('before $deleted is deleted, the author is told what joins the story: $joining', ({ deleted, joining }) => {
  // Deleting the variant frees “hers”, which hung on it. Deleting the original scene lets the
  // variant take its place, and “hers” follows.
  const events = [
    anEvent('derived:parting', { participants: [who('Mara')] }),
    anEvent('variant', { participants: [who('Mara 2')] }),
    anEvent('hers', { seqIndex: 20, participants: [who('Mara 2')] }),
    anEvent('derived:later', { seqIndex: 30, participants: [who('Mara')] }),
  ];
  const line = joiningStoryLine(
    joiningStoryWithout(deleted, events, [['derived:parting', 'variant']], [['Mara', 'Mara 2']]),
  );
  // Splitting leaves a line without this phrase whole, so the rows that expect nothing also fail
  // if any other sentence is returned.
  expect(line.split('part of the story: ').at(-1)).toBe(joining);
});
