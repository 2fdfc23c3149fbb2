import { inGroupsOf } from '../common/inGroupsOf';
import { finishAtOnce, type Steps } from '../common/steps';
import { findingId } from '../identity/findingIds';
import { splitNodeId } from '../knowledge/graphIds';
import { STRUCTURAL_FINDING_KINDS, type StructuralAudit, type StructuralFinding } from '../types/audits/audit';
import type { WholeGraphEdge } from '../types/knowledge/graphView';
import type { SetupPayoffRecord } from '../types/records/records';
import {
  type AuditAxis,
  classifyMissingSibling,
  classifyVariantMember,
  type VariantAxes,
  withCounts,
} from './crossVariant';

/** Gaps in the story graph. */

type Node = { id: string; label: string; type: string };
type Edge = Pick<WholeGraphEdge, 'id' | 'source' | 'target' | 'relType'>;

export interface AuditedGraph {
  nodes: readonly Node[];
  edges: readonly Edge[];
  danglingEdges: readonly Edge[];
  setups: readonly SetupPayoffRecord[];
}

const ORPHAN_TYPES = new Set(['Character', 'Location', 'StoryArc']);
const AXIS_FOR_TYPE = new Map<string, AuditAxis>([
  ['Character', 'character'],
  ['Location', 'location'],
]);

function danglingEdge(edge: Edge, labels: ReadonlyMap<string, string>, axes: VariantAxes): StructuralFinding {
  const { id, source, target, relType } = edge;
  const labelForId = (nodeId: string) => labels.get(nodeId) ?? splitNodeId(nodeId).key;
  const present = [source, target].find((end) => labels.has(end));
  // With both ends gone, the title still names both.
  const [from, missing] = present === target ? [target, source] : [source, target];
  const { type, key } = splitNodeId(missing);
  const axis = AXIS_FOR_TYPE.get(type);
  return {
    id: findingId('dangling-edge', id),
    kind: 'dangling-edge',
    title: `${labelForId(from)} —${relType}→ ${labelForId(missing)}`,
    detail: `"${labelForId(missing)}" is referenced by a ${relType} relationship but is not in the bible.`,
    crossVariant: axis ? classifyMissingSibling(axes, axis, key, (ref) => labels.has(`${type}:${ref}`)) : null,
    ...(present !== undefined && { nodeId: present }),
  };
}

/** A second face needs no ties of its own: it is linked to the person who wears it. */
const isFace = ({ id, type }: Node, axes: VariantAxes): boolean =>
  type === 'Character' && axes.groupOf('persona', splitNodeId(id).key) !== undefined;

function orphan({ id, label, type }: Node, axes: VariantAxes): StructuralFinding {
  const axis = AXIS_FOR_TYPE.get(type);
  return {
    id: findingId('orphan', id),
    kind: 'orphan',
    title: label,
    detail: `${type} "${label}" has no relationships — introduced but never linked to anything.`,
    crossVariant: axis ? classifyVariantMember(axes, axis, splitNodeId(id).key) : null,
    nodeId: id,
  };
}

const unpaidSetup = ({ setup, introduced }: SetupPayoffRecord): StructuralFinding => ({
  id: findingId('unpaid-setup', setup),
  kind: 'unpaid-setup',
  title: setup,
  detail: introduced ? `Setup introduced (${introduced}) but has no payoff.` : 'Setup has no payoff.',
  crossVariant: null,
});

const FINDINGS_OF_STEP = 500;

/** A long series can have thousands of edges that lead nowhere. */
export function* auditStructureInSteps(graph: AuditedGraph, axes: VariantAxes): Steps<StructuralAudit> {
  const { nodes, edges, danglingEdges, setups } = graph;
  const labels = new Map(nodes.map(({ id, label }) => [id, label]));
  // A node whose only ties dangle is reported through those, and not again as an orphan.
  const tied = new Set<string>();
  for (const { source, target } of [...edges, ...danglingEdges]) tied.add(source).add(target);
  const findings: StructuralFinding[] = [];
  for (const batch of inGroupsOf(danglingEdges, FINDINGS_OF_STEP)) {
    yield;
    findings.push(...batch.map((edge) => danglingEdge(edge, labels, axes)));
  }
  yield;
  return withCounts(STRUCTURAL_FINDING_KINDS, [
    ...findings,
    ...nodes
      .filter((node) => ORPHAN_TYPES.has(node.type) && !tied.has(node.id) && !isFace(node, axes))
      .map((node) => orphan(node, axes)),
    ...setups.filter(({ payoff }) => payoff.trim() === '').map(unpaidSetup),
  ]);
}

export const auditStructure = (graph: AuditedGraph, axes: VariantAxes): StructuralAudit =>
  finishAtOnce(auditStructureInSteps(graph, axes));
