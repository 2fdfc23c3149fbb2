import { expect, test } from 'vitest';
import { withheldNote } from '../../../src/shared/map/drawing/globeMarkers';
import { readCoordinates } from '../../../src/shared/map/places/placeWords';
import { toggleRef } from '../../../src/shared/map/places/refBatch';
import { attentionGroups } from '../../../src/shared/map/worklists/attentionGroups';
import { type AuditSection, auditColumnHeadline } from '../../../src/shared/map/worklists/mapAudit';
import { unplacedBoxContents, unplacedBoxSentence } from '../../../src/shared/map/worklists/unplacedBox';
import type { AttentionPlace } from '../../../src/shared/types/map/frameMovement';
import type { UnplacedMover } from '../../../src/shared/types/map/movement';

const ROWS = [...'abcd'].map((ref) => ({ ref, eventCount: 1, linkedTo: ref === 'b' ? 'Weir' : null }));

test.each([
  { click: 'on a connected row', before: 'a', index: 1, shift: false, after: 'a', anchor: 0 },
  { click: 'with Shift, over a connected row', before: 'a', index: 3, shift: true, after: 'acd', anchor: 3 },
  { click: 'with Shift on a ticked row', before: 'acd', index: 2, shift: true, after: 'd', anchor: 2 },
])('a click $click', ({ before, index, shift, after, anchor }) => {
  expect(toggleRef(new Set(before), ROWS, index, shift, 0)).toEqual({ selected: new Set(after), anchorIndex: anchor });
});

test.each([
  [' -12 ', '180', { lat: -12, lon: 180 }],
  ['', '0', { refusal: 'Enter both a latitude and a longitude as numbers.' }],
  ['0', '180.5', { refusal: 'Longitude must be between −180 and 180 (got 180.5). East is positive.' }],
])('the coordinates "%s" and "%s"', (lat, lon, read) => {
  expect(readCoordinates(lat, lon)).toEqual(read);
});

test.each<[(number | Exclude<AuditSection['state'], 'ready'>)[], string]>([
  [[0, 2, 'loading', 'failed'], '2 findings in 2 of 4 · 1 still checking · 1 could not be checked'],
  [[0, 0], 'Nothing to fix in 2 of 2'],
  [['failed'], '1 could not be checked'],
  [[0, 'unjudged'], 'Nothing to fix in 1 of 2 · 1 could not be judged'],
])('the headline over the audits %j', (states, headline) => {
  const sections = states.map<AuditSection>((state) => ({
    id: '',
    label: '',
    ...(typeof state === 'number' ? { state: 'ready', findings: state } : { state, findings: null }),
  }));
  expect(auditColumnHeadline(sections)).toBe(headline);
});

test.each([
  [3, 3, '3 markers · names'],
  [1, 3, '1 marker for 3 places · 2 share a coordinate with another · names'],
  [1, 0, 'No places are on the globe yet.'],
])('%i markers for %i places', (markers, places, words) => {
  expect(withheldNote(markers, places)).toContain(words);
});

test('the box holds the pinned place first, and a stranded mover once and last', () => {
  const places = ['Ash', 'Birch', 'Cedar'].map((name) => ({ id: name, name, lat: null, lon: null }));
  const unplaced = ['a ditch', 'a barn'].map<UnplacedMover>((settingRef, seqIndex) => ({
    eventId: settingRef,
    seqIndex,
    entityKind: 'character',
    entityRef: 'Ada',
    settingRef,
    reason: 'no-place-row',
  }));
  const box = unplacedBoxContents({
    places,
    unplaced,
    demandByPlaceId: new Map([['Birch', 9]]),
    pinnedPlaceId: 'Cedar',
  });
  expect(box.dots).toMatchObject([{ label: 'Cedar' }, { label: 'Birch' }, { label: 'Ash' }, { settingRef: 'a ditch' }]);
  expect(unplacedBoxSentence(box, 3)).toMatch(
    /^3 places are not .* place it\. 1 character is stranded .* so it cannot/,
  );
  expect(unplacedBoxSentence(unplacedBoxContents({ places: [], unplaced }), 0)).toContain('nobody can be drawn');
  const nowhere = unplaced.map((mover) => ({ ...mover, reason: 'no-location' as const }));
  expect(unplacedBoxSentence(unplacedBoxContents({ places: [], unplaced: nowhere }), 3)).toContain('2 appearances');
});

test.each([
  ['story', ['Hold Bilge', 'Galley', 'Attic Loft']],
  ['name', ['Bilge Hold', 'Galley', 'Attic Loft']],
  ['characters', ['Bilge Hold', 'Galley', 'Attic Loft']],
] as const)('places needing attention by %s', (sort, groups) => {
  const row = (placeName: string, firstSeq: number | null, chapter = '', movers = 0): AttentionPlace => ({
    placeId: placeName,
    placeName,
    reason: '',
    firstSeq,
    sceneCount: 1,
    chapter: chapter ? { id: chapter, title: chapter } : null,
    movers: Array(movers).fill({ entityKind: 'character', entityRef: 'Ada', scenes: [] }),
  });
  const rows = [
    row('Loft', null),
    row('Attic', null),
    row('Galley', 9, 'II'),
    row('Bilge', 2, 'I', 2),
    row('Hold', 1, 'I'),
  ];
  expect(attentionGroups(rows, sort).map((group) => group.rows.map((one) => one.placeName).join(' '))).toEqual(groups);
});
