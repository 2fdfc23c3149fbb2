import { expect, test } from 'vitest';
import { wayBackOf } from '../../../src/shared/timeline/deletionWords';

const UNTOUCHED = { anchorSetBy: null, duration: null, uncertain: false, revealChapter: null, participants: [] };
const KEY = { entityKind: 'item' as const, entityRef: 'Key', role: null };

test.each([
  { id: 'authored:1', links: 0, says: 'You can undo this until you leave the page.' },
  { id: 'authored:1', links: 1, says: 'This cannot be undone.' },
  { id: 'derived:scene:1', links: 0, says: 'Only the next Re-derive brings it back.' },
  {
    id: 'derived:sceneprofile:dawn',
    links: 0,
    says: 'Only the next Re-derive brings it back. A scene that no text tells any more stays away.',
  },
  {
    id: 'derived:scene:1',
    links: 1,
    given: { anchorSetBy: 'author' as const, revealChapter: 2, participants: [KEY] },
    says: 'Only the next Re-derive brings it back, without the variant links, the date, the reveal chapter and the props that you gave it.',
  },
])('before $id is deleted: $says', ({ id, links, given, says }) => {
  expect(wayBackOf({ id, ...UNTOUCHED, ...given }, links)).toBe(says);
});
