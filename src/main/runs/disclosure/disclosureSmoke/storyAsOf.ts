import { resolveTimelinePosition } from '../../../../shared/disclosure/timelinePositions';
import type { AsOfCutoff } from '../../../../shared/types/disclosure/disclosure';
import type { GraphBucket, TimelineAsOfEntry } from '../../../../shared/types/disclosure/storyAsOf';
import type { GraphNodeType } from '../../../../shared/types/knowledge/graphView';
import type { StoryEvent } from '../../../../shared/types/timeline/timeline';
import { resolveAsOf } from '../../../services/disclosure/asOf';
import { resolveGraphAsOf } from '../../../services/disclosure/graphAsOf';
import { buildTimelinePositionContext, resolveTimelineAsOf } from '../../../services/disclosure/timelineAsOf';
import { assembleTimeline } from '../../../services/timeline/timelineGraph';
import { type Recorder, sameIn } from '../../kit/selfCheck';
import { allHold, is, matches, type Verdict } from '../../kit/verdicts';
import { at, cite, plantDocument, plantEvents, plantFacts, plantScenes } from './plant';
import { reasonAgainst } from './subjectAsOf';

export const eventIdsOf = (entries: TimelineAsOfEntry[]): string => `${entries.map(({ eventId }) => eventId)}`;

export const says = (text: string | null | undefined, words: string): Verdict => [
  text?.includes(words) === true,
  `"${text}"`,
];

function plantTimeline(): void {
  plantDocument('doc-44', 'Loose Pages', 500);
  plantScenes([
    ['The Ledger Opens', 'doc-40', 100, 'ch-40a'],
    ['The Clerk Signs', 'doc-40', 700, 'ch-40b'],
    ['Unplaced Scene'],
    ['Napkin Notes', 'doc-44', 50],
  ]);
  plantEvents([
    ['tl-told', 10, 'The Ledger Opens'],
    ['tl-untold', 20, 'The Clerk Signs'],
    ['tl-authored', 30, 'The Clerk Signs', 1],
    ['tl-badreveal', 40, 'The Ledger Opens', 99],
    ['tl-noref', 50],
    ['tl-noscene', 60, 'No Such Scene'],
    ['tl-nodoc', 70, 'Unplaced Scene'],
    ['tl-crossrung', 80, 'Napkin Notes'],
  ]);
}

export function checkTimelineAsOf({ position: cutoff, label }: AsOfCutoff, recorder: Recorder): void {
  const { ok } = recorder;
  plantTimeline();
  const context = buildTimelinePositionContext('book-40');
  const { events } = assembleTimeline();
  function positionOf(id: string, changes?: Partial<StoryEvent>) {
    const event = events.find((one) => one.id === id);
    return event && resolveTimelinePosition({ ...event, ...changes }, context);
  }
  sameIn(recorder)(
    "A53. ★★★ 40-03 / AC-1 — THE AUTHOR'S REVEAL WINS OVER THE SCENE, AND THE SCENE IS STILL UNDER IT",
    [positionOf('tl-authored'), positionOf('tl-authored', { revealChapter: null }), positionOf('tl-told')],
    [
      { position: at('ch-40a', null), source: 'authored' },
      { position: at('ch-40b', 700), source: 'derived' },
      { position: at('ch-40a', 100), source: 'derived' },
    ],
  );
  const badReveal = positionOf('tl-badreveal');
  ok(
    'A54. 🔴 AN AUTHORED REVEAL NAMING A CHAPTER THAT DOES NOT EXIST REFUSES — it does NOT fall through',
    ...allHold(is(badReveal?.position, null), says(badReveal?.reason, '99')),
  );

  const { told, untold, unordered, tally } = resolveTimelineAsOf(cutoff);
  const unplaced = (id: string) => unordered.find(({ eventId }) => eventId === id);
  const onNapkin = { rung: 'document', ref: 'doc-44', offset: 50 } as const;
  ok(
    'A55. ★★★ 40-03 / AC-2 — THE SPINE PARTITIONS INTO THREE READINGS, AND THE REASON IS PASSED THROUGH',
    ...allHold(
      is([told, untold, unordered].map(eventIdsOf), [
        'tl-told,tl-authored',
        'tl-untold',
        'tl-badreveal,tl-noref,tl-noscene,tl-nodoc,tl-crossrung',
      ]),
      is([tally, events.length], [{ told: 2, untold: 1, unordered: 5 }, 8]),
      is(
        unordered.filter(({ reason }) => !reason),
        [],
      ),
      matches(unplaced('tl-crossrung'), { position: onNapkin, reason: reasonAgainst(onNapkin, cutoff) }),
    ),
  );
  const gaps = ['tl-noref', 'tl-noscene', 'tl-nodoc'].map(unplaced);
  ok(
    'A56. ⚠️ 40-03 / AC-3 — AN EVENT WITH NO TOLD POSITION IS REPORTED, AND THE THREE GAPS READ DIFFERENTLY',
    gaps.every((gap) => gap?.position === null && gap.reason) && new Set(gaps.map((gap) => gap?.reason)).size === 3,
    gaps.map((gap) => `${gap?.eventId} "${gap?.reason}"`).join(' '),
  );
  console.log(
    `      TIMELINE as of ${label}: ${tally.told} told, ${tally.untold} not yet, ${tally.unordered} unplaceable`,
  );
}

const nodesOf = (type: GraphNodeType, ...labels: string[]) =>
  labels.map((label) => ({ id: `${type}:${label}`, label, type }));

const edge = (relType: string, from: string, to: string, type: GraphNodeType = 'Character') => ({
  id: `${relType} ${from}→${to}`,
  source: `${type}:${from}`,
  target: `${type}:${to}`,
  relType,
});

export const GRAPH = {
  nodes: [
    ...nodesOf('Character', 'Ganimard', 'Tarrow', 'Svarnes', 'Devanne', 'Nobody'),
    ...nodesOf('Location', 'Paris', 'Lyon'),
    ...nodesOf('SubLocation', 'The Attic'),
  ],
  edges: [
    edge('ALLY', 'Tarrow', 'Ganimard'),
    edge('KNOWS', 'Ganimard', 'Svarnes'),
    edge('KNOWS', 'Ganimard', 'Devanne'),
    edge('RIVAL', 'Ganimard', 'Tarrow'),
    edge('NEAR', 'Paris', 'Lyon', 'Location'),
  ],
};

function plantGraphFacts(): void {
  plantFacts('character', [
    ['gfA', 'Ganimard', 'role', 'doc-40', 100],
    ['gfB', 'Tarrow', 'role', 'doc-40', 120],
    ['gfC', 'Svarnes', 'role', 'doc-40', 700],
    ['gfD', 'Devanne', 'role', 'doc-44', 50],
  ]);
  // A passage that only stands behind a fact tells the reader nothing.
  cite('gfC', 'doc-40', 10, 'context');
  plantFacts('location', [
    ['gfE', 'Paris', 'mood', 'doc-40', 130],
    ['gfF', 'Lyon', 'mood', 'doc-40', 140],
  ]);
  plantFacts('relationship', [
    ['gfG', 'Tarrow|Ganimard|ALLY', 'relation', 'doc-40', 110],
    ['gfH', 'Ganimard|Svarnes|KNOWS', 'relation', 'doc-40', 100],
  ]);
}

const listsOf = <Entry>({ visible, notYet, unplaceable }: Record<GraphBucket, Entry>): Entry[] => [
  visible,
  notYet,
  unplaceable,
];

export function checkGraphAsOf({ position: cutoff, label }: AsOfCutoff, { ok }: Recorder): void {
  plantGraphFacts();
  const { nodes, edges, hidden, tally } = resolveGraphAsOf(GRAPH, cutoff);
  const [devanne, nobody, attic] = nodes.unplaceable;
  const notShown = [nodes.notYet, nodes.unplaceable, edges.notYet, edges.unplaceable].flat();
  ok(
    'A58. ★★★ 40-04 / AC-1+AC-2 — THE GRAPH PARTITIONS INTO THREE READINGS, AND THE THREE GAPS READ DIFFERENTLY',
    ...allHold(
      is(
        listsOf(nodes).map((some) => `${some.map((node) => node.label)}`),
        ['Ganimard,Tarrow,Paris,Lyon', 'Svarnes', 'Devanne,Nobody,The Attic'],
      ),
      is(listsOf(tally.nodes), [4, 1, 3]),
      is(
        nodes.visible.filter(({ reason }) => reason !== ''),
        [],
      ),
      is(devanne?.reason, resolveAsOf('character', 'Devanne', cutoff).unordered[0]?.reason),
      says(nobody?.reason, 'no fact about this subject carries a position'),
      says(attic?.reason, 'SubLocation'),
      is(
        hidden,
        notShown.map(({ id }) => id),
      ),
    ),
  );
  const [toDevanne, rival, near] = edges.unplaceable;
  ok(
    'A59. ★★★ 40-04 / AC-3 — AN EDGE IS VISIBLE ONLY IF ITS ENDPOINTS *AND* ITS OWN CLAIM ARE TOLD',
    ...allHold(
      is(
        listsOf(edges).map((some) => `${some.map(({ id }) => id)}`),
        [
          'ALLY Tarrow→Ganimard',
          'KNOWS Ganimard→Svarnes',
          'KNOWS Ganimard→Devanne,RIVAL Ganimard→Tarrow,NEAR Paris→Lyon',
        ],
      ),
      says(edges.notYet[0]?.reason, 'Svarnes'),
      says(toDevanne?.reason, 'Devanne'),
      says(rival?.reason, 'no cited position'),
      says(near?.reason, 'NEAR'),
    ),
  );
  const { visible, notYet, unplaceable } = tally.nodes;
  console.log(
    `      GRAPH as of ${label}: ${visible} met, ${notYet} not yet, ${unplaceable} unplaceable · edges ${listsOf(tally.edges).join('/')}`,
  );
}
