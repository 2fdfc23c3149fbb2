import { useMemo, useState } from 'react';
import { standingFindings } from '../../../shared/audits/draftAudit/standing';
import { counted } from '../../../shared/common/counted';
import { groupBy } from '../../../shared/common/groupBy';
import { handLabel, materialLabel } from '../../../shared/ingestion/sourceAnswers';
import type { Auditor, DraftAudit, DraftFinding, FindingScope } from '../../../shared/types/audits/audit';
import { type FindingDismissals, useFindingDismissals } from '../../hooks/useFindingDismissals';
import { DismissedDrawer } from '../shared/findings/DismissedDrawer';
import { FindingActions, FindingActionsError } from '../shared/findings/FindingActions';
import { Fold } from '../shared/layout/Fold';
import { Section } from '../shared/layout/Section';
import { Stack } from '../shared/layout/Stack';
import { VirtualList } from '../shared/lists/VirtualList';
import { Callout } from '../shared/status/Callout';
import { Empty } from '../shared/status/Loaded';
import { Loading } from '../shared/status/Loading';
import { Note } from '../shared/status/Note';

const AUDITOR_LABEL: Record<Auditor, string> = {
  structural: 'Story structure',
  temporal: 'Time',
  spatial: 'The globe',
  frame: 'Local maps',
};

const FOLDED_SCOPES: [FindingScope, string][] = [
  ['pre-existing', 'Already in the bible before this ingest'],
  ['unknown', 'Could not be traced to any source'],
];

interface Ruling {
  busy: boolean;
  onDismiss: FindingDismissals['dismiss'];
  /** Shows the material that a finding is about. */
  onOpen?(finding: DraftFinding): void;
}

/** What one reading collided with. It never calls a reading clean: it says how many checks ran. */
export function DraftAuditPanel({
  audit,
  loading,
  onOpen,
}: { audit: DraftAudit | null; loading: boolean } & Pick<Ruling, 'onOpen'>) {
  const { dismissed, dismissedIds, dismiss, restore, busy, error } = useFindingDismissals('draft');
  const [graph, temporal, movement] = [
    useFindingDismissals('graph').dismissedIds,
    useFindingDismissals('temporal').dismissedIds,
    useFindingDismissals('movement').dismissedIds,
  ];
  const byScope = useMemo(() => {
    const standing = standingFindings(audit?.findings ?? [], dismissedIds, { graph, temporal, movement });
    return groupBy(standing, ({ scope }) => scope);
  }, [audit, dismissedIds, graph, temporal, movement]);
  if (loading) return <Loading words="Running continuity checks… (deterministic — no model call)" />;
  if (!audit) return <Empty>Pick an ingest run to see what its material collided with.</Empty>;

  const ruling = { busy, onDismiss: dismiss, onOpen };
  const ownFindings = byScope.get('from-this-draft') ?? [];
  return (
    <>
      <Result key={audit.run?.id}>
        {ownFindings.length === 0
          ? nothingFlagged(audit)
          : `The audit found ${counted(ownFindings.length, 'problem')} in this ingest.`}
      </Result>
      <Head audit={audit} />
      <Section title={`From this ingest · ${ownFindings.length}`}>
        {ownFindings.length === 0 ? (
          <Note>{nothingFlagged(audit)}</Note>
        ) : (
          <FindingList label="From this ingest" findings={ownFindings} {...ruling} />
        )}
      </Section>
      <BlockedChecks readiness={audit.readiness} />
      <Stack>
        {FOLDED_SCOPES.map(([scope, title]) => {
          const findings = byScope.get(scope);
          return (
            findings && (
              <Fold key={scope} title={`${title} · ${findings.length}`}>
                <FindingList label={title} findings={findings} {...ruling} />
              </Fold>
            )
          );
        })}
        <FindingActionsError error={error} />
        <DismissedDrawer findingKind="draft" dismissed={dismissed} onRestore={restore} />
      </Stack>
    </>
  );
}

const nothingFlagged = ({ summary: { ranChecks, blockedChecks } }: DraftAudit): string =>
  blockedChecks > 0
    ? `Nothing was flagged by the ${ranChecks} check(s) that ran — but ${blockedChecks} could not run at all (below).`
    : `Nothing was flagged by any of the ${ranChecks} checks that ran.`;

/** For whoever hears the page. What she then sets aside is no other result. */
function Result({ children }: { children: string }) {
  const [words] = useState(children);
  return (
    <div className="sr-only">
      <Note role="status">{words}</Note>
    </div>
  );
}

function Head({ audit: { summary, readiness, run, warnings } }: { audit: DraftAudit }) {
  return (
    <Stack>
      <p>
        <strong className="font-semibold text-text-strong">{`${summary.ranChecks} of ${readiness.length} checks ran`}</strong>
        {run && (
          <span className="text-muted">{` · ${handLabel(run.hand) || 'unstated hand'} · ${run.materialKind ? materialLabel(run.materialKind) : 'unstated material'}`}</span>
        )}
      </p>
      {warnings.length > 0 && (
        <VirtualList
          label="Warnings"
          look="lines"
          height="short"
          rows={[...new Set(warnings)]}
          rowKey={(warning) => warning}
          renderRow={(warning) => <Note tone="warning">{warning}</Note>}
        />
      )}
    </Stack>
  );
}

function BlockedChecks({ readiness: checks }: Pick<DraftAudit, 'readiness'>) {
  const verdicts = checks.filter(({ readiness }) => readiness === 'blocked');
  if (verdicts.length === 0) return null;
  return (
    <Callout tone="warning" title={`What could not be checked · ${verdicts.length} of ${checks.length}`}>
      <p>These checks did not run, so nothing above rules them out.</p>
      {verdicts.map(({ check, label, blockedReason }) => (
        <div key={check} className="pt-1.5">
          <p className="font-medium text-text-strong">{label}</p>
          <Note>{blockedReason}</Note>
        </div>
      ))}
    </Callout>
  );
}

/** In a box of its own, so that thousands of findings don't bury what couldn't be checked. */
const FindingList = ({ label, findings, ...ruling }: { label: string; findings: DraftFinding[] } & Ruling) => (
  <VirtualList
    label={label}
    look="tall"
    height="tall"
    rowRem={9}
    rows={findings}
    rowKey={({ id }) => id}
    renderRow={(finding) => <FindingRow finding={finding} {...ruling} />}
  />
);

function FindingRow({ finding, onOpen, ...ruling }: { finding: DraftFinding } & Ruling) {
  const { title, auditor, detail, scopeReason, crossVariant, subjectRef, eventId } = finding;
  const onInvestigate = onOpen && (subjectRef || eventId) ? () => onOpen(finding) : undefined;
  return (
    <Stack>
      <div className="space-y-0.5">
        <p className="flex items-baseline justify-between gap-4">
          <span className="font-serif wrap-anywhere text-text-strong">{title}</span>
          <span className="shrink-0 text-xs tracking-wide text-muted uppercase">{AUDITOR_LABEL[auditor]}</span>
        </p>
        <Note tone="plain">{detail}</Note>
        <Note>
          <i>{scopeReason}</i>
        </Note>
        {crossVariant && <Note tone="accent">{crossVariant.note}</Note>}
      </div>
      <FindingActions findingKind="draft" finding={{ ...finding, onInvestigate }} {...ruling} />
    </Stack>
  );
}
