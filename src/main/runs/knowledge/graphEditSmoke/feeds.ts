import { SUBJECT_OF_NODE_TYPE } from '../../../../shared/disclosure/graphPlacement';
import { characterNodeId } from '../../../../shared/knowledge/graphIds';
import type { EdgeKind, EdgeKindTally, WholeGraph } from '../../../../shared/types/knowledge/graphView';
import { upsertLocationContainment } from '../../../db/queries/records/locationContainments';
import { upsertPropProfile } from '../../../db/queries/records/propProfiles';
import type { GraphClient } from '../../../services/graph/GraphClient';
import { connect } from '../../../services/map/places/traversalGraph';
import { createLocation } from '../../../services/records/locationGraph';
import type { Expectations } from '../../kit/expectations';
import { at, plantPlace, plantScene, who } from '../../map/movementFixtures';
import { MARY } from './ties';

const STREET = 'Tallow Street';
const FEEDS = [
  ...['CHARACTER_REL', 'PLACE_RELATION', 'CONTAINS', 'HAS_SUBLOCATION', 'HAS_ESCALATION', 'PROP_OWNER'],
  ...['PROP_HOLDER', 'PROP_ASSOCIATED', 'PROP_AT_LOCATION', 'WARDROBE', 'CO_PRESENT_AT', 'CONNECTS_TO'],
];

export async function plantFeeds(graph: GraphClient): Promise<void> {
  upsertLocationContainment({ childRef: STREET, parentRef: 'Marylebone', status: 'within' });
  for (const name of [STREET, 'Marylebone']) await createLocation(graph, { name });
  upsertPropProfile({ name: 'The Agra Treasure', propType: 'treasure', owner: MARY });
  upsertPropProfile({ name: 'The Missing Deed', propType: 'document', owner: 'Nobody Of That Name' });
  upsertPropProfile({ name: 'Ulster Coat', propType: 'garment / overcoat', owner: MARY });
  for (const seqIndex of [1, 2]) plantScene(seqIndex, [who(MARY), at(STREET)]);
  for (const name of ['Smoking Room', 'Dining Saloon', STREET]) plantPlace(name, [], 'interior', 'manual');
  connect({ subjectKind: 'location', refA: 'Smoking Room', refB: 'Dining Saloon', connectionKind: 'door' });
  connect({ subjectKind: 'location', refA: STREET, refB: 'Smoking Room', connectionKind: 'stair' });
  connect({ subjectKind: 'location', refA: 'Smoking Room', refB: 'A Room In No Store' });
}

const figuresOf = ({ rows, drawn, dangling, deduped }: EdgeKindTally): number[] => [rows, drawn, dangling, deduped];

export function printRegistry({ kinds }: WholeGraph, width: number): void {
  console.log('  edge-kind registry (rows / drawn / dangling / deduped):');
  for (const kind of kinds) {
    const figures = figuresOf(kind).map((figure) => String(figure).padStart(width));
    console.log(`    ${kind.id.padEnd(16)} ${figures.join(' /')}   ${kind.store}`);
  }
}

/** The feeds with rows that are neither drawn, dangling nor deduplicated. */
export const listUnaccounted = ({ kinds }: WholeGraph): EdgeKindTally[] =>
  kinds.filter(({ rows, drawn, dangling, deduped }) => drawn + dangling + deduped !== rows);

export function checkFeeds({ ok, equal }: Expectations, view: WholeGraph): void {
  const listed = view.kinds.map(({ id }) => id);
  const tallyOf = (kind: EdgeKind) =>
    view.kinds
      .filter(({ id }) => id === kind)
      .flatMap(figuresOf)
      .join('/');
  const edgesOf = (feed: EdgeKind) => view.edges.filter(({ kind }) => kind === feed);
  const countNodes = (nodeId: string) => view.nodes.filter(({ id }) => id === nodeId).length;

  ok(
    '8  ★ every emitted edge names a feed that resolves to a registry entry',
    view.edges.length > 0 && view.edges.every(({ kind }) => listed.includes(kind)),
    listed,
  );
  equal(
    '8b ★★ C2 — A ZERO-ROW FEED IS STILL LISTED, so an empty view can say WHY it is empty. HAS_SUBLOCATION reads a column filled on 0 rows tree-wide and must survive the tally',
    tallyOf('HAS_SUBLOCATION'),
    '0/0/0/0',
  );
  equal(
    '8c ★ the law of the shape holds for EVERY feed: drawn + dangling + deduped === rows',
    listUnaccounted(view),
    [],
  );
  equal(
    '8d ★★ THE MISAIM, ASSERTED: a location_containments row lands under CONTAINS and NEVER under HAS_SUBLOCATION — the store the graph had never opened, beside the empty column it did read',
    [tallyOf('CONTAINS'), edgesOf('CONTAINS')[0]?.source],
    ['1/1/0/0', `Location:${STREET}`],
  );
  equal(
    '10  ★★ every feed in the closed set is LISTED exactly once — a kind in the type but not the registry cannot be selected, and C2 cannot report a zero it never counted',
    listed.toSorted(),
    FEEDS.toSorted(),
  );
  equal(
    '10b ★★ a GARMENT prop draws under Wardrobe AND keeps its ownership tie, and the Wardrobe edge carries the prop_type text the rule matched on (C4 — it maps, it never rewrites)',
    {
      tallies: [tallyOf('PROP_OWNER'), tallyOf('WARDROBE')],
      isOwned: edgesOf('PROP_OWNER').some(({ target }) => target === 'Prop:Ulster Coat'),
      worn: edgesOf('WARDROBE').map(({ source, target, metadata }) => [source, target, metadata.propType]),
    },
    {
      tallies: ['3/2/1/0', '1/1/0/0'],
      isOwned: true,
      worn: [[characterNodeId(MARY), 'Prop:Ulster Coat', 'garment / overcoat']],
    },
  );
  equal(
    '11  ★★ CO_PRESENT_AT counts RAW pairings, so a repeated co-presence shows up as `deduped` rather than disappearing — the repetition is the signal Phase 45 will weight',
    [tallyOf('CO_PRESENT_AT'), edgesOf('CO_PRESENT_AT')[0]?.metadata.events],
    ['2/1/0/1', 2],
  );
  equal(
    '11b ★★ a prop whose owner names NOBODY in the bible mints no node — and its row lands in `dangling`, never in the bin',
    {
      props: view.nodes.flatMap(({ id, type }) => (type === 'Prop' ? id : [])).sort(),
      dangling: view.danglingEdges.flatMap(({ kind, target }) => (kind === 'PROP_OWNER' ? target : [])),
    },
    { props: ['Prop:The Agra Treasure', 'Prop:Ulster Coat'], dangling: ['Prop:The Missing Deed'] },
  );
  equal(
    '12  ★★ C3 — `Prop` is DECLARED into the as-of subject map, so a prop node is placed in the told order rather than falling through the undefined branch as a child of nothing',
    SUBJECT_OF_NODE_TYPE.Prop,
    'prop',
  );
  equal(
    '13a ★★ the feed is REGISTERED and NAMES ITS STORE — C2 owes an author told a view is empty the name of the thing that is empty, not just the fact of it',
    view.kinds.find(({ id }) => id === 'CONNECTS_TO')?.store,
    'traversal_edges',
  );
  equal(
    '13b ★★ ONE STORED ROW IS ONE EDGE. The pair is UNDIRECTED (Olwyn: *"the author can use words to fill in any additional constraints they choose"*), so emitting an arc each way would both break the law of the shape and invent a direction nobody wrote',
    tallyOf('CONNECTS_TO'),
    '3/2/1/0',
  );
  const rooms = ['Smoking Room', 'Dining Saloon', 'A Room In No Store'].map((name) => countNodes(`Location:${name}`));
  equal(
    '13c ★★ a room is MINTED AT ITS TIE — a map_places row with no location_profiles row becomes a node because a passage names it, and NEVER because it merely exists (43-02, C6)',
    rooms,
    [1, 1, 0],
  );
  equal(
    '13d ★★ a place present in BOTH location_profiles AND map_places appears exactly ONCE — the mint widens the node set without duplicating it',
    countNodes(`Location:${STREET}`),
    1,
  );
  const stair = edgesOf('CONNECTS_TO').find(({ source, target }) => [source, target].includes(`Location:${STREET}`));
  equal(
    "13e ★ the author's own word travels with the edge as its relType, and the feed id stays closed — one kind carries MANY relTypes (the 43-01 contract, unchanged by a twelfth feed)",
    stair?.relType,
    'STAIR',
  );
}
