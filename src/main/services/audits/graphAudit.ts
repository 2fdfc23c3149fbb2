import type { VariantAxes } from '../../../shared/audits/crossVariant';
import { type AuditedGraph, auditStructure } from '../../../shared/audits/structuralAudit';
import type { StructuralAudit } from '../../../shared/types/audit';
import type { GraphClient } from '../graph/GraphClient';
import { assembleGraph } from '../knowledge/graphAssembly';
import { getSetupPayoffs } from '../records/chapterKnowledge';
import { loadStructuralAxes } from './variantAxes';

export const auditAssembledGraph = (input: AuditedGraph & { axes?: VariantAxes }): StructuralAudit =>
  auditStructure(input, input.axes ?? loadStructuralAxes());

export async function getGraphAudit(graph: GraphClient): Promise<StructuralAudit> {
  // All three begin before the first wait, after which another series may be open.
  const axes = loadStructuralAxes();
  const [assembled, setups] = await Promise.all([assembleGraph(), getSetupPayoffs(graph)]);
  return auditAssembledGraph({ ...assembled, setups, axes });
}
