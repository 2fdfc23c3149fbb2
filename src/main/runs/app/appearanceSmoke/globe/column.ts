/*
 * Checks the column beside the globe: the account of where coordinates come from, the arrangement
 * of the tabs and the summary of the audits. The checks call the shared rules with small made-up
 * data, then search the source of the page and its panels for signs that they use those rules and
 * keep none of their own. The searches go by exact spelling, so renaming a prop or handler in a
 * panel can fail a check although the behaviour is the same.
 */
import { auditBadge } from '../../../../../shared/audits/auditFetchState';
import { RIGHT_TABS, rightTabRows } from '../../../../../shared/map/drawing/mapRightTabs';
import {
  explainSentence,
  placeSourceRows,
  sourcesEmptyState,
  sourcesHeadline,
  splitUnpositioned,
} from '../../../../../shared/map/places/placeSources';
import type { PositionExplanation } from '../../../../../shared/types/map/places';
import type { Recorder } from '../../../kit/selfCheck';
import { allHold, areDistinct } from '../conditions';
import { placeAt } from './fixtures';
import { bodyOf, elementOf, has, textOf } from './sources';

/**
 * The base of the other two explanations: each spreads it and sets just what its kind needs. A
 * seed keeps the 0 hops.
 */
const UNREACHABLE: PositionExplanation = {
  placeId: '',
  name: '',
  kind: 'unreachable',
  seedProvenance: null,
  fromName: null,
  relationKind: null,
  hops: 0,
  anchorName: null,
};
const SEED: PositionExplanation = { ...UNREACHABLE, kind: 'seed', seedProvenance: 'manual', anchorName: 'A' };
const solved = (hops: number, relationKind: 'within' | 'near', fromName: string): PositionExplanation => ({
  ...UNREACHABLE,
  kind: 'solved',
  hops,
  relationKind,
  fromName,
  anchorName: 'A',
});

/**
 * Names that would mean a panel can change something. The word boundaries make it match onPlace
 * but not a longer name such as onPlaceChosen.
 */
const WRITES =
  /\b(on(SetCanon|SetPlaceKind|Link|Unlink|Merge|Unmerge|Place|CreatePlace|BatchAssign)|taleweft|setPosition|deriveMap)\b/;

/** The account of where each coordinate came from. */
export function checkPlaceSources(recorder: Recorder): void {
  allHold(recorder, '103. each position is explained in a sentence', {
    'a seed': explainSentence(SEED) === 'you placed this (manual)',
    'one hop': explainSentence(solved(1, 'within', 'A')) === '1 hop from A — via within from A',
    'three hops': explainSentence(solved(3, 'near', 'B')) === '3 hops from A — via near from B',
    'no path': explainSentence(UNREACHABLE) === 'nothing reaches this place — no path to any placement',
    'no explanation': explainSentence() === '',
  });

  const places = [
    placeAt('p1', 'Zed', 1),
    placeAt('p2', 'Alpha', 2),
    placeAt('p3', 'Beta', 3),
    placeAt('p4', 'NoCoord'),
  ];
  // p4 has no coordinate, so it belongs in the counts and not in the rows.
  const known = new Map(
    Object.entries({ p1: solved(1, 'within', 'A'), p2: SEED, p3: solved(1, 'near', 'A'), p4: UNREACHABLE }),
  );
  // Zed and Beta are both one hop away, so their names decide and Beta comes first; Alpha is a
  // seed with 0 hops and comes last.
  const names = placeSourceRows(places, known).map(({ place }) => place.name);
  const { unreachable, solvable, unexplained } = splitUnpositioned(places, known);
  allHold(recorder, '104. the sources list what is on the globe, the least certain first', {
    [`most hops, then by name [${names}]`]: names.join() === 'Beta,Zed,Alpha',
    'the others are counted': [unreachable, solvable, unexplained].join() === '1,0,0',
    'nothing without explanations': placeSourceRows(places, null).length === 0,
  });

  const [sources, locations, page] = [textOf('PlaceSourcesPanel'), textOf('LocationListPanel'), textOf('MapViewPage')];
  // elementOf gives an empty string for a panel that isn't mounted, and no explanation would be
  // found in that either; hence the condition that audit isn't empty.
  const audit = elementOf(page, 'MapAuditPanel');
  allHold(recorder, '105. the sources have a tab of their own, and are no audit', {
    'they stand there': has(sources, 'Where each dot came from', 'explainSentence(why)'),
    'and not in the audit': !/Where each dot came from|explainSentence|\bpositionedRows/.test(textOf('MapAuditPanel')),
    'which is given none': audit !== '' && !/explanation/i.test(audit),
    'while the tab is': has(elementOf(page, 'PlaceSourcesPanel'), 'explanations={explanationById}'),
  });
  allHold(recorder, '106. the sources and the locations only read', {
    'neither writes': !WRITES.test(sources + locations),
    'the rows are those of the rule': has(sources, 'placeSourceRows(') && !/\bhops\b/.test(sources),
    'only a positioned place is turned to': has(locations, 'focusId={isPositioned(place) ? place.id : null}'),
    'the others say so': has(locations, 'detailFor(') && has(textOf('placeWords'), 'no coordinate yet'),
  });

  // The titles must differ, and so must the details up to their first full stop or dash, so that
  // the two cases part in their opening words.
  const empty = [0, 185].map(sourcesEmptyState);
  allHold(recorder, '107. no places reads otherwise than no positions', {
    'in its title': areDistinct(empty.map(({ title }) => title)),
    'from its first words': areDistinct(empty.map(({ detail }) => detail.split(/[.—]/)[0]?.trim())),
    'some of many': sourcesHeadline(6, 185) === '6 of 185 places have a coordinate',
    'the only one': sourcesHeadline(1, 1) === '1 of 1 place has a coordinate',
    none: sourcesHeadline(0, 0) === 'No places in this series yet',
  });
}

export function checkRightTabs(recorder: Recorder): void {
  // Flattening the rows must give back RIGHT_TABS, so a tab left out, doubled or moved fails here.
  // The badge pattern wants the brace to close straight after the content, which a badge property
  // would prevent.
  const [rows, page] = [rightTabRows(), textOf('MapViewPage')];
  allHold(recorder, '108. the seven tabs stand in rows of three', {
    'each once, in order': rows.flat().join() === RIGHT_TABS.join(),
    'in three rows': rows.map(({ length }) => length).join() === '3,3,1',
    'the bar is made of them': has(page, 'rightTabRows().map(', 'RIGHT_TAB_LABELS[id]'),
    'a reading has no badge': ['sources', 'locations'].every((tab) =>
      new RegExp(`${tab}: \\{ content: <[^>]*> \\}`).test(page),
    ),
  });
}

export function checkAuditColumn(recorder: Recorder): void {
  const [page, traversal] = [textOf('MapViewPage'), textOf('TraversalAuditPanel')];
  // matchAll throws on a pattern without the g flag, so the patterns given here need it. What
  // comes back is the first group of each match, in the order of the source.
  const found = (pattern: RegExp): string[] => [...page.matchAll(pattern)].map(([, name = '']) => name);
  const ids = found(/\{ id: '(\w+)', label: '\w+', findings:/g).join();
  // Sorted, because the panels may be mounted in any order; the sections in ids may not.
  const panels = found(/<(\w+)AuditPanel\b/g).sort();
  // The 5 findings of the failed audit stay out of the count: 2 is expected, marked as incomplete.
  const badge = auditBadge([
    { findings: 2, state: 'ready' },
    { findings: 5, state: 'failed' },
  ]);
  allHold(recorder, '128. index, headline and badge of the audits come from one list, in which a failure is no wait', {
    [`four sections [${ids}]`]: ids === 'structure,continuity,traversal,carriers',
    'each can be scrolled to':
      found(/ref=\{targetOf\('(\w+)'\)\}/g).join() === ids && has(page, 'auditRefs.current[id]'),
    [`each has its panel [${panels}]`]: panels.join() === 'Carrier,Map,SpatialContinuity,Traversal',
    'index and headline': has(page, 'auditSectionSummaries(auditSections)', 'auditColumnHeadline(auditSections)'),
    'the badge': has(page, 'badge: auditBadge(audits.auditSections)'),
    'which says when it is incomplete':
      badge.count === 2 && badge.incomplete && has(textOf('MapColumn'), 'badge?.incomplete &&'),
    'a failure is a state':
      has(bodyOf(page, 'fetchStateOf<Audit>'), "status: 'failed'") && has(page, ': traversalAudit.status;'),
    'the panel takes it': has(
      traversal,
      'state: AuditFetchState<TraversalAuditResult>',
      'auditStateNote(state)',
      'onClick={onRetry}',
    ),
    'and has no sentence of its own': !traversal.includes('Checking who can walk where'),
  });
}
