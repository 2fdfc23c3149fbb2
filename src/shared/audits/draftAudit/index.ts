/*
 * Merges the findings of the structural, temporal, spatial and frame audits into one list, and
 * marks each with its scope as seen from one ingestion run. `auditDraft` first collects the
 * findings, then counts them by check and hands those counts to `buildReadiness`, because the
 * summary and the last of the warnings rest on its verdicts. The scope comes from the index: by
 * subject for a structural finding, by event for the others. The audits' own counts are passed on,
 * those of the frames summed.
 */
import { countEach } from '../../common/countEach';
import { groupBy } from '../../common/groupBy';
import { splitNodeId } from '../../knowledge/graphIds';
import {
  type AuditFinding,
  type Auditor,
  type DraftAudit,
  type DraftFinding,
  type FrameAuditResult,
  type LegFinding,
  type ReadinessVerdict,
  SPATIAL_FINDING_KINDS,
  type SpatialAuditResult,
  type StructuralAudit,
  type StructuralFinding,
  type TemporalAudit,
} from '../../types/audits/audit';
import type { IngestionRun } from '../../types/ingestion/ingestionRun';
import { countNotJudged, legBasisWords } from '../legJudgement';
import { buildReadiness, CHECK_LABELS, type MeasuredSeries } from './readiness';
import { type ScopeIndex, scopeForEvent, scopeForSubject, untraced } from './scope';

/** The findings of four audits as one list, seen from one reading. None is dropped or reworded. */

export interface DraftAuditSources {
  structural: StructuralAudit;
  temporal: TemporalAudit;
  spatial: SpatialAuditResult;
  frames: readonly FrameAuditResult[];
}

/**
 * Node types outside this table lead to an untraced finding, even when the finding names a node.
 */
const SUBJECT_KIND_FOR_NODE_TYPE = new Map([
  ['Character', 'character'],
  ['Location', 'location'],
  ['StoryArc', 'story_arc'],
]);

/**
 * The prefix keeps ids apart where one auditor reports several times: finding x of frame f1
 * becomes `frame|f1|x`, while `auditor` stays `frame`. `check` joins auditor and kind, and is what
 * `auditDraft` counts by.
 */
const wrap = (auditor: Auditor, { id, kind, title, detail, crossVariant }: AuditFinding, prefix: string = auditor) => ({
  id: `${prefix}|${id}`,
  auditor,
  check: `${auditor}:${kind}`,
  title,
  detail,
  crossVariant,
});

function ofStructure(finding: StructuralFinding, index: ScopeIndex): DraftFinding {
  const { nodeId, kind } = finding;
  const wrapped = { ...wrap('structural', finding), ...(nodeId !== undefined && { nodeId }) };
  const node = nodeId === undefined ? undefined : splitNodeId(nodeId);
  const subjectKind = node && SUBJECT_KIND_FOR_NODE_TYPE.get(node.type);
  if (node && subjectKind) {
    return { ...wrapped, subjectKind, subjectRef: node.key, ...scopeForSubject(index, subjectKind, node.key) };
  }
  const reason =
    kind === 'unpaid-setup'
      ? 'A setup is free text with no linkage to a subject, so it cannot be traced to a document.'
      : 'This finding names no subject that can be traced to a document.';
  return { ...wrapped, ...untraced(reason) };
}

function findingsOf({ structural, temporal, spatial, frames }: DraftAuditSources, index: ScopeIndex): DraftFinding[] {
  const atEvent = (eventId: string) => ({ eventId, ...scopeForEvent(index, eventId) });
  // A leg joins two events; its finding is scoped by the one it arrives at.
  const atArrival = ({ entityKind, entityRef, toEventId }: LegFinding<string>) => ({
    subjectKind: entityKind,
    subjectRef: entityRef,
    ...atEvent(toEventId),
  });
  return [
    ...structural.findings.map((finding) => ofStructure(finding, index)),
    ...temporal.findings.map((finding) => ({ ...wrap('temporal', finding), ...atEvent(finding.eventId) })),
    ...spatial.findings.map((finding) => ({ ...wrap('spatial', finding), ...atArrival(finding) })),
    ...frames.flatMap(({ frameId, findings }) =>
      findings.map((finding) => ({ ...wrap('frame', finding, `frame|${frameId}`), ...atArrival(finding) })),
    ),
  ];
}

/**
 * At most one warning: a missing run and a run without a document exclude each other, and a run
 * with a document gives none.
 */
function warningsOfRun(runId: string, run: IngestionRun | null): string[] {
  if (!run) return [`No ingestion run with id "${runId}" — findings below are unscoped.`];
  if (run.documentId) return [];
  return [
    'This run never reached a document (it failed or was cancelled during intake), so nothing can be attributed to it. Every finding below is shown with an unknown source.',
  ];
}

/** What several maps lack is said once: a story may have a dozen ships, and a drawing of none. */
function warningsOfMaps(audits: readonly FrameAuditResult[], { frames }: MeasuredSeries): string[] {
  const names = new Map(frames.map(({ id, name }) => [id, name]));
  // Pairs each warning with its map, so that grouping by text can still tell which maps it came
  // from. A text from one map names that map; the same text from three reads "On each of 3 local
  // maps".
  const entries = audits.flatMap(({ frameId, warnings }) => warnings.map((warning) => ({ frameId, warning })));
  return Array.from(
    groupBy(entries, ({ warning }) => warning),
    ([warning, maps]) => {
      // Only the text for a lone map uses this name; a frame that the series doesn't list goes by
      // its id.
      const [first] = maps.map(({ frameId }) => names.get(frameId) ?? frameId);
      return `${maps.length === 1 ? `Local map ${first}` : `On each of ${maps.length} local maps`}: ${warning}`;
    },
  );
}

/** What an audit found counts for more than our guess at what it could find. */
const understatement = ({ label, findings }: ReadinessVerdict): string =>
  `"${label}" reported ${findings} finding(s) although its input looked unavailable — the findings are shown and the readiness note may understate what was checked.`;

function countsOverFrames(frames: readonly FrameAuditResult[]): FrameAuditResult['counts'] {
  const sums = countEach(SPATIAL_FINDING_KINDS, []);
  // Only the kinds in `SPATIAL_FINDING_KINDS` are summed: two frames with 2 and 3 of a kind give
  // 5.
  for (const { counts } of frames) for (const kind of SPATIAL_FINDING_KINDS) sums[kind] += counts[kind];
  return sums;
}

export function auditDraft(
  { runId, run, index, series }: { runId: string; run: IngestionRun | null; index: ScopeIndex; series: MeasuredSeries },
  sources: DraftAuditSources,
): DraftAudit {
  const { structural, temporal, spatial, frames } = sources;
  const findings = findingsOf(sources, index);
  const checks = findings.map(({ check }) => check);
  const readiness = buildReadiness(sources, countEach(Object.keys(CHECK_LABELS), checks), series);
  // A blocked check may still have findings; those are kept in the list, and the check gets a
  // warning. Any other readiness counts as ran: 12 verdicts with 3 blocked give 9 that ran.
  const blocked = readiness.filter((verdict) => verdict.readiness === 'blocked');
  const inScope = (wanted: DraftFinding['scope']) => findings.filter(({ scope }) => scope === wanted).length;
  return {
    runId,
    run,
    documentId: index.documentId,
    readiness,
    findings,
    summary: {
      ranChecks: readiness.length - blocked.length,
      blockedChecks: blocked.length,
      findingsFromThisDraft: inScope('from-this-draft'),
      findingsPreExisting: inScope('pre-existing'),
      findingsUnknownScope: inScope('unknown'),
    },
    sourceCounts: {
      structural: structural.counts,
      temporal: temporal.counts,
      spatial: spatial.counts,
      frame: countsOverFrames(frames),
    },
    warnings: [
      ...warningsOfRun(runId, run),
      ...(countNotJudged(spatial.legBasis) > 0 ? [`The globe: ${legBasisWords(spatial.legBasis)}`] : []),
      ...warningsOfMaps(frames, series),
      ...blocked.filter((verdict) => verdict.findings > 0).map(understatement),
    ],
  };
}
