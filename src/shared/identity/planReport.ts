import type { GroupPlan, MergePlan } from '../types/identity/identity';
import { quoteNames } from './names';

/** How reports open the line of a group. */
export const groupTag = ({ identityClass, bridged }: { identityClass: string; bridged: boolean }): string =>
  `[${identityClass}${bridged ? ' ⚠BRIDGED' : ''}]`;

function losingNameLines({ facts, columnConflicts }: GroupPlan, losing: string): string[] {
  const moves = facts[losing] ?? [];
  const folded = moves.filter(({ winningFactId }) => winningFactId !== null);
  const citations = folded.reduce((sum, { evidenceRows }) => sum + evidenceRows, 0);
  return [
    `facts: ${moves.length - folded.length} renamed · ${folded.length} MERGE-EVIDENCE (${citations} citations re-parented, 0 cascaded)`,
    ...folded.map(({ field, evidenceRows }) => `  · ${field}: +${evidenceRows} citations onto the surviving fact`),
    ...(columnConflicts[losing] ?? []).map(
      ({ column }) => `⚠ column conflict "${column}": keeping canonical, recording loser in the ledger`,
    ),
  ];
}

function groupLines(group: GroupPlan): string[] {
  const { identityClass, subjectKind, canonicalRef, losingRefs, rule } = group;
  const details = [
    ...losingRefs.flatMap((losing) => losingNameLines(group, losing)),
    ...group.sites.map(({ table, column, shape, rows, collisions }) => {
      const collapsed = collisions > 0 ? ` · ⚠ ${collisions} UNIQUE collisions (collapsed)` : '';
      return `site ${table}.${column} [${shape}]: ${rows} rows${collapsed}`;
    }),
    ...group.selfContainments.map((edge) => `⚠ self-containment dropped: ${edge}`),
    ...group.duplicateContainments.map((edge) => `⚠ duplicate containment collapsed: ${edge}`),
    ...group.mapPlacesResidue.map((name) => `ℹ map_places residue (out of scope, NOT rewritten): "${name}"`),
  ];
  return [
    `    [${identityClass}] ${subjectKind}: "${canonicalRef}" ⟵ ${quoteNames(losingRefs)}   (${rule})`,
    ...details.map((line) => `      ${line}`),
  ];
}

export function formatPlan(label: string, { runId, groups, refused, missingTables }: MergePlan): string {
  return [
    `MERGE_PLAN ${label}  run=${runId}`,
    ...(missingTables.length > 0 ? [`  (tables absent on this corpus, skipped: ${missingTables.join(', ')})`] : []),
    `  PLANNED MERGES: ${groups.length}`,
    ...groups.flatMap(groupLines),
    `  REFUSED: ${refused.length}`,
    ...refused.map(
      (group) => `    ${groupTag(group)} ${group.subjectKind}: ${quoteNames(group.members, ' ≟ ')} — ${group.reason}`,
    ),
  ].join('\n');
}
