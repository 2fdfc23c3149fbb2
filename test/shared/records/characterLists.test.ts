import { expect, test } from 'vitest';
import { skillEdits, tieEdits, withSkill } from '../../../src/shared/records/characterLists';

const fencing = { name: 'Fencing', level: 'rusty' };
const sailing = { name: 'Sailing', level: '' };

test.each([
  { typed: { name: ' Fencing ', level: ' rusty ' }, addSkills: [] },
  { typed: { name: 'Fencing', level: 'expert' }, addSkills: [{ name: 'Fencing', level: 'expert' }] },
  { typed: { name: ' ', level: 'expert' }, addSkills: [] },
])('a Save sends only the skills that differ: $typed', ({ typed, addSkills }) => {
  const saved = [fencing, sailing];
  expect(skillEdits(saved, withSkill([fencing], typed))).toEqual({ addSkills, removeSkills: ['Sailing'] });
});

test('a saved tie travels with only its changed details, an emptied one as the empty text', () => {
  const tie = (to: string, details = {}) => ({ from: 'Mara', to, type: 'KNOWS', ...details });
  const saved = [tie('Tom', { since: '1871', dynamic: 'warm' }), tie('Ada', { since: 'school' }), tie('Ivo')];
  const staged = [tie('Tom', { since: '1871', dynamic: '' }), tie('Ivo', { reason: '' }), tie('Una', { since: 'May' })];
  expect(tieEdits(saved, staged)).toEqual({
    addTies: [tie('Una', { since: 'May' }), tie('Tom', { dynamic: '' })],
    removeTies: [tie('Ada')],
  });
});
