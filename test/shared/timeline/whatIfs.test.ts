import { expect, test } from 'vitest';
import { who } from '../../../src/main/runs/map/movementFixtures';
import { whatIfsAmong } from '../../../src/shared/timeline/whatIfs';
import { anEvent } from './eventFixtures';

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
