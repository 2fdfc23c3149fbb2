import { expect, test } from 'vitest';
import { insertDocumentIfNew } from '../../../../src/main/db/queries/facts/documents';
import {
  countDismissedRefs,
  dismissRef,
  listDismissedRefs,
  restoreRef,
} from '../../../../src/main/db/queries/map/refDismissals';
import { upsertSceneProfile } from '../../../../src/main/db/queries/timeline/sceneProfiles';
import { withGraph } from '../../../../src/main/runs/kit/graph';
import { plantFrame, plantPlace, plantScene } from '../../../../src/main/runs/map/movementFixtures';
import { addEventAt } from '../../../../src/main/runs/map/placeFixtures';
import {
  linkLocationRef,
  linkLocationRefs,
  listLocationLinkCandidates,
  unlinkLocationRef,
} from '../../../../src/main/services/map/places/locationLinks';
import { assemblePlaceDuplicates } from '../../../../src/main/services/map/places/mapGraph';
import { createPlaceFromRef } from '../../../../src/main/services/map/places/placeFromRef';
import { resolveSceneContext, resolveScenePassage } from '../../../../src/main/services/map/places/scenePassages';
import { armsFor } from '../../../../src/main/services/timeline/placeDrop/arms';
import { emptySeriesForEachTest } from '../../emptySeries';

emptySeriesForEachTest();

const addEventsAt = (...settings: string[]) => {
  for (const [at, setting] of settings.entries()) addEventAt(at, setting);
};

test('the words without a place are listed by use, but for those that the author hid', () => {
  plantPlace('Port', [1, 1]);
  addEventsAt('a lane', 'the old port', 'port', 'The Old Port', 'A Dream');
  dismissRef('location', 'a dream', 'first', 'human');
  dismissRef('location', 'a dream', 'second', 'human');
  linkLocationRef('a lane', 'Port');
  expect(listLocationLinkCandidates()).toEqual([
    { ref: 'the old port', eventCount: 2, linkedTo: null, candidates: [{ name: 'Port', reason: 'contains' }] },
    { ref: 'a lane', eventCount: 1, linkedTo: 'Port', candidates: [] },
  ]);
  expect(listDismissedRefs('location')).toMatchObject([{ reason: 'second' }]);
  expect(['location', 'character'].map(countDismissedRefs)).toEqual([1, 0]);
  expect([1, 0].map(() => restoreRef('location', 'a dream').removed)).toEqual([1, 0]);
});

test('a batch links each of its words once, and counts the movers that it cleared', () => {
  plantPlace('Port', [1, 1]);
  addEventsAt('The Quay', 'the quay', 'a lane');
  expect(linkLocationRefs(['The Quay'], 'Nowhere').refused[0]?.reason).toBe('No place named "Nowhere" in this series.');
  expect(linkLocationRefs(['The Quay', 'port', 'the quay ', ''], 'Port')).toEqual({
    linked: ['The Quay'],
    refused: [{ ref: 'port', reason: 'A location cannot be linked to itself.' }],
    strandedCleared: 2,
  });
});

test('a place made from words clears its movers only once it stands somewhere', () =>
  withGraph(async (graph) => {
    plantFrame('Vale', 'region');
    addEventsAt('a cliff', 'a cave');
    const cliff = await createPlaceFromRef(graph, { ref: 'a cliff', name: 'Cliff', lat: 1, lon: 2 });
    expect(cliff).toMatchObject({ linked: ['a cliff'], strandedPredicted: 1, strandedCleared: 1 });
    const cave = await createPlaceFromRef(graph, { ref: 'a cave', name: 'Cave', frameId: 'Vale' });
    expect(cave).toMatchObject({ reason: null, place: { frameId: 'Vale' }, strandedPredicted: 1, strandedCleared: 0 });
    const itself = await createPlaceFromRef(graph, { ref: 'a hut', alsoLinkRefs: ['the hut'], name: 'The Hut' });
    expect(itself).toMatchObject({ ok: false, reason: expect.stringContaining('the setting sentence itself') });
  }));

test('two places that are linked are no duplicates any more', () => {
  for (const name of ['The Old Mill', 'old mill', 'Ford']) plantPlace(name);
  expect(assemblePlaceDuplicates().candidates).toHaveLength(1);
  linkLocationRef('The Old Mill', 'old mill');
  expect(assemblePlaceDuplicates()).toEqual({
    candidates: [],
    merged: [
      { placeName: 'The Old Mill', alsoKnownAs: ['old mill'] },
      { placeName: 'old mill', alsoKnownAs: ['The Old Mill'] },
    ],
  });
});

test('words are unlinked from a place that they reach only through another, and take nothing else along', () => {
  for (const name of ['Bay', 'Harbour']) plantPlace(name);
  addEventsAt('the quay');
  linkLocationRef('Bay', 'Harbour');
  linkLocationRef('The Quay', 'Harbour');
  expect(listLocationLinkCandidates()).toMatchObject([{ linkedTo: 'Bay' }]);
  unlinkLocationRef('the quay', 'Bay');
  expect(listLocationLinkCandidates()).toMatchObject([{ linkedTo: null }]);
  expect(assemblePlaceDuplicates().merged[0]).toEqual({ placeName: 'Bay', alsoKnownAs: ['Harbour'] });
});

test('a drop does not connect words a second time, which would make two places one', () => {
  plantPlace('Cave');
  const mover = {
    eventId: 'e',
    seqIndex: 1,
    entityKind: 'character',
    entityRef: 'Ivo',
    reason: 'no-place-row',
  } as const;
  const arms = () =>
    armsFor({ ...mover, settingRef: 'a cellar', placeCandidates: ['Port'] }, 'Port').map(({ id }) => id);
  expect(arms()).toEqual(['link-ref', 'create-scene']);
  linkLocationRef('a cellar', 'Cave');
  expect(arms()).toEqual(['create-scene']);
});

test("a scene's passage is cut by code points and marked in string positions", () => {
  const content = '🌊🌊 Garrow slept. 🐟 Garrow woke. Night fell.';
  const { id: documentId } = insertDocumentIfNew({
    title: 'Book',
    content,
    contentHash: 'book',
    byteSize: 52,
    codepointLength: 43,
  });
  const addScene = (name: string, setting: string, charStart: number, charEnd: number) =>
    upsertSceneProfile({ name, setting }, { chapterId: null, documentId, charStart, charEnd });
  addScene('Waking', 'a bunk', 17, 31);
  addScene('Later', 'A Bunk', 32, 43);
  addScene('Cut', 'a deck', 32, 44);
  plantScene(1, [], { occurredKind: 'scene', occurredRef: 'Waking' });

  expect(resolveSceneContext(' a bunk')).toMatchObject({
    sceneName: 'Waking',
    passage: '🐟 Garrow woke.',
    sceneCount: 2,
  });
  expect(resolveSceneContext('a deck')).toMatchObject({ resolved: false, documentTitle: 'Book', passage: '' });
  expect(resolveScenePassage('s1', 'Garrow')).toMatchObject({
    contextText: content,
    spanStartInContext: 19,
    spanEndInContext: 34,
    nameHits: [{ start: 22, end: 28 }],
  });
  expect(resolveScenePassage('gone', 'Garrow').unresolvedReason).toBe('This scene is no longer on the Timeline.');
});
