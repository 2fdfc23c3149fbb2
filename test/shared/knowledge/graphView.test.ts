import { expect, test } from 'vitest';
import { weighCharacters } from '../../../src/shared/knowledge/characterWeight';
import { rollUpLine } from '../../../src/shared/knowledge/rollUpLine';
import {
  degreeSpring,
  freePositions,
  groupedPositions,
  rerunWarning,
} from '../../../src/shared/knowledge/view/graphArrangements';
import { buildElements } from '../../../src/shared/knowledge/view/graphElements';
import { emptyFeedReport, filterElements, type GraphFilters } from '../../../src/shared/knowledge/view/graphFilters';
import {
  edgeAt,
  edgeCurve,
  nodeAt,
  nodeRadius,
  nodesToName,
  pointOnCurve,
} from '../../../src/shared/knowledge/view/graphGeometry';
import { buildScene } from '../../../src/shared/knowledge/view/graphScene';
import { structureReport, structureSentence } from '../../../src/shared/knowledge/view/graphStructure';
import { EDGE_KINDS } from '../../../src/shared/types/knowledge/graphView';
import { edge, node } from './graphFixture';

const [MARA, OLDER, OREN, WEIR, LAMP] = [
  'Character:Mara',
  'Character:Mara (older)',
  'Character:Oren',
  'Location:Weir',
  'Prop:Lamp',
] as const;
const groupOf = (...refs: string[]) => ({
  key: refs[0] ?? '',
  title: '',
  members: refs.map((ref) => ({ ref, display: ref, label: '', missing: false })),
});

test.each<{ filters: Partial<GraphFilters>; nodes: string; edges: string }>([
  { filters: { kinds: ['CO_PRESENT_AT'] }, nodes: 'Mara,Mara (older),Oren,Weir,Lamp', edges: 'AT' },
  { filters: { kinds: ['CO_PRESENT_AT'], connection: 'connected' }, nodes: 'Oren,Weir', edges: 'AT' },
  { filters: { connection: 'unconnected' }, nodes: 'Lamp', edges: '' },
  { filters: { reality: { Mara: 'Mara' } }, nodes: 'Mara,Oren,Weir,Lamp', edges: 'LOVES,AT' },
  {
    filters: { unmet: [WEIR, edge(MARA, OREN, 'LOVES').id], reality: { Mara: 'Mara' } },
    nodes: 'Mara,Oren,Lamp',
    edges: '',
  },
  // Only the feed decides whether a node is connected.
  { filters: { unmet: [OREN], connection: 'connected' }, nodes: 'Mara,Mara (older),Weir', edges: '' },
])('filters compose: $filters', ({ filters, nodes, edges }) => {
  const graph = {
    nodes: [MARA, OLDER, OREN, WEIR, LAMP].map((id) => node(id)),
    edges: [edge(MARA, OREN, 'LOVES'), edge(OLDER, OREN, 'HATES'), edge(OREN, WEIR, 'AT', 'CO_PRESENT_AT')],
  };
  const rollUp = { figures: [groupOf('Mara', 'Mara (older)')], places: [] };
  const none = { kinds: null, connection: 'all', rollUp, reality: {}, unmet: [] } as const;
  const shown = filterElements(buildElements(graph, new Set()), { ...none, ...filters });
  expect([shown.nodes.map(({ name }) => name).join(), shown.edges.map(({ relType }) => relType).join()]).toEqual([
    nodes,
    edges,
  ]);
});

test.each([
  { ids: [], sentence: null },
  { ids: [MARA, OREN], sentence: 'Every node on screen is connected to the rest — one group of 2.' },
  { ids: [MARA], sentence: '1 of 1 nodes are drawn with no relationship — all of them characters. one group of 1.' },
  {
    ids: [LAMP, WEIR, MARA, OREN],
    sentence:
      '2 of 4 nodes are drawn with no relationship — 1 of them locations. 3 separate groups, the largest holding 2.',
  },
])('the structure of $ids', ({ ids, sentence }) => {
  const nodes = ids.map((id) => node(id));
  expect(structureSentence(structureReport(nodes, [edge(MARA, OREN)]))).toBe(sentence);
});

test.each([
  { counts: { rows: 0 }, reasons: ['nothing has been written to character_relationships yet'] },
  { counts: { rows: 1 }, reasons: ['character_relationships holds 1 row, but none of them produced a drawable edge'] },
  { counts: { rows: 2, dangling: 2 }, reasons: [expect.stringContaining('all 2 reference a Character/Character')] },
  { counts: { rows: 2, drawn: 1 }, reasons: [] },
])('why a feed is empty: $counts', ({ counts, reasons }) => {
  const tally = EDGE_KINDS.map((kind) => ({ ...kind, drawn: 0, dangling: 0, deduped: 0, ...counts }));
  expect(emptyFeedReport(tally, ['CHARACTER_REL']).map(({ reason }) => reason)).toEqual(reasons);
});

test('blocks stand by size, wrap after the one that passes the edge, and order their members', () => {
  const props = Array.from({ length: 700 }, (_, at) => node(`Prop:${at}`));
  const people = ['Carl', 'bell', 'Anna'].map((name) => node(`Character:${name}`));
  const placed = (order: 'alpha' | 'degree') => {
    const positions = groupedPositions([...people, ...props], new Map([['Character:Carl', 3]]), order);
    return people.map(({ id }) => positions.get(id));
  };
  const y = 21 * 46 + 140;
  expect(placed('alpha')).toEqual([92, 46, 0].map((x) => ({ x, y })));
  expect(placed('degree')).toEqual([0, 92, 46].map((x) => ({ x, y })));
});

test('a newcomer to a block never lands on the node that holds its place', () => {
  const saved = new Map([[OREN, { x: 0, y: 0 }]]);
  const fresh = freePositions(groupedPositions([node(MARA), node(OREN)], new Map(), 'alpha'), saved);
  expect([...fresh]).toEqual([[MARA, { x: 0, y: 46 }]]);
});

test('busier nodes push harder and keep longer edges', () => {
  const { nodeRepulsion, idealEdgeLength } = degreeSpring([0, 4, 16, Number.NaN]);
  expect([0, 4, 16].map(nodeRepulsion)).toEqual([2048, 2048 * 1.75, 5120]);
  expect([idealEdgeLength(0, 0), idealEdgeLength(1, 16)]).toEqual([32, 80]);
});

test('the question before a re-run and the line of the realities count in words', () => {
  expect(rerunWarning('grouped-az', 1)).toBe(
    'Re-run Grouped A–Z? This discards 1 node you placed by hand and cannot be undone.',
  );
  const none = { figures: [], scenes: [], places: [], props: [] };
  expect(rollUpLine(none)).toBe('No figure has a second variant · no scene has a second reality');
  expect(
    rollUpLine({ ...none, figures: [groupOf('a', 'b')], scenes: [groupOf('a', 'b'), groupOf('c', 'd', 'e')] }),
  ).toBe('1 figure in 2 variants · 2 scenes in 5 realities');
});

test('each of several ties between one pair can be clicked, and a node keeps a size that can be seen', () => {
  const edges = [edge(MARA, OREN, 'LOVES'), edge(OREN, MARA, 'HATES'), edge(MARA, OREN), edge(MARA, MARA)];
  const positions = new Map([MARA, OREN].map((id, at) => [id, { x: at * 100, y: 0 }]));
  const elements = buildElements({ nodes: [node(MARA), node(OREN)], edges }, new Set());
  const scene = buildScene(elements, positions, { highlight: null, pickedId: null, readings: new Map() });
  const viewport = { zoom: 2, pan: { x: 50, y: 100 }, width: 400, height: 300, textScale: 1 };

  const clicked = scene.edges.map((drawn) => edgeAt(scene, pointOnCurve(edgeCurve(drawn, viewport), 0.5), viewport));
  expect(clicked.map((hit) => hit?.edge)).toEqual(edges);
  expect(edgeAt(scene, { x: 150, y: 200 }, viewport)).toBeNull();
  expect([260, 290].map((x) => nodeAt(scene, { x, y: 100 }, viewport)?.node.id)).toEqual([OREN, undefined]);
  const widthAt = (zoom: number) => scene.nodes[0] && 2 * nodeRadius(scene.nodes[0], { ...viewport, zoom });
  expect([0.1, 1, 4].map(widthAt)).toEqual([3, 22, 28]);
});

test.each([
  { characters: 15, places: 25, named: 40 },
  { characters: 15, places: 26, named: 15 },
  { characters: 41, places: 0, named: 0 },
  { characters: 15, places: 200, named: 0 },
  { characters: 15, places: 65, lit: 20, named: 35 },
  { characters: 39, places: 41, lit: 20, named: 20 },
  { characters: 15, places: 200, lit: 20, named: 20 },
])('of $characters characters and $places places in view, $lit of them lit, $named are named', (view) => {
  const { characters, places, lit, named } = view;
  const some = (type: string, length: number) => Array.from({ length }, (_, at) => node(`${type}:${at}`));
  const nodes = [...some('Character', characters), ...some('Location', places)];
  const positions = new Map(nodes.map(({ id }, x) => [id, { x, y: 0 }]));
  const litPlaces = nodes.filter(({ type }) => type === 'Location').slice(0, lit);
  const highlight = lit ? { highlighted: new Set<string>(), lit: new Set(litPlaces.map(({ id }) => id)) } : null;
  const marks = { highlight, pickedId: null, readings: new Map() };
  const scene = buildScene(buildElements({ nodes, edges: [] }, new Set()), positions, marks);
  const viewport = { zoom: 1, pan: { x: 0, y: 0 }, width: 400, height: 300, textScale: 1 };
  const shown = nodesToName(scene, viewport).named;
  expect([shown.length, shown.filter(({ node }) => highlight?.lit.has(node.id)).length]).toEqual([named, lit ?? 0]);
});

test('a character has the name that the reader knows, and nobody else does', () => {
  const nodes = [node('Character:Crane'), node('Location:Crane')];
  const positions = new Map(nodes.map(({ id }) => [id, { x: 0, y: 0 }]));
  const knownNames = new Map(nodes.map(({ label }) => [label, 'Hollis']));
  const marks = { highlight: null, pickedId: null, readings: new Map(), knownNames };
  const scene = buildScene(buildElements({ nodes, edges: [] }, new Set()), positions, marks);
  expect(scene.nodes.map(({ label }) => label)).toEqual(['Hollis', nodes[1]?.label]);
});

test('a ranking still shows in the closest view', () => {
  const nodes = ['protagonist', 'minor'].map((rawRole) =>
    node(`Character:${rawRole}`, { weightInputs: { rawRole, mentions: 0 } }),
  );
  const positions = new Map(nodes.map(({ id }) => [id, { x: 0, y: 0 }]));
  const marks = { highlight: null, pickedId: null, readings: weighCharacters(nodes, 'role') };
  const scene = buildScene(buildElements({ nodes, edges: [] }, new Set()), positions, marks);
  const viewport = { zoom: 4, pan: { x: 0, y: 0 }, width: 400, height: 300, textScale: 1 };
  expect(scene.nodes.map((drawn) => 2 * nodeRadius(drawn, viewport))).toEqual([28, 17.5]);
});
