import { forceLink, forceManyBody, forceSimulation, forceX, forceY, type SimulationNodeDatum } from 'd3-force';
import { groupBy } from '../../../../shared/common/groupBy';
import type { Steps } from '../../../../shared/common/steps';
import {
  boundsOf,
  type DegreeSpring,
  inRows,
  NODE_PITCH,
  type Point,
  type Positions,
} from '../../../../shared/knowledge/view/graphArrangements';
import { touches } from '../../../../shared/knowledge/view/graphElements';
import { connectedGroups } from '../../../../shared/knowledge/view/graphStructure';

interface Link {
  source: string;
  target: string;
}

interface Forces {
  spring: DegreeSpring;
  degreeOf: ReadonlyMap<string, number>;
}

/** What turns the spring's figures into the simulation's. An edge's length counts from rim to rim. */
const CHARGE_PER_REPULSION = -0.14;
const PULL_PER_GRAVITY = 0.06;
const RIMS = 28;
const COOLING_STEPS = 300;
const FEWEST_STEPS = 40;
/** A larger group cools faster: each step costs more, and its last small moves can't be seen. */
const SLOWLY_COOLED_NODES = 500;
const COLD = 0.001;
/** More nodes than this stand closer: their names are read by zooming in, and the whole should stay in sight. */
const ROOMY_NODES = 40;
const DRAWING_ASPECT = 1.5;

/** Where a node starts: by chance, beside a neighbour that has its place, or where the simulation chooses. */
function startOf(id: string, links: readonly Link[], saved: Positions, spread: number): Partial<Point> {
  const isAnchor = (link: Link): boolean => touches(link, id) && (saved.has(link.source) || saved.has(link.target));
  const tie = saved.size > 0 && links.find(isAnchor);
  const near = tie ? (saved.get(tie.source) ?? saved.get(tie.target)) : undefined;
  if (!near && spread === 0) return {};
  const jitter = (): number => (Math.random() - 0.5) * (near ? NODE_PITCH : spread);
  return { x: (near?.x ?? 0) + jitter(), y: (near?.y ?? 0) + jitter() };
}

/** Lets one connected group come to rest around those of its nodes that have a saved place. */
function* settle(ids: string[], links: Link[], saved: Positions, { spring, degreeOf }: Forces): Steps<Positions> {
  const fixed: Positions = new Map();
  const bodies: (SimulationNodeDatum & { id: string })[] = [];
  for (const id of ids) {
    const at = saved.get(id);
    if (at) fixed.set(id, at);
  }
  const spread = spring.randomize ? Math.sqrt(ids.length) * NODE_PITCH : 0;
  for (const id of ids) {
    const at = fixed.get(id);
    const { x = Number.NaN, y = Number.NaN } = at ?? startOf(id, links, fixed, spread);
    // All of one shape from the start, which keeps the simulation's inner loops fast.
    bodies.push({ id, index: 0, x, y, vx: Number.NaN, vy: Number.NaN, fx: at?.x, fy: at?.y });
    yield;
  }
  const fixedBounds = boundsOf(fixed.size > 0 ? fixed.values() : [{ x: 0, y: 0 }]);
  const degree = (id: string): number => degreeOf.get(id) ?? 0;
  // The simulation puts its bodies in the place of the ends' ids.
  const springs = links.map(({ source, target }) => ({
    source,
    target,
    length: RIMS + spring.idealEdgeLength(degree(source), degree(target)),
  }));
  type Body = (typeof bodies)[number];
  const pull = spring.gravity * PULL_PER_GRAVITY;
  const ties = forceLink<Body, (typeof springs)[number]>(springs).id(({ id }) => id);
  const push = CHARGE_PER_REPULSION * Math.min(1, Math.sqrt(ROOMY_NODES / ids.length));
  const charge = forceManyBody<Body>().strength(({ id }) => push * spring.nodeRepulsion(degree(id)));
  // A few newcomers among thousands come to rest soon, and every step costs as much as for all.
  const share = (1 - fixed.size / ids.length) * Math.min(1, Math.sqrt(SLOWLY_COOLED_NODES / ids.length));
  const steps = Math.max(FEWEST_STEPS, COOLING_STEPS * share);
  yield;
  const simulation = forceSimulation(bodies)
    .stop()
    .alphaDecay(1 - COLD ** (1 / steps))
    .force(
      'ties',
      ties.distance(({ length }) => length),
    )
    .force('charge', charge.theta(1.2))
    .force('x', forceX((fixedBounds.left + fixedBounds.right) / 2).strength(pull))
    .force('y', forceY((fixedBounds.top + fixedBounds.bottom) / 2).strength(pull));
  for (let step = 0; step < spring.numIter && simulation.alpha() > COLD; step += 1) {
    yield;
    simulation.tick();
  }
  return new Map(bodies.filter(({ id }) => !fixed.has(id)).map(({ id, x = 0, y = 0 }) => [id, { x, y }]));
}

/** Sets groups side by side in rows, below what already stands. */
function pack(groups: readonly Positions[], standing: readonly Point[], spacing: number): Positions {
  const boxes = groups.map((group) => {
    const bounds = boundsOf(group.values());
    const [width, height] = [bounds.right - bounds.left + spacing, bounds.bottom - bounds.top + spacing];
    return { group, bounds, width, height };
  });
  const rowWidth = Math.sqrt(DRAWING_ASPECT * boxes.reduce((area, { width, height }) => area + width * height, 0));
  const origin = standing.length > 0 ? boundsOf(standing) : { left: 0, bottom: 0 };
  const packed: Positions = new Map();
  let [x, y, rowHeight] = [0, origin.bottom + spacing, 0];
  for (const { group, bounds, width, height } of boxes) {
    if (x > 0 && x + width / 2 > rowWidth) [x, y, rowHeight] = [0, y + rowHeight, 0];
    for (const [id, at] of group) packed.set(id, { x: origin.left + x + at.x - bounds.left, y: y + at.y - bounds.top });
    x += width;
    rowHeight = Math.max(rowHeight, height);
  }
  return packed;
}

/** The nodes without any tie, as one block. */
function inOneBlock(ids: readonly string[], spacing: number): Positions {
  return new Map(inRows(ids, Math.ceil(Math.sqrt(ids.length)), ids.length > ROOMY_NODES ? NODE_PITCH : spacing));
}

/** The places of the nodes that have no saved one. The others stay where they are. */
export function* forceLayout(links: readonly Link[], saved: Positions, forces: Forces): Steps<Positions> {
  const groups = connectedGroups([...forces.degreeOf.keys()], links)
    .filter((ids) => ids.some((id) => !saved.has(id)))
    .sort((one, other) => other.length - one.length);
  yield;
  const groupOf = new Map(groups.flatMap((ids) => ids.map((id) => [id, ids])));
  const linksOf = groupBy(links, ({ source }) => groupOf.get(source));
  const placed: Positions = new Map();
  const loose: Positions[] = [];
  for (const ids of groups.filter(({ length }) => length > 1)) {
    const positions = yield* settle(ids, linksOf.get(ids) ?? [], saved, forces);
    if (positions.size === ids.length) loose.push(positions);
    else for (const [id, at] of positions) placed.set(id, at);
  }
  const spacing = forces.spring.componentSpacing;
  const isolates = groups.filter(({ length }) => length === 1).flat();
  if (isolates.length > 0) loose.push(inOneBlock(isolates, spacing));
  return new Map([...placed, ...pack(loose, [...saved.values(), ...placed.values()], spacing)]);
}
