/*
 * Checks the rules that stand between stored events and the forms and lists an author works with.
 * Events are reduced to scene choices, linked variants are traced to one original, and figures are
 * tested for meeting themselves. An event is also turned into a form and back into a patch, which
 * must hold no more than the edit calls for.
 */
import { expect, test } from 'vitest';
import { at, who } from '../../../src/main/runs/map/movementFixtures';
import { charactersToMint, formFrom, patchOf, type ValidEventForm } from '../../../src/shared/timeline/eventForm';
import { originalOf, sceneOptionsOf } from '../../../src/shared/timeline/storyEvents';
import { figuresConvergingAt } from '../../../src/shared/timeline/timelineFilters';
import type { EventParticipant } from '../../../src/shared/types/timeline/timeline';
import { anEvent } from './eventFixtures';

// Scene c occurs at 90 and 80, and the earlier one is offered; its blank title gives way to the
// ref. Both titles Dawn get their position added, since trimming makes them equal. The placement
// is no scene and is left out.
test('each scene is offered once, in story order, under a label of its own', () => {
  const scene = (ref: string, seqIndex: number, title: string) =>
    anEvent(`derived:${seqIndex}`, { occurredKind: 'scene', occurredRef: ref, seqIndex, title });
  const placed = anEvent('mine', { occurredKind: 'placement', occurredRef: 'd', title: 'Mine' });
  const events = [
    scene('b', 72.5, ' Dawn '),
    scene('c', 90, 'Again'),
    placed,
    scene('c', 80, ' '),
    scene('a', 40, 'Dawn'),
  ];
  expect(sceneOptionsOf(events)).toEqual([
    { ref: 'a', label: 'Dawn (at 40)', seqIndex: 40 },
    { ref: 'b', label: 'Dawn (at 72.5)', seqIndex: 72.5 },
    { ref: 'c', label: 'c', seqIndex: 80 },
  ]);
});

test.each([
  { group: 'a later scene and an earlier one', ids: ['derived:a', 'derived:b'], original: 'derived:b' },
  { group: 'a variant at the position of its scene', ids: ['authored:1', 'derived:a'], original: 'derived:a' },
  { group: 'a variant of her own event', ids: ['authored:1', 'authored:2'], original: 'authored:2' },
  { group: 'the first is deleted', ids: ['authored:1', 'derived:gone'], original: 'authored:1' },
  { group: 'all are deleted', ids: ['derived:gone'], original: undefined },
])('the original of linked events is their first in story order: $group', ({ ids, original }) => {
  // Three events share position 30, so ties are tested too: a derived event goes before an
  // authored one, and between two authored ones the order of the event list decides, not the id.
  // The event derived:other is the earliest of all but is in no group, so it must never be the
  // answer.
  const positions = { 'authored:2': 30, 'authored:1': 30, 'derived:a': 30, 'derived:b': 20, 'derived:other': 10 };
  const events = Object.entries(positions).map(([id, seqIndex]) => anEvent(id, { seqIndex }));
  expect(originalOf(ids, events)?.id).toBe(original);
});

test('variants of a figure converge where they meet, and not where one of them is only named', () => {
  const members = ['Ada', 'Ada (old)'].map((ref) => ({ ref, display: ref, label: '', missing: false }));
  // Both names roll up to one figure, so their presence in the same event counts as that figure
  // meeting itself.
  const rollUp = { figures: [{ key: 'Ada', title: 'Ada', members }], scenes: [], places: [], props: [] };
  const convergingWith = (other: EventParticipant) =>
    figuresConvergingAt(anEvent('ball', { participants: [who('Ada'), other] }), rollUp);
  expect(convergingWith(who('Ada (old)'))).toEqual([{ figure: 'Ada', members: ['Ada', 'Ada (old)'] }]);
  expect(convergingWith({ ...who('Ada (old)'), role: 'mentioned' })).toEqual([]);
});

// The date and its kind travel as a pair: changing the kind alone sends the unchanged anchor
// along, and clearing sends null for both. A derived event keeps its scene whatever the form says.
test.each<{ edit: string; id?: string; typed: Partial<ValidEventForm>; sent: object }>([
  { edit: 'neither date nor scene', typed: { description: ' Rain. ' }, sent: {} },
  { edit: 'a cleared date', typed: { timeAnchor: ' ', anchorKind: '' }, sent: { timeAnchor: null, anchorKind: null } },
  {
    edit: 'only the kind of date',
    typed: { anchorKind: 'absolute_date' },
    sent: { timeAnchor: '1805-06-12', anchorKind: 'absolute_date' },
  },
  { edit: 'no scene any more', typed: { scene: '' }, sent: { scene: null } },
  { edit: 'the scene of a derived event', id: 'derived:scene:1', typed: { scene: 'quay' }, sent: {} },
])('a patch holds the date and the scene only when they were changed: $edit', ({ id = 'mine', typed, sent }) => {
  const event = anEvent(id, {
    timeAnchor: '1805-06-12',
    anchorKind: 'solved_date',
    occurredKind: 'placement',
    occurredRef: 'gone',
  });
  // These fields are sent on every save. The title is trimmed, while the description keeps its
  // outer spaces.
  const always = {
    title: 'Ball',
    description: typed.description ?? '',
    seqIndex: 0,
    duration: null,
    uncertain: false,
    participants: [],
  };
  // The strict comparison also fails on a key that is present but undefined, so an unchanged date
  // or scene has to be absent from the patch altogether.
  expect(patchOf({ ...formFrom(event), title: ' Ball ', seqIndex: 0, ...typed }, event)).toStrictEqual({
    ...always,
    ...sent,
  });
});

test('a save adds only the characters that neither the bible nor the stored event has', () => {
  // Names are compared with their case, so “ann” is new although the bible has “Ann”. “Old” is
  // spared because the stored event already names it, and the entry for the inn is no character.
  const cast = [who('Ann'), who('ann'), who('Old'), at('Inn')];
  expect(charactersToMint(cast, ['Ann'], anEvent('mine', { participants: [who('Old')] }))).toEqual(['ann']);
});
