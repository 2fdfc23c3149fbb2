import { expect, test } from 'vitest';
import { item, who } from '../../../src/main/runs/map/movementFixtures';
import { auditBadge } from '../../../src/shared/audits/auditFetchState';
import { canMarkNamedOnly, findingEnds } from '../../../src/shared/audits/findingEnds';
import { anEvent } from '../timeline/eventFixtures';

const between = (fromEventId: string, toEventId: string) => ({ entityRef: 'Ann', fromEventId, toEventId });

test('an end bears the scene number that was judged, else its place on the timeline', () => {
  const events = [anEvent('derived:a', { title: 'Inn' }), anEvent('mine', { seqIndex: 20 })];
  expect(
    findingEnds({ ...between('derived:a', 'mine'), judgement: { fromScene: 7, toScene: 0 } }, events),
  ).toMatchObject([
    { scene: 7, title: 'Inn', action: 'place-here' },
    { scene: 2, title: 'mine', action: 'edit', seqIndex: 20 },
  ]);
  expect(findingEnds(between('mine', 'gone'), events)[1]).toMatchObject({ scene: null, action: 'missing' });
});

test.each([
  ['derived:sceneprofile:a', who('Ann', null), true],
  ['derived:sceneprofile:a', who('Ann', 'mentioned'), false],
  ['derived:sceneprofile:a', item('Ann'), false],
  ['derived:scene:a', who('Ann'), false],
  ['mine', who('Ann'), false],
])('only a character present in a scene profile can be ruled only named: %s %o', (id, participant, can) => {
  const events = [anEvent(id, { participants: [participant] })];
  expect(canMarkNamedOnly(findingEnds(between(id, id), events)[0], events, 'Ann')).toBe(can);
});

test('the badge counts what was checked, and says when something could not be', () => {
  const ready = { findings: 2, state: 'ready' } as const;
  expect(auditBadge([ready, { findings: 5, state: 'loading' }])).toEqual({ count: 2, incomplete: false });
  expect(auditBadge([ready, { findings: null, state: 'failed' }])).toEqual({ count: 2, incomplete: true });
});
