import { expect, test } from 'vitest';
import { matchesQuery } from '../../../../src/shared/common/listSearch';
import { timelineEventHaystack } from '../../../../src/shared/map/drawing/timelineTab';

test('a scene on the timeline is found by its title, its date and who takes part, and not by its description', () => {
  const scene = {
    title: 'The crossing',
    description: 'A storm rises.',
    timeAnchor: '1872-10-02',
    participants: [{ entityKind: 'character' as const, entityRef: 'Mara', role: 'present' }],
  };
  const finds = (query: string) => matchesQuery(timelineEventHaystack(scene), query);
  expect(['crossing', '1872', 'mara', 'storm', 'present'].filter(finds)).toEqual(['crossing', '1872', 'mara']);
});
